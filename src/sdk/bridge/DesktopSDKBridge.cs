using System.Collections.Concurrent;
using Engine;

namespace Zk;

/// <summary>The platform of a desktop. Its modules are classes; whoever brings one adds it here.</summary>
public sealed class DesktopSDKBridge : SDKBridge {
    // Answers of the platform itself. No module has this name, so receivers are found by the function.
    const string Platform = "Platform";

    static readonly ConcurrentDictionary<string, SDKModule> modules = new() {
        ["CommonSDK"] = new CommonModule(),
        [ZkSDKHttpDns.SDKID] = new HttpDnsModule(),
        ["DownloadSDK"] = new DownloadModule()
    };
    static Dictionary<string, string> _androidSetting = [];

    /// <summary>Adds a module, or replaces the one of the same name.</summary>
    public static void Add(SDKModule module) => modules[module.Id] = module;

    /// <summary>The answer takes those away that have come since, and brings back what they have replaced.</summary>
    internal static Action NoteModules() {
        var known = modules.ToArray();
        return () => {
            modules.Clear();
            foreach (var (id, module) in known) modules[id] = module;
        };
    }

    /// <summary>Brings an answer to its receiver, on a later turn of the main thread. Any thread.</summary>
    public static void Answer(string sdkId, string functionName, ZkSDKBaseRet result) {
        string told = SdkJson.Write(new { result.code, result.msg, result.data });
        string text = SdkJson.Write(new ZkSDKNativeRet { sdkId = sdkId, funcName = functionName, data = told });
        MainThread.Post(() => ZkSDKProxy.OnSDKCallback(text));
    }

    /// <summary>What opens pages, and says whether it could. Tests read them themselves.</summary>
    internal static Func<string, bool> Browser = App.OpenAddress;

    /// <summary>Opens a page in the system's browser and hears what it tells.</summary>
    internal static void OpenPage(string url) {
        string page = PageAnswers.PlaceOf(url);
        if (!Browser.Ask(PageAnswers.Expect(url, Hear), false)) Hear(ZkSDKWebHandle.Unopened, "");

        void Hear(string funcName, string data) =>
            Answer(Platform, "OnRecieveJSCallback", new(ResultCode.SUCCESS, "", SdkJson.Write(new { funcName, data, page })));
    }

    public override void InitSDK(string objectName, string data) {
        LoadConfig();
        WatchPause();
        Answer(Platform, "init", new(ResultCode.SUCCESS, "", ""));
    }

    public override void Call(string moduleName, string functionName, string paramsJson) {
        if (modules.TryGetValue(moduleName, out var module)) module.Call(functionName, paramsJson);
        else Answer(moduleName, functionName, new(ResultCode.ERROR, $"There is no {moduleName} on this platform", ""));
    }

    public override void CallGroup(string sdkType, string functionName, string paramsJson) {
        foreach (var (_, module) in modules) if (module.Type == sdkType) module.Call(functionName, paramsJson);
    }

    public override bool Callbool(string moduleName, string functionName, string paramsJson) =>
        modules.GetValueOrDefault(moduleName)?.CallBool(functionName, paramsJson) ?? false;

    public override int CallInt(string moduleName, string functionName, string paramsJson) =>
        modules.GetValueOrDefault(moduleName)?.CallInt(functionName, paramsJson) ?? 0;

    public override string? CallString(string moduleName, string functionName, string paramsJson) =>
        modules.GetValueOrDefault(moduleName)?.CallString(functionName, paramsJson);

    public override string GetConfigString(string configKey) => _androidSetting.GetValueOrDefault(configKey, "");

    // Values of earlier settings stay where the new ones say nothing.
    static void LoadConfig() {
        if (SdkResources.Read<Dictionary<string, string>>("ZkSDK/AndroidSDKSetting") is { } parsed) _androidSetting = _androidSetting.MergeWith(parsed);
        else Log.E("Loading android config error");
    }

    /// <summary>From now on it is told when the game is put away, and when it is back.</summary>
    internal static void WatchPause() {
        App.PauseChanged -= TellPause;
        App.PauseChanged += TellPause;
    }

    static void TellPause(bool paused) => Answer(Platform, paused ? "onPause" : "onResume", new(ResultCode.SUCCESS, "", ""));
}
