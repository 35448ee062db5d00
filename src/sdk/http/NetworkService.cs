using System.Globalization;
using System.Net;
using System.Text;
using System.Text.Json;
using Client.Base;
using Engine;
using Engine.Scenes;
using WebRequest = Engine.Net.WebRequest;

namespace Zk;

/// <summary>
/// Sends the requests of the platform's services. One that fails is sent once more to an address from the look-up of names, where
/// that is in use; its caller hears of the last attempt. Main thread; so is every answer.
/// </summary>
public sealed partial class NetworkService : Component {
    const string TAG = "NetworkService";
    const int timeout = 15;                             // seconds
    const long LongestAnswer = 32 << 20;

    static NetworkService? instance;

    /// <summary>None before the services have started.</summary>
    public static NetworkService? Instance => instance;

    public static void Init(SceneObject? sceneNode) {
        if (sceneNode == null) Log.E(TAG, "Init() error, sceneNode is null");
        else sceneNode.Add<NetworkService>();
    }

    /// <summary>Starts it for good, unless somebody has.</summary>
    public static void Begin() { if (instance == null) Init(new SceneObject("Platform requests") { Scene = Scene.Persistent }); }

    protected override void OnCreated() => instance = this;

    protected override void OnDestroyed() { if (instance == this) instance = null; }

    /// <summary>What every request of the services says of the device, the program and the player, with a signature of this very moment.</summary>
    public static Dictionary<string, string> GenerateHeader() {
        string time = DateTimeOffset.UtcNow.ToUnixTimeSeconds().ToString(CultureInfo.InvariantCulture);
        return new() {
            ["Time"] = time, ["Sign"] = CryptoUtil.GetMD5(time + SdkSettings.HeaderSignKey),
            ["DeviceId"] = DeviceTools.GetDeviceId(), ["LangCode"] = Env.LangCode,
            ["PackageCode"] = Env.packageCode ?? "", ["GameCode"] = Env.gameCode ?? "",
            ["Token"] = ZkSDKLogin.Token ?? "", ["DeviceUa"] = DeviceTools.GetDeviceUA(), ["Region"] = Env.region,
            ["MacAddress"] = DeviceTools.GetMacAddress(), ["EventLifeId"] = DeviceTools.GetEventLifeId(),
            ["BundleId"] = DeviceTools.GetBundleID(), ["Content-Type"] = Form
        };
    }

    // ---- requests of the services

    /// <summary>Expects a JSON object.</summary>
    public void Get(string url, Action<AsyncResult>? callback, Dictionary<string, string>? additionalHeader = null, bool useHttpDns = false) =>
        Get(url, GenerateHeader().MergeWith(additionalHeader), callback, useHttpDns);

    /// <summary>The same with these headers and no others.</summary>
    public void Get(string url, Dictionary<string, string> header, Action<AsyncResult>? callback, bool useHttpDns = false) =>
        Send(new(url, header), callback, useHttpDns, answer => AsObject(answer, url));

    /// <summary>The data are Base64.</summary>
    public void GetBytes(string url, Action<AsyncResult>? callback, Dictionary<string, string>? additionalHeader = null, bool useHttpDns = false) =>
        Send(new(url, GenerateHeader().MergeWith(additionalHeader)) { IsBase64 = true }, callback, useHttpDns, Simply);

    /// <summary>Sends a form. Its values must be encoded.</summary>
    public void Post(string url, Dictionary<string, string> body, Action<AsyncResult>? callback, bool useHttpDns = false) =>
        Post(url, [], body, callback, useHttpDns);

    /// <summary>The given headers win over the usual ones.</summary>
    public void Post(string url, Dictionary<string, string> header, Dictionary<string, string> body, Action<AsyncResult>? callback, bool useHttpDns = false) =>
        Send(new(url, GenerateHeader().MergeWith(header), FormText(body, static value => value)), callback, useHttpDns, Simply);

    /// <summary>For another token than that of the player who has signed in.</summary>
    public void Post(string url, Dictionary<string, string> body, string token, Action<AsyncResult>? callback, bool useHttpDns = false) =>
        Post(url, new() { ["Token"] = token }, body, callback, useHttpDns);

    /// <summary>A form that is already written. The result has the status of the answer, here and below.</summary>
    public void Post(string url, byte[] body, Action<AsyncResult>? callback, Dictionary<string, string>? additonHeader = null, bool useHttpDns = false) =>
        Send(new(url, GenerateHeader().MergeWith(additonHeader), body), callback, useHttpDns);

    /// <summary>Says nothing of the player. All values are encoded, and the answer comes also with an error status.</summary>
    public void PostWithoutHeader(string url, Dictionary<string, string> body, Action<AsyncResult>? callback, bool useHttpDns = false) =>
        Send(new(url, [], FormText(body, UrlEncode)) { TakesAnyStatus = true }, callback, useHttpDns);

    /// <summary>Sends JSON, unless the headers say otherwise, and no further headers.</summary>
    public void PostRaw(string url, Dictionary<string, string> header, byte[] bytes, Action<AsyncResult>? callback,
        Action<float>? callbackProgress = null, bool isNeedReport = true, bool useHttpDns = false) =>
        Send(new(url, header, bytes) { IsRaw = true, IsReported = isNeedReport }, callback, useHttpDns);

    /// <summary>Sends a request that the caller has made, and releases afterwards.</summary>
    public void SendEngineWebRequest(WebRequest request, Action<WebRequest>? callback) {
        long startTime = DateTool.CurrentMilliSeconds();
        request.Completed += () => {
            ReportHttpStatus(startTime, request);
            callback.Tell(request);
        };
        request.Send();
    }

    // ---- on their way

    const string Form = "application/x-www-form-urlencoded";

    sealed record Question(string Url, Dictionary<string, string> Header, byte[]? Body = null) {
        public bool IsRaw { get; init; }
        public bool IsBase64 { get; init; }
        public bool IsReported { get; init; } = true;
        public bool TakesAnyStatus { get; init; }
        public bool CanBeSent => IsWebAddress(Url) && Header.Keys.All(static name => name.Length > 0 && !name.AsSpan().ContainsAny('\r', '\n', ':'));
    }

    static bool IsHttpDnsUsable => ZkSDKHttpDns.IsHttpDnsOpened && PackageConfigManager.IsEnableHttpDns();

    static void Send(Question question, Action<AsyncResult>? callback, bool useHttpDns, Func<AsyncResult, AsyncResult>? shape = null) {
        if (useHttpDns && IsRefused()) callback.Answer(new(ResultCode.ERROR, "", ""));
        else if (!question.CanBeSent) callback.Answer(Failure());
        else if (useHttpDns) SendByAddress(question, Deliver);
        else SendByUrl(question, (request, isOk) => {
            if (!isOk && IsHttpDnsUsable) SendByAddress(question, Deliver);
            else if (!isOk) Deliver(Failure(request));
            else {
                string? text = question.IsBase64 ? Convert.ToBase64String(request.Bytes ?? []) : request.Text;
                Deliver(new(request.Status, question.Body == null ? "success" : "", text));
            }
        });

        void Deliver(AsyncResult answer) => callback.Tell(shape == null ? answer : shape(answer));
    }

    static bool IsRefused() {
        if (IsHttpDnsUsable) return false;
        Log.E(TAG, "request with httpdns but not open,please check ZkSDKHttpDns.IsHttpDnsOpened or your package config");
        return true;
    }

    static void SendByUrl(Question question, Action<WebRequest, bool> done, string dataSource = "sdk") {
        long startTime = DateTool.CurrentMilliSeconds();
        var request = new WebRequest(question.Url, question.Body == null ? "GET" : "POST") {
            Body = question.Body, TimeoutSeconds = timeout, SizeLimit = LongestAnswer, StaysWithHost = true
        };
        foreach (var (name, value) in question.Header) request.SetHeader(name, HttpDnsClient.HeaderText(value));
        if (question.IsRaw && !question.Header.ContainsKey("Content-Type")) request.SetHeader("Content-Type", "application/json");
        else if (question.Body != null && !question.IsRaw && dataSource == "sdk") request.SetHeader("Content-Type", Form);
        request.Completed += () => {
            bool isOk = request.Succeeded || question.TakesAnyStatus && request is { Status: >= 400, Bytes: not null };
            if (question.IsReported) ReportHttpStatus(startTime, request, dataSource: dataSource);
            if (!isOk) TellFailure(question, request);
            done(request, isOk);
        };
        request.Send();
    }

    static void TellFailure(Question question, WebRequest request) {
        string url = CutUrlParam(question.Url);
        Log.W(TAG, question.Body == null ? $"Network request with url get error. code : {request.Status} url : {url}"
            : question.IsRaw ? $"Post url  error: \n{url} \n {request.Error}"
            : $"Network request post with url error. code : {request.Status} message:{request.Error} url : {url}");
    }

    static void SendByAddress(Question question, Action<AsyncResult> done) => WithAddress(question.Url, async (host, address) => {
        long startTime = DateTool.CurrentMilliSeconds();
        var answer = await (question.Body == null ? HttpDnsClient.GetWithIpAsync(host, address, question.Header, question.IsBase64)
            : question.IsRaw ? HttpDnsClient.PostRawWithIpAsync(host, address, question.Body, question.Header)
            : HttpDnsClient.PostWithIpAsync(host, address, question.Body, question.Header));
        if (question.IsReported) ReportHttpStatus(startTime, question.Url, answer);
        done(answer);
    });

    // The host, and the URL with an address in its place.
    static void WithAddress(string url, Action<string, string> then) => ZkSDKHttpDns.ForceUseHttpDns(url, ip => {
        var address = new UriBuilder(url);
        string host = address.Host;
        if (!IsIpAddress(host)) address.Host = ip;
        then(host, address.Uri.AbsoluteUri);
    });

    // ---- results

    // An answer that broke off has a good status, but is none.
    static AsyncResult Failure(WebRequest? request = null) =>
        new(request?.Status >= 300 ? request.Status : ResultCode.ERROR, LanguageManager.Instance.NetworkError(), "");

    static AsyncResult Simply(AsyncResult answer) =>
        answer.IsSuccess()
            ? new(ResultCode.SUCCESS, answer.ErrorMessage, answer.Data)
            : new(ResultCode.ERROR, LanguageManager.Instance.NetworkError(), answer.Data);

    static AsyncResult AsObject(AsyncResult answer, string url) {
        if (!answer.IsSuccess()) return Simply(answer);
        try {
            string code = StringUtils.TryGetString(SdkJson.ReadObject(answer.Data ?? ""), "code");
            return code.Length == 0 ? Simply(answer) : answer;
        } catch (JsonException e) {
            Log.E(TAG, $"Get() JsonException:{e.Message} url:{CutUrlParam(url)}");
            return Failure();
        }
    }

    // ---- reports

    /// <summary>Tells analytics how long a request took, and how it ended. Now counts as its end when none is given.</summary>
    public static void ReportHttpStatus(long startTime, WebRequest request, long endTime = -1, string dataSource = "sdk") =>
        Report("http_response_status", CutUrlParam(request.Address), startTime, endTime, dataSource,
            request.Succeeded ? request.Bytes?.Length ?? 0 : 0, request.Status);

    /// <summary>The same for one that went to an address.</summary>
    public static void ReportHttpStatus(long startTime, string url, AsyncResult request, long endTime = -1, string dataSource = "sdk") =>
        Report("http_response_status", WithoutToken(url), startTime, endTime, dataSource,
            request.Code == ResultCode.ERROR ? 0 : Encoding.UTF8.GetByteCount(request.Data ?? ""), request.Code);

    /// <summary>The same for an answer that nobody has read yet.</summary>
    public static void ReportHttpStatus(long startTime, string url, HttpResponseMessage? request, long endTime = -1, string dataSource = "sdk") =>
        Report("http_response_status_no_size", WithoutToken(url), startTime, endTime, dataSource, 0, request == null ? -1 : (int)request.StatusCode);

    static void Report(string eventName, string url, long startTime, long endTime, string dataSource, int size, long code) {
        if (endTime == -1) endTime = DateTool.CurrentMilliSeconds();
        ZkSDKAnalytics.ReportCustomizeEvent(eventName, new() {
            ["url"] = url, ["data_type"] = "http", ["data_source"] = dataSource,
            ["cost_time"] = (endTime - startTime).ToString(CultureInfo.InvariantCulture),
            ["size"] = size.ToString(CultureInfo.InvariantCulture), ["code"] = code
        });
    }

    // ---- texts

    /// <summary>Without its query.</summary>
    public static string CutUrlParam(string url) => url?.Split('?')[0]!;

    /// <summary>Every byte as "%" and two digits.</summary>
    public static string UrlEncode(string str) => string.Concat(Encoding.UTF8.GetBytes(str).Select(static b => $"%{b:x2}"));

    public static bool IsIpAddress(string? input) => IPAddress.TryParse(input, out _);

    static bool IsWebAddress(string url) =>
        Uri.TryCreate(url, UriKind.Absolute, out var address) && address.Scheme is "http" or "https" && address!.Host.Length > 0;

    static byte[] FormText(Dictionary<string, string> body, Func<string, string> encode) =>
        Encoding.UTF8.GetBytes(string.Join('&', body.Select(field => $"{field.Key}={encode(field.Value ?? "")}")));

    // The query goes into reports, which last; what lets the player in doesn't.
    static string WithoutToken(string url) => System.Text.RegularExpressions.Regex.Replace(url, "(?<=[?&]token=)[^&#]*", "");
}
