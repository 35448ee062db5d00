/*
 * Commands that open, close or toggle panels and tool windows over the game. Some panels toggle
 * themselves, others go through Open, which also serves a panel that has yet to be loaded. The
 * object inspector is loaded asynchronously and tracked by two static fields, its object and its
 * load number. The message and scene panels pass what was typed on to the scripts.
 */
using Client.Content;
using Client.Scripts;
using Client.Stage;
using Engine;
using Engine.Scenes;
using Vexmoor.Base;
using WwisePerformance;

namespace Client.Tools;

public static partial class GMCallback {
    /// <summary>
    /// Set only when the load has ended, so it stays null while the prefab is on its way.
    /// </summary>
    static SceneObject? inspectorObj;
    static readonly PerRun<long> inspectorLoad = new();               // by which the loader knows it

    /// <summary>Opens the table of figures, or closes it.</summary>
    public static void OpenProfilerPanel() => Open(static () => GMProfilerPanel.Instance, static panel => panel.Switch(LC_WorldManager.Instance.m_kUINode));

    [GMCommand("资源统计", "开关 VexaResStatistics 资源引用统计面板")]
    public static void ShowResourceStatPanel() => GM_ResourceStatPanel.Toggle();

    [GMCommand("音频-Wwise性能", "开启/关闭 Wwise 性能监控运行时面板")]
    public static void ToggleWwisePerformancePanel() => WwisePerformanceRuntimePanel.Toggle();

    /// <summary>Opens the list of all objects of the scenes, or closes it.</summary>
    public static void OpenRuntimeInspector() {
        // Remembered before the fields are cleared, since it decides whether this call only
        // closes. During a running load no object is alive yet, so a second call drops that load
        // and starts another.
        bool wasOpen = inspectorObj.Alive();
        if (wasOpen) inspectorObj!.Destroy();
        if (inspectorLoad.Value != 0) CoreSetting.m_kResourceLoader?.UnLoadUObjectByID(inspectorLoad.Value);    // also one that is on its way
        (inspectorObj, inspectorLoad.Value) = (null, 0);
        // Without a loader the number stays 0, which stands for no load.
        if (!wasOpen) inspectorLoad.Value = Loader?.LoadUObjectAsync("runtimeinspectorcanvas.prefab", static found => {
            if (found is not SceneObject inspector) {
                Log.Error("runtimeinspectorcanvas.prefab is missing");
                return;
            }
            inspectorObj = inspector;
            inspector.Active = true;
            inspector.Transform.SetParent(null);
        }) ?? 0;
    }

    /// <summary>Opens or closes the window with the marked commands.</summary>
    public static void ShowEasyGM(bool open) {
        var holder = Scene.FindObject(nameof(EasyGMTool), includeInactive: true);
        if (!open) {
            // Closing disables the component and keeps its holder, which the search by name finds
            // again at the next opening.
            if (holder?.Get<EasyGMTool>() is { } present) present.Enabled = false;
            return;
        }
        holder ??= new SceneObject(nameof(EasyGMTool)) { Scene = Scene.Persistent };
        (holder.Get<EasyGMTool>() ?? holder.Add<EasyGMTool>()).Enabled = true;
    }

    /// <summary>Opens the panel with messages for the game server.</summary>
    public static void SendMessage() => Open(static () => GMSendMessagePanel.Instance, static panel => panel.Show(GMManager.Instance.Transform,
        static (key, value) => LA_LuaBridge.DoLuaSingletonFunc("NW_NetworkManager", "SendMessageToGameServer", key, value)));

    /// <summary>Asks for a scene, and goes there.</summary>
    public static void SwitchScene() =>
        Open(static () => GMKeyAndValuePanel.Instance, static panel => panel.Show(GMManager.Instance.Transform, EnterScene, "name", "id"));

    /// <summary>
    /// The keys are the two field names that SwitchScene gives the panel. An id that is no whole
    /// number throws before ShowScene is called, so the UI camera stays on.
    /// </summary>
    static void EnterScene(Dictionary<string, string> datas) {
        var lua = LA_LuaManager.Instance;
        object? layer = lua.GetGlobalPath<object>("enum_SceneShowLayer.SSL_MAIN");
        int id = GMArguments.ParseInt(datas["id"]);
        using var parameters = lua.NewKVTable("m_kSceneResName", datas["name"], "m_iSceneId", id);
        LA_LuaBridge.DoLuaSingletonFunc("LC_SceneManager", "ShowScene", layer, parameters, false);
        if (LC_WorldManager.Instance.m_kUICamera is { } camera) camera.SceneObject.Active = false;
    }

    /// <summary>
    /// Null when no game runs; callers use ?. and so do nothing more than log this warning.
    /// </summary>
    static IResourceLoad? Loader {
        get {
            if (CoreSetting.m_kResourceLoader == null) Log.Warning("[GM] Nothing can be loaded here: no game runs that would do it");
            return CoreSetting.m_kResourceLoader;
        }
    }
}
