using Client.Base;
using Engine;

namespace Zk;

/// <summary>
/// Short ways to ask the platform's services.
/// Every answer comes on the main thread, and so must questions; those of the game itself may come from any.
/// </summary>
public static class ZkHttp {
    /// <summary>Expects a JSON object.</summary>
    public static void Get(string url, Dictionary<string, string>? header, Action<AsyncResult>? complete) => Ask(complete)?.Get(url, complete, header);

    /// <summary>Sends a form. Its values must be encoded.</summary>
    public static void Post(string url, Dictionary<string, string> param, Action<AsyncResult>? complete) => Ask(complete)?.Post(url, param, complete);
    public static void Post(string url, Dictionary<string, string> param, string token, Action<AsyncResult>? complete) =>
        Ask(complete)?.Post(url, param, token, complete);
    public static void Post(string url, Dictionary<string, string> header, Dictionary<string, string> param, Action<AsyncResult>? complete) =>
        Ask(complete)?.Post(url, header, param, complete);

    /// <summary>Sends JSON and nothing about the player. The result has the status of the answer.</summary>
    public static void PostRaw(string url, Dictionary<string, string> header, byte[] data, Action<AsyncResult>? complete, bool isNeedReport = true) =>
        Ask(complete)?.PostRaw(url, header, data, complete, null, isNeedReport);

    /// <summary>What most forms tell of the device.</summary>
    public static Dictionary<string, string> GetDeviceCommonParam() => new() {
        ["device_os"] = DeviceTools.GetSystemVersion(), ["bundle_id"] = DeviceTools.GetBundleID(),
        ["device_net"] = DeviceTools.GetNetworkState(), ["device_ua"] = DeviceTools.GetDeviceUA(),
        ["device_ratio"] = DeviceTools.GetRatio(), ["device_carrier"] = DeviceTools.GetOperatorName(),
        ["android_id"] = DeviceTools.GetAndroidId(), ["device_serial"] = DeviceTools.GetSerial()
    };

    public static string DictionaryToString(object keyValues) => SdkJson.Write(keyValues);

    public static void SetHttpDnsEnable(bool enable) => ZkSDKHttpDns.IsHttpDnsOpened = enable;

    // ---- requests of the game, from any thread

    /// <summary>Before the services have started the result is empty.</summary>
    public static void DoHttpRequestFromGame(string url, Action<GameHttpAsyncResult>? complete, bool isGetRequest,
        Dictionary<string, string>? param = null, bool isNeedHttpDns = false,
        Dictionary<string, string>? additionHeader = null, HttpRequestMessage? httpRequestMessage = null) => MainThread.Post(() => {
            if (!isNeedHttpDns) httpRequestMessage = null;
            if (NetworkService.Instance is not { } service) complete.Tell(new());
            else if (isGetRequest) service.GetFromGame(url, complete, additionHeader, isNeedHttpDns, httpRequestMessage);
            else service.PostFromGame(url, complete, param, additionHeader, isNeedHttpDns, httpRequestMessage);
    });

    public static Task<GameHttpAsyncResult> DoHttpRequestFromGame(string url, bool isGetRequest,
        Dictionary<string, string>? param = null, bool isNeedHttpDns = false, Dictionary<string, string>? additionHeader = null) {
        var done = new TaskCompletionSource<GameHttpAsyncResult>();
        DoHttpRequestFromGame(url, done.SetResult, isGetRequest, param, isNeedHttpDns, additionHeader);
        return done.Task;
    }

    /// <summary>Only by the look-up of names; there is no answer where that is not in use.</summary>
    public static void DoHttpDnsRequestFormGame(string url, Action<HttpResponseMessage?>? complete, bool isGetRequest,
        Dictionary<string, string>? param = null, Dictionary<string, string>? additionHeader = null,
        HttpRequestMessage? httpRequestMessage = null, CancellationToken cancellationToken = default) => MainThread.Post(() => {
            if (NetworkService.Instance is not { } service) complete.Tell(null);
            else if (isGetRequest) service.GetFromGameWithHttpDns(url, complete, additionHeader, httpRequestMessage, cancellationToken);
            else service.PostFromGameWithHttpDns(url, complete, param, additionHeader, httpRequestMessage, cancellationToken);
    });

    public static Task<HttpResponseMessage?> DoHttpDnsRequestFormGameTask(string url, bool isGetRequest,
        Dictionary<string, string>? param = null, Dictionary<string, string>? additionHeader = null,
        HttpRequestMessage? httpRequestMessage = null, CancellationToken cancellationToken = default) {
        var done = new TaskCompletionSource<HttpResponseMessage?>();
        DoHttpDnsRequestFormGame(url, done.SetResult, isGetRequest, param, additionHeader, httpRequestMessage, cancellationToken);
        return done.Task;
    }

    // None, and the question has failed, before the services have started.
    static NetworkService? Ask(Action<AsyncResult>? complete) {
        if (NetworkService.Instance is { } service) return service;
        complete.Answer(new(ResultCode.ERROR, LanguageManager.Instance.NetworkError(), ""));
        return null;
    }
}
