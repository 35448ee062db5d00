using System.Text.Json;
using Engine;
using Engine.Scenes;

namespace Zk;

/// <summary>
/// Calls the platform's modules and brings their answers to those who have registered for them. As a component of the
/// services' object it also runs what other threads have queued for the main thread.
/// </summary>
public sealed class ZkSDKProxy : Component {
    const string TAG = "ZkSDKProxy";

    static readonly Dictionary<string, ISDKCallback> callbackList = [];
    static readonly Lock queueLock = new();
    static List<Action?> actionQueue = [], running = [];

    /// <summary>Starts the platform. The object gets this component and stays for good.</summary>
    public static void InitSDK(SceneObject sceneNode, string data) {
        sceneNode.Scene = Scene.Persistent;
        sceneNode.Add<ZkSDKProxy>();
        ZkSDKImpl.InitSDK(sceneNode.Name, data);
    }

    public static void RequestPermission() { }

    public static void Call(string sdkId, string functionName, string paramsJson) => ZkSDKImpl.Call(sdkId, functionName, paramsJson);
    public static void CallGroup(string sdkType, string functionName, string paramsJson) => ZkSDKImpl.CallGroup(sdkType, functionName, paramsJson);
    public static int CallInt(string sdkId, string functionName, string paramsJson) => ZkSDKImpl.CallInt(sdkId, functionName, paramsJson);
    public static bool CallBool(string sdkId, string functionName, string paramsJson) => ZkSDKImpl.CallBool(sdkId, functionName, paramsJson);
    public static string? CallString(string sdkId, string functionName, string paramsJson) => ZkSDKImpl.CallString(sdkId, functionName, paramsJson);
    public static string GetConfigString(string configKey) => ZkSDKImpl.GetConfigString(configKey);
    public static void OpenWebview(string url, string title, Dictionary<string, string>? extra, bool isPortrait) =>
        ZkSDKImpl.OpenWebview(url, title, extra, isPortrait);

    /// <summary>Runs the action on the main thread once the services have started. Any thread.</summary>
    public static void Enqueue(Action? action) { lock (queueLock) actionQueue.Add(action); }

    // ---- answers

    /// <summary>Who takes the answers of a module, or else of a function. The last one counts. Main thread.</summary>
    public static void RegisterCallback(string funName, ISDKCallback callback) {
        bool isKnown = callbackList.ContainsKey(funName);
        callbackList[funName] = callback;
        if (isKnown) Log.W(TAG, "Register duplicate function name :" + funName);
    }

    /// <summary>Takes an answer of the platform. Main thread.</summary>
    public void OnZkSDKCallback(string result) => OnSDKCallback(result);

    /// <summary>Takes an answer as JSON and hands it on. Main thread.</summary>
    public static void OnSDKCallback(string data) {
        var answer = SdkJson.Read<ZkSDKNativeRet>(data) ?? throw new JsonException("An answer of the platform is empty");
        string from = $"{answer.sdkId},{answer.funcName}";
        Log.I(TAG, "OnSDKCallback() data:" + from);
        if (!answer.DataCheck()) {
            Log.E(TAG, "OnSDKCallback() transform json error! " + answer.sdkId + answer.funcName);
            return;
        }
        if (SdkJson.Read<ZkSDKBaseRet>(answer.data!) is not { } result || !result.DataCheck()) {
            Log.E(TAG, "OnSDKCallback() transform ZkSDKBaseRet error! " + from);
            return;
        }
        result.originalStr = answer.data;
        if (Receiver(answer.sdkId!, answer.funcName!) is { } receiver) receiver.OnSDKCallback(answer.sdkId!, answer.funcName!, result);
        else Log.W(TAG, $"Unregistered Method call to engine sdkId :{answer.sdkId}function Name : {answer.funcName}");
    }

    /// <summary>Hands on a result; without a receiver nothing happens.</summary>
    public static void OnSDKCallback(string moduleName, string functionName, ZkSDKBaseRet result) =>
        Receiver(moduleName, functionName)?.OnSDKCallback(moduleName, functionName, result);

    static ISDKCallback? Receiver(string module, string function) => callbackList.GetValueOrDefault(module) ?? callbackList.GetValueOrDefault(function);

    // ---- the component

    protected override void OnUpdate() {
        if (!ZkSDK.Initialized) return;
        lock (queueLock) (actionQueue, running) = (running, actionQueue);       // what the actions queue in turn waits for the next frame
        foreach (var action in running)
            try { if (action != null) action(); } catch (Exception e) { Log.E(TAG, "An Exception occurred while dispatching an action in queue" + e); }
        running.Clear();
    }

    protected override void OnQuit() => ZkSDKAnalytics.OnDestroy();
}
