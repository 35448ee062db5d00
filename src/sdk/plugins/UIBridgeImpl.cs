using System.Reflection;
using Engine.Scenes;

namespace Zk.UI;

/// <summary>Calls pages that came as plug-ins, by the names of module and method. A page that isn't there does nothing. Main thread.</summary>
public sealed class UIBridgeImpl : UIPluginProxy<IPlugin>, IPlugin, IProxyCallback {
    static readonly Dictionary<string, UIPluginProxy<IPlugin>> moduleInfo = [];
    static UIBridgeImpl? m_instance;

    SceneObject? sceneNode;

    public override PluginInfo Info => new("UIBridgeImpl", "Zk.UI", "CommonUISDK", "Zk");

    public static UIBridgeImpl GetInstance() => m_instance ??= new();

    public static void RegisterModuleName(string moduleName, UIPluginProxy<IPlugin> plugin) {
        if (!string.IsNullOrEmpty(moduleName)) moduleInfo[moduleName] = plugin;
    }
    public static UIPluginProxy<IPlugin>? GetRegisteredModule(string moduleName) => moduleInfo.GetValueOrDefault(moduleName);

    public void OnInitialize() { }
    public void Unload() { }

    /// <summary>Which object hears what plug-ins tell.</summary>
    public void RegisterCallback(string objectName) {
        if (string.IsNullOrEmpty(objectName)) {
            Log.W("Counld not register an empty object for callback");
            return;
        }
        sceneNode = Scene.FindObject(objectName);
        if (sceneNode == null) Log.W("Register PC Bridge Callback failed objectName : " + objectName);
    }

    public void OnProxyCallback(string data) => sceneNode?.Get<ZkSDKProxy>()?.OnZkSDKCallback(data);

    public void Call(string moduleName, string functionName, string parameters) {
        try { Run(moduleName, functionName, parameters); }
        catch (MissingMethodException e) { Log.W("Exception in Call: " + e); }
        catch (Exception e) { Log.W($"module : {moduleName} method: {functionName}{e.Message}"); }
    }

    public bool Callbool(string moduleName, string functionName, string parameters) => Call(moduleName, functionName, parameters, false);
    public int CallInt(string moduleName, string functionName, string parameters) => Call(moduleName, functionName, parameters, 0);
    public string CallString(string moduleName, string functionName, string parameters) => Call(moduleName, functionName, parameters, "");

    static T Call<T>(string moduleName, string functionName, string parameters, T failure) where T : notnull {
        try {
            var result = Run(moduleName, functionName, parameters, failure);
            return result is { } ? (T)result : throw new InvalidCastException($"{functionName} has no result");
        } catch (Exception e) {
            Log.W("Exception in Call: " + e);
            return failure;
        }
    }

    static object? Run(string moduleName, string functionName, string parameters, object? missing = null) {
        if (string.IsNullOrEmpty(functionName) || string.IsNullOrEmpty(moduleName)) return missing;
        if (!moduleInfo.TryGetValue(moduleName, out var proxy) || proxy.State == PluginState.NotAvailable) return missing;
        IPlugin plugin = proxy.GetPlugin();
        var method = plugin.GetType().GetMethod(functionName, [typeof(string)]) ?? throw new MissingMethodException(plugin.GetType().Name, functionName);
        try { return method.Invoke(plugin, [parameters]); } catch (TargetInvocationException e) when (e.InnerException != null) { throw e.InnerException; }
    }
}
