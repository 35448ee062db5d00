using System.Globalization;
using Zk;

namespace ZkNetProbe;

// What analytics hear of each diagnosis.
public static partial class AliNetworkAnalysis {
    static void ReportHttp(AliHttpData? data) => Report("ali_net_probe_http", "http", data, static data => new() {
        ["host"] = data.Domain, ["dns_time"] = data.DnsTime, ["ssl_time"] = data.SslTime, ["ip"] = data.RemoteAddr,
        ["request_time"] = data.RequestTime, ["first_byte_time"] = data.FirstByteTime,
        ["tcp_time"] = data.TcpTime, ["all_byte_time"] = data.AllByteTime, ["net_status"] = data.Interface,
        ["receive_bytes"] = data.ReceiveBytes, ["wait_dns_time"] = data.WaitDnsTime
    });

    static void ReportPing(AliPingData? data) => Report("ali_net_probe_ping", "ping", data, Echoes);
    static void ReportTcpPing(AliTcpPingData? data) => Report("ali_net_probe_tcp_ping", "tcp_ping", data, Echoes);

    static Dictionary<string, object?> Echoes(AliEchoData data) => new() {
        ["average_time"] = data.Avg, ["max_time"] = data.Max, ["min_time"] = data.Min, ["url"] = Safe(data.Host),
        ["ip"] = Safe(data.HostIp), ["user"] = new TransFormUserData(data.UserEx),
        ["device_id"] = data.DeviceId, ["count"] = data.Count, ["response_count"] = data.ResponseNum, ["net_status"] = data.Interface, ["loss"] = data.Loss
    };

    static void ReportDns(AliDnsData? data) => Report("ali_net_probe_dns", "dns", data, static data => new() {
        ["host"] = data.Domain, ["answer_count"] = data.Answer, ["answer_detail"] = data.AnswerSection,
        ["net_status"] = data.Interface
    });

    static void ReportTrace(AliTraceData? data) => Report("ali_net_probe_trace", "trace", data, static data => data.Paths is [{ } path, ..] ? new() {
        ["url"] = Safe(data.Host), ["resolved_address"] = Safe(path.HostIp), ["total_hops"] = path.LastHop,
        ["hops"] = (path.Result ?? []).OfType<ResultItem>().Select(static hop => new TransformResultItem(hop)).ToList(), ["net_status"] = path.Interface
    } : null);

    static void Report<T>(string name, string kind, T? data, Func<T, Dictionary<string, object?>?> valuesOf) where T : AliData {
        if (data == null) {
            Log.W("Trace result null，report cancel");
            return;
        }
        var values = data.ErrorCode != 0 && data.ErrorMsg != null
            ? new() { ["error_code"] = data.ErrorCode.ToString(CultureInfo.InvariantCulture), ["error_msg"] = data.ErrorMsg }
            : valuesOf(data);
        if (values == null) Log.W("report ping error: there is no path");
        else ZkSDKAnalytics.ReportCustomizeEvent(name, new Dictionary<string, object?> { ["data_type"] = kind, ["data_source"] = "sdk" }.MergeWith(values));
    }

    static string Safe(string? text) => NetworkProbeManager.SanitizeForLogging(text);
}
