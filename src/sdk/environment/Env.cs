using System.Text.Json.Nodes;

namespace Zk;

/// <summary>What all services of the platform read: codes, hosts, region and language.</summary>
public static class Env {
    static readonly string[] keys = ["gameCode", "packageCode", "apiHost", "webHost", "webLoginHost", "env", "fennixLoginHost", "region"];

    public static readonly string languageKey = "ZkLanguageKey";
    public static string bigDataUrl = "", reportType = "release";
    public static string? env, gameCode, packageCode, apiHost, webHost, webLoginHost, fennixLoginHost;
    public static string region = "";
    static string? langCode;
    /// <summary>Settings for the look-up of names, as JSON. They hold secrets.</summary>
    public static string HttpDnsJson = "";
    public static string? extra, extra2, extra3;
    public static JsonObject? config;

    /// <summary>Takes the build's settings, and over them what the caller gives.</summary>
    public static void InitSDKConfig(Dictionary<string, object?>? configParam) {
        Fill(GetConfigData());
        apiHost = StringUtils.NormalizeHost(apiHost);
        webHost = StringUtils.NormalizeHost(webHost);
        webLoginHost = StringUtils.NormalizeHost(webLoginHost);
        fennixLoginHost = StringUtils.NormalizeHost(fennixLoginHost);
        if (configParam != null) {
            StringUtils.TryUpdateConfigValue(configParam, "gameCode", ref gameCode);
            StringUtils.TryUpdateConfigValue(configParam, "packageCode", ref packageCode);
            StringUtils.TryUpdateConfigValue(configParam, "env", ref env);
            StringUtils.TryUpdateConfigValue(configParam, "region", ref region!);
            StringUtils.TryUpdateHostValue(configParam, "apiHost", ref apiHost);
            StringUtils.TryUpdateHostValue(configParam, "webHost", ref webHost);
            StringUtils.TryUpdateHostValue(configParam, "webLoginHost", ref webLoginHost);
            StringUtils.TryUpdateHostValue(configParam, "fennixLoginHost", ref fennixLoginHost);
        }
        Log.I($"InitSDKConfig gameCode={gameCode} packageCode={packageCode} apiHost={apiHost} webHost={webHost} "
            + $"webLoginHost={webLoginHost} env={env} fennixLoginHost={fennixLoginHost} region={region}");
    }

    /// <summary>Takes a JSON text as it is, or the build's settings when there is none.</summary>
    public static void InitSDKConfig(string? json) {
        Fill(json == null ? GetConfigData() : SdkJson.ReadObject(json));
        Log.I("InitSDKConfig " + config!.ToJsonString());
    }

    /// <summary>The settings of the build; an empty object when it has none.</summary>
    public static JsonObject GetConfigData() => SdkResources.Read<JsonObject>("ZkSDK/ZkSDKConfig") ?? [];

    /// <summary>A value of the settings as text; empty when it is missing, and before the start.</summary>
    public static string GetConfig(string key) => config?[key]?.ToString() ?? "";

    /// <summary>True when all eight keys are given.</summary>
    public static bool ConfigCheck(Dictionary<string, object?>? configParam) => configParam != null && keys.All(configParam.ContainsKey);

    /// <summary>The code of the language, one of <see cref="Zk.LangCode"/>. It is remembered; without one the device's language is taken.</summary>
    public static string LangCode {
        get {
            if (!string.IsNullOrEmpty(langCode)) return langCode;
            string code = Preference.Get(languageKey, "") ?? "";
            if (code.Length == 0) code = DeviceTools.GetLanguage();
            LangCode = code.Length == 0 ? Zk.LangCode.English : code;
            return langCode!;
        }
        set {
            if (string.IsNullOrEmpty(value)) return;
            langCode = value;
            Preference.Save(languageKey, value);
        }
    }

    static void Fill(JsonObject values) {
        config = values;
        gameCode = GetConfig("gameCode");
        packageCode = GetConfig("packageCode");
        region = GetConfig("region");
        apiHost = values["apiHost"]?.ToString();
        webHost = values["webHost"]?.ToString();
        webLoginHost = values["webLoginHost"]?.ToString();
        env = values["env"]?.ToString();
        fennixLoginHost = values["fennixLoginHost"]?.ToString();
    }
}
