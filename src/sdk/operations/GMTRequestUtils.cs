using System.Globalization;
using Client.Net;
using Engine;
using Zk;

namespace Client.Sdk;

/// <summary>Requests to the operators' service through the game's own queue, signed where they ask for data.</summary>
public static class GMTRequestUtils {
    static int number;

    public static void GetWithSign(string url, Action<bool, string?>? onComplete,
        Dictionary<string, string>? headers, Dictionary<string, string>? body, string? callbackKey) =>
        HttpNetworkManager.Instance.GetWithParams(url, BuildSignHeaders(headers), body, "",
            Key(url, callbackKey, data => onComplete.Tell(data.result == 0, data.JsonData)));

    public static void PostWithSign(string url, Action<bool, string?>? onComplete, string? body, Dictionary<string, string>? headers, string? callbackKey) =>
        HttpNetworkManager.Instance.Post(url, BuildSignHeaders(headers), body, "",
            Key(url, callbackKey, data => onComplete.Tell(data.result == 0, data.JsonData)));

    public static void GetResBytes(string url, Action<bool, byte[]?>? onComplete,
        Dictionary<string, string>? headers, Dictionary<string, string>? body, string? callbackKey) =>
        HttpNetworkManager.Instance.GetBytes(url, headers, body, "", Key(url, callbackKey, data => onComplete.Tell(data.result == 0, data.BytesData)));

    // Without a key of its own a request gets one, so that two equal ones are both answered.
    static string Key(string url, string? callbackKey, Action<HttpData> answer) {
        string key = callbackKey ?? $"{url} {++number}";
        HttpNetworkManager.Instance.SetAction(data => {
            if (callbackKey == null) HttpNetworkManager.Instance.SetAction(null, key);
            answer(data);
        }, key);
        return key;
    }

    static Dictionary<string, string> BuildSignHeaders(Dictionary<string, string>? headers) {
        string timestamp = DateTimeOffset.UtcNow.ToUnixTimeSeconds().ToString(CultureInfo.InvariantCulture);
        return new(headers ?? []) { ["sign"] = CryptoUtil.GetMD5(timestamp + SdkSettings.OperatorsKey), ["timestamp"] = timestamp };
    }
}
