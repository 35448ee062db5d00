using System.Text.Json;
using Engine;
using Engine.Scenes;
using Zk.Privacy;

namespace Zk;

/// <summary>Starts the platform's services. Main thread.</summary>
public static class ZkSDK {
    const string TAG = "ZkSDK";

    static SceneObject? sceneNode;
    static bool isAwaited;                              // the platform's answer to this start

    /// <summary>True once all services have started.</summary>
    public static bool Initialized { get; internal set; }

    /// <summary>How the platform's own start ended.</summary>
    public static event OnZkSDKRetEventHandler<ZkSDKBaseRet>? InitRetEvent;

    /// <summary>The object on which the services live.</summary>
    public static SceneObject? GetSceneNode() => sceneNode is { } node && node.Alive() ? node : null;

    public static void InitSDK() => InitSDK([]);

    /// <summary>With settings as a JSON object, which win over those of the build.</summary>
    public static void InitSDK(string? configParam) {
        Dictionary<string, object?>? settings = null;
        try {
            if (!string.IsNullOrEmpty(configParam)) settings = SdkJson.Read<Dictionary<string, object?>>(configParam);
        } catch (JsonException e) {
            Log.E(TAG, "Failed to parse JSON config: " + e.Message);
        }
        InitSDK(settings ?? []);
    }

    /// <summary>Once only, unless it fails.</summary>
    public static void InitSDK(Dictionary<string, object?> configParam) {
        if (GetSceneNode() != null) return;
        Initialized = false;
        isAwaited = true;
        var node = sceneNode = new SceneObject("ZkSDK");
        try {
            Start(node, configParam);
            Initialized = true;
        } catch (Exception e) {
            Log.E(TAG, "The platform's services did not start: " + e);
            sceneNode = null;
            isAwaited = false;                          // it may still say that all went well
            node.DestroyNow();                          // who hears of it may start anew at once
            Calls.Answer(() => OnInitRet(new(ResultCode.ERROR, e.Message, "")));
        }
    }

    static void Start(SceneObject node, Dictionary<string, object?> configParam) {
        Env.InitSDKConfig(configParam);
        ZkSDKProxy.RegisterCallback("init", new InitCallback());
        ZkSDKProxy.InitSDK(node, SdkJson.Write(GetEnvConfig()));
        CoroutineRunner.EnsureInitialized(node);
        if (NetworkService.Instance == null) NetworkService.Init(node);
        ZkSDKHttpDns.Init(Env.HttpDnsJson, true);
        PrivacyManager.Init();
        ZkSDKLogin.Init();
        ZkSDKAnalytics.Init();
        ZkSDKShare.Init();
        ZkSDKNotification.Init();
        ZkSDKCommon.Init();
        ShuMei.Init();
        ZkSDKRegionAgreement.Init();
    }

    /// <summary>What the platform is told at its start.</summary>
    public static Dictionary<string, string?> GetEnvConfig() => new() {
        ["gameCode"] = Env.gameCode, ["packageCode"] = Env.packageCode, ["apiHost"] = Env.apiHost,
        ["webHost"] = Env.webHost, ["webLoginHost"] = Env.webLoginHost, ["env"] = Env.env,
        ["fennixLoginHost"] = Env.fennixLoginHost, ["region"] = Env.region
    };

    public static void OnInitRet(ZkSDKBaseRet data) {
        Log.I($"OnInitRet code = {data.code}, msg = {data.msg}");
        if (InitRetEvent == null) Log.I(TAG, "No callback for InitRetEvent !");
        else try { InitRetEvent(data); } catch (Exception e) { Log.E(TAG, "OnInitRet failed:" + e); }
    }

    sealed class InitCallback : ISDKCallback {
        void ISDKCallback.OnSDKCallback(string moduleName, string functionName, ZkSDKBaseRet result) {
            if (!isAwaited) return;
            isAwaited = false;
            OnInitRet(result);
        }
    }
}
