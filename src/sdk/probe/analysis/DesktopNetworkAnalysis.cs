using System.Diagnostics;
using System.Net.Sockets;
using Engine;
using Engine.Net;
using Zk;
using static ZkNetProbe.INetworkAnalysis;

namespace ZkNetProbe;

/// <summary>The component of a desktop, which has no vendor: it examines connections with what the game has, and keeps the results to itself.</summary>
sealed class DesktopNetworkAnalysis : INetworkAnalysis {
    readonly EngineNetworkProbe probe = new();
    UserData user = new();

    public void Initialize(Credentials credentials) { }
    public void SetCredentials(Credentials credentials) { }
    public void RegisterCredentialsCallback(Action<string, string> callback) { }

    public void SetUserInfo(User user) => this.user = new() {
        UserUid = user.Uid, UserName = user.Ext["name"], UserLoginChannel = user.Ext["loginChannel"], UserLastLoginTime = user.Ext["lastLoginTime"]
    };

    public void Send(Request request) => Task.Run(async () => {
        AliData data;
        try {
            data = request.Type switch {
                Kind.HTTP => await Http(request),
                Kind.PING => Echoes(new AliPingData(), request, await probe.PingAsync(request.Domain, request.MaxTimes, request.Timeout)),
                Kind.TCPPING =>
                    Echoes(new AliTcpPingData(), request, await probe.TcpPingAsync(request.Domain, request.Port, request.MaxTimes, request.Timeout)),
                Kind.DNS => await Names(request),
                Kind.MTR => Way(await probe.TraceAsync(request.Domain, request.MaxTTL, request.Timeout)),
                _ => throw new NotSupportedException($"{request.Type} is not supported")
            };
        } catch (Exception e) { data = new AliPingData { ErrorCode = 1, ErrorMsg = e.Message }; }         // of which everybody reads the same two values
        data.DeviceId = DeviceTools.GetDeviceId();
        data.Interface = DeviceTools.GetNetworkState();
        data.UserEx = user;
        data.Ts = DateTool.CurrentMilliSeconds();
        request.Complete.Tell(new(request.Type, SdkJson.Write(data), data.ErrorMsg ?? ""));
    });

    static async Task<AliHttpData> Http(Request request) {
        using var limit = new CancellationTokenSource(request.Timeout);
        var watch = Stopwatch.StartNew();
        using var answer = await WebRequest.SendMessage(new(HttpMethod.Get, request.Domain), limit.Token);
        double first = watch.Elapsed.TotalMilliseconds;
        using var content = await answer.Content.ReadAsStreamAsync(limit.Token);
        int received = await content.ReadAtLeastAsync(new byte[request.DownloadBytesLimit], request.DownloadBytesLimit, false, limit.Token);
        double all = watch.Elapsed.TotalMilliseconds;
        return new() {
            Url = request.Domain, Domain = new Uri(request.Domain).Host, HttpCode = (int)answer.StatusCode,
            FirstByteTime = first, AllByteTime = all, RequestTime = all, ReceiveBytes = received
        };
    }

    static T Echoes<T>(T data, Request request, PingResult found) where T : AliEchoData {
        data.Host = request.Domain;
        data.HostIp = found.replies.Find(static reply => reply.success)?.address;
        data.Port = request.Port;
        data.Count = found.total_count;
        data.ResponseNum = found.success_count;
        (data.Avg, data.Min, data.Max, data.Loss) = (found.average_time, found.min_time, found.max_time, found.lost_rate);
        if (found.error_message != null) (data.ErrorCode, data.ErrorMsg) = (1, found.error_message);
        return data;
    }

    static async Task<AliDnsData> Names(Request request) {
        var watch = Stopwatch.StartNew();
        var known = await System.Net.Dns.GetHostAddressesAsync(request.Domain, AddressFamily.InterNetwork);
        return new() {
            Domain = request.Domain, QueryTime = watch.Elapsed.TotalMilliseconds, Query = 1, Answer = known.Length,
            QuestionSection = [new() { Name = request.Domain, Type = "A" }],
            AnswerSection = [.. known.Select(address => new DnsAnswerRecord { Atype = "A", Name = request.Domain, Value = address.ToString() })]
        };
    }

    static AliTraceData Way(TraceResult found) => new() {
        Host = found.host, MaxPaths = 1, ErrorCode = found.error_message == null ? 0 : 1, ErrorMsg = found.error_message,
        Paths = [new() {
            Host = found.host, HostIp = found.resolved_address, LastHop = found.total_hops, Interface = DeviceTools.GetNetworkState(),
            Result = [.. found.hops.Select(static hop => new ResultItem {
                Hop = hop.hop_number, Ip = hop.address, Avg = hop.round_trip_time,
                ResponseNum = hop.round_trip_times.Count, Loss = hop.is_timeout ? 1 : 0
            })]
        }]
    };
}
