using System.Globalization;
using System.Net;
using System.Security.Cryptography;
using System.Text;
using System.Text.Json;

namespace Zk.Fennix;

/// <summary>Asks the publisher's web services, which want every request signed.</summary>
public static class HttpUtils {
    const string TAG = "Fennix.HttpUtils", Letters = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789";

    public static string CLIENT_ID => SdkSettings.PublisherClient;
    /// <summary>Secret: never sent.</summary>
    public static string CLIENT_SECRET => SdkSettings.PublisherSecret;

    public static void DoGet(string url, Action<AsyncResult>? complete) {
        Log.I(TAG, "DoGet() finialUrl : " + url);
        ZkHttp.Get(GenerateUrl(url, []), null, complete);
    }

    /// <summary>Sends a form, and nothing of the player.</summary>
    public static void DoPost(string url, Dictionary<string, string> postData, Action<ZkSDKBaseRet> complete) {
        Log.I(TAG, "DoGet() finialUrl : " + url);
        if (NetworkService.Instance is { } service) service.PostWithoutHeader(GenerateUrl(url, postData), postData, answer => complete(Judge(answer)));
        else complete(Judge(new(ResultCode.ERROR, "", "")));
    }

    /// <summary>The address with its signed query. It must not have one yet.</summary>
    public static string GenerateUrl(string url, Dictionary<string, string> body) {
        string time = DateTimeOffset.UtcNow.ToUnixTimeSeconds().ToString(CultureInfo.InvariantCulture), nonce = GenerateRandomString(6), ua = GenerateXUA();
        return $"{url}?client_id={Uri.EscapeDataString(CLIENT_ID)}&time={time}&nonce={nonce}&X-UA={WebUtility.UrlEncode(ua)}"
            + $"&sign={GenerateSign(time, nonce, ua, body)}";
    }

    /// <summary>The digest of all pairs in the order of their keys, with the secret behind them.</summary>
    public static string GenerateSign(string time, string nonce, string ua, Dictionary<string, string> body) {
        var pairs = new SortedDictionary<string, string>(StringComparer.Ordinal) {
            ["X-UA"] = ua, ["client_id"] = CLIENT_ID, ["time"] = time, ["nonce"] = nonce
        };
        foreach (var (key, value) in body) pairs[key] = value;
        return GetMD5(string.Join('&', pairs.Select(static pair => $"{pair.Key}={pair.Value}")) + CLIENT_SECRET);
    }

    /// <summary>What this device and this program are.</summary>
    public static string GenerateXUA() => string.Join('&',
        "APP_CODE=" + SdkSettings.PublisherAppCode, "BID=" + DeviceTools.GetBundleID(),
        "DC=" + DeviceTools.GetOperatorName(), "DN=" + DeviceTools.GetNetworkState(), "DR=" + DeviceTools.GetRatio(),
        "ENV=" + Env.env, "LANG=" + Env.LangCode, "OS=Windows", "PL=Client", "UID=" + DeviceTools.GetDeviceId(), "V=" + DeviceTools.GetVersionName());

    public static string GenerateRandomString(int length) => RandomNumberGenerator.GetString(Letters, length);

    /// <summary>Lower-case hexadecimal.</summary>
    public static string GetMD5(string text) => Convert.ToHexStringLower(MD5.HashData(Encoding.UTF8.GetBytes(text)));

    static ZkSDKBaseRet Judge(AsyncResult answer) {
        try {
            var told = SdkJson.ReadObject(answer.Data ?? "");
            if (told["data"] is { } data) {
                bool isOk = (bool)(told["success"] ?? false);
                return isOk ? new(ResultCode.SUCCESS, "", data.ToJsonString()) : new(ResultCode.ERROR, data["msg"]?.ToString() ?? "", data.ToJsonString());
            }
            Log.E("Fennix DoPost() exception:no data");
        } catch (Exception e) when (e is JsonException or InvalidOperationException) { Log.E("Fennix DoPost() exception:" + e.Message); }
        return new(ResultCode.ERROR, LanguageManager.Instance.NetworkError(), "");
    }
}
