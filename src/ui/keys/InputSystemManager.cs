using Client.Base;
using Client.Stage;
using Engine;
using Engine.Assets;
using Engine.Inputs;
using Engine.Scenes;
using Engine.UI;
using Vexmoor;
using Vexmoor.Base;
using Vexmoor.InputSystem;

namespace Client.UI;

/// <summary>
/// Knows what keys and mouse buttons mean, and tells who listens to an action by its name. The keys of the two ways to play can be bound anew,
/// those of the fixed map can't. What others hear of an action stands in the second file, how players choose their keys in the third.
/// </summary>
public sealed partial class InputSystemManager : SingletonBehaviour<InputSystemManager> {
    public const string defaultSettingName = "tqkeyactionmapsasset.inputactions", defaultKeyMapName = "keydisplaymappingasset.asset";
    public const string
        actionMapName = "TQ5", actionMapNameFashion = "TQ5_Fashion", actionMapNameOldSchool = "TQ5_OldSchool",
        actionMapNameFixed = "TQ5_Fixed", actionMapNameCurrent = "TQ5Current";
    /// <summary>The buttons of a pad for actions of the other maps, by their names. A game may have none.</summary>
    public const string actionMapNamePad = "TQ5_Pad";

    /// <summary>All actions with their first keys. Loaded, unless the scene has it.</summary>
    [Stored] public InputActions? defaultSetting;
    /// <summary>What hints call the keys. Loaded, unless the scene has it.</summary>
    [Stored] public KeyDisplayMappingAsset? keyDisplayMappingAsset;

    const int MostSwitches = 4;                         // for two who want different ones

    bool m_bIsDefaultSettingLoad, m_bIsKeyMapSettingLoad, m_bIsInit, isSwitching;
    ActionMap? m_kActionMap, m_kActionMapFashion, m_kActionMapOldSchool, m_kFixedActionMap, padActionMap, m_kCurrentActionMap;
    readonly HashSet<string> m_kFixedActionNames = [];
    readonly Dictionary<string, string?> m_kKeyCodeNames = [];
    readonly Dictionary<string, InputAction> m_kInputActions = [];
    (bool IsFashion, string? Keys) wanted = (true, null);               // what scripts have asked for while the actions were loading

    /// <summary>What hints call the keys.</summary>
    public KeyDisplayMappingAsset? KeyDisplayMappingAsset => keyDisplayMappingAsset.Alive() ? keyDisplayMappingAsset : null;

    // ---- the start ----

    /// <summary>Loads the actions, once. They work as soon as they are there.</summary>
    public void LoadInputActionAsset() {
        if (m_bIsInit) return;
        m_bIsInit = true;
        (m_bIsDefaultSettingLoad, m_bIsKeyMapSettingLoad) = (defaultSetting.Alive(), keyDisplayMappingAsset.Alive());
        if (m_bIsDefaultSettingLoad && m_bIsKeyMapSettingLoad) { InitConfig(); return; }
        if (!m_bIsDefaultSettingLoad) Load(defaultSettingName, asset => (defaultSetting, m_bIsDefaultSettingLoad) = (asset as InputActions, true));
        if (!m_bIsKeyMapSettingLoad)
            Load(defaultKeyMapName, asset => (keyDisplayMappingAsset, m_bIsKeyMapSettingLoad) = (asset as KeyDisplayMappingAsset, true));
    }

    void Load(string name, Action<EngineObject?> take) => CoreSetting.m_kResourceLoader?.LoadUObjectAsync(name, asset => {
        if (!this.Alive()) return;
        take(asset);
        if (m_bIsDefaultSettingLoad && m_bIsKeyMapSettingLoad) InitConfig();
    });

    void InitConfig() {
        if (!defaultSetting.Alive()) {
            Log.Info("defaultSetting is null: this game has no keys");
            return;
        }
        (m_kActionMap, m_kActionMapFashion) = (defaultSetting.Find(actionMapName), defaultSetting.Find(actionMapNameFashion));
        (m_kActionMapOldSchool, m_kFixedActionMap) = (defaultSetting.Find(actionMapNameOldSchool), defaultSetting.Find(actionMapNameFixed));
        if (m_kFixedActionMap == null) GS_Debug.LogError("未找到固定键 ActionMap: " + actionMapNameFixed);
        foreach (var action in m_kFixedActionMap?.Actions ?? []) {
            m_kFixedActionNames.Add(action.Name);
            Add(action);
            action.Enabled = true;
        }
        padActionMap = defaultSetting.Find(actionMapNamePad);
        foreach (var action in padActionMap?.Actions ?? []) {
            Listen(action);
            action.Enabled = true;
        }
        SwitchActionMap(wanted.IsFashion, wanted.Keys);
    }

    // ---- the map that can be changed ----

    /// <summary>Takes the keys for one of the two ways to play, with those that the player has chosen.</summary>
    public void SwitchActionMap(bool isFashion, string? overridBingJson) {
        wanted = (isFashion, overridBingJson);
        if (m_kActionMap == null || isSwitching) return;
        isSwitching = true;
        try {
            // Whoever hears of it may want other keys: these come when this map is whole.
            for (int round = 0; round < MostSwitches; round++) {
                var now = wanted;
                TakeMap(now.IsFashion, now.Keys);
                if (wanted == now) break;
            }
        } finally { isSwitching = false; }
    }

    void TakeMap(bool isFashion, string? keys) {
        DisposeCurrentMap();
        InitActionMap([m_kActionMap, isFashion ? m_kActionMapFashion : m_kActionMapOldSchool], keys);
        if (m_kCacheOverrideActionList != null) m_kCacheOverrideActionList = Copy(m_kOverrideActionList);
        TellKeyTexts();
    }

    void InitActionMap(ActionMap?[] maps, string? overrideBindJson) {
        m_kCurrentActionMap = new() { Name = actionMapNameCurrent };
        foreach (var map in maps)
            foreach (var source in map?.Actions ?? []) {
                var action = new InputAction(source.Name) { Interaction = source.Interaction, Seconds = source.Seconds, Bindings = BindingOf(source) };
                m_kCurrentActionMap.Actions.Add(action);
                Add(action);
            }
        m_kOverrideActionList = Read(overrideBindJson);
        foreach (var config in m_kOverrideActionList.configs.ToArray()) SetBinding(config);
        m_kCurrentActionMap.Enabled = !m_bIsCapturingKey;
        CheckMutableKeyOverlap();
    }

    // Of two bindings the second counts.
    static string[] BindingOf(InputAction source) {
        if (source.Bindings is [.., var binding] && source.Bindings.Length <= 2 && binding.Count('+') <= 2) return [binding];
        Log.Error("不支持超过两个修饰键的复合绑定");
        return [];
    }

    void Listen(InputAction action) {
        action.Started += OnInputStart;
        action.Performed += OnInputPerformed;
        action.Cancelled += OnInputCanceled;
    }

    // The asset may serve another manager.
    void Leave(ActionMap? map) {
        map?.Enabled = false;
        foreach (var action in map?.Actions ?? []) {
            action.Started -= OnInputStart;
            action.Performed -= OnInputPerformed;
            action.Cancelled -= OnInputCanceled;
        }
    }

    void Add(InputAction action) {
        Listen(action);
        m_kInputActions[action.Name] = action;
        m_kKeyCodeNames[action.Name] = InputActionExtensions.GetEnglishBindingDisplayString(action);
    }

    void DisposeCurrentMap() {
        if (m_kCurrentActionMap is not { } map) return;
        m_kCurrentActionMap = null;
        map.Enabled = false;                            // what is held ends
        foreach (var action in map.Actions) {
            m_kInputActions.Remove(action.Name);
            m_kKeyCodeNames.Remove(action.Name);
        }
    }

    /// <summary>Tells in the log which actions have the same keys.</summary>
    public void CheckMutableKeyOverlap() {
        var owners = new Dictionary<string, string>();
        foreach (var action in m_kCurrentActionMap?.Actions ?? [])
            foreach (string signature in GetBindingSignatures(action))
                if (!owners.TryAdd(signature, action.Name) && owners[signature] != action.Name)
                    GS_Debug.LogError($"可变键绑定重叠: [{action.Name}] 与 [{owners[signature]}] 共用绑定 {signature}");
    }

    /// <summary>The keys of each binding in a form that can be compared, whatever their order and whichever side of the keyboard they are on.</summary>
    public static List<string> GetBindingSignatures(InputAction action) =>
        [.. action.Bindings.Select(static b => Signature(b.Split('+'))).Where(static s => s.Length > 0)];

    static string Signature(IEnumerable<string> paths) =>
        string.Join('|', paths.Select(static path => Input.PathOf(GetKeyControl(Input.KeyAt(path))))
            .Where(static path => path.Length > 0).Order(StringComparer.Ordinal));

    // ---- the end ----

    protected override void OnCreated() {
        var world = LC_WorldManager.Instance;
        (world.CanHandleInput, world.CancelAllProcessAction) = (() => bCanHandleInput, CancelAllProcessAction);
        InputField.FocusChanged += OnInputFieldFocusChanged;        // somebody may write before the keys are there
    }

    /// <summary>The scripts end: whatever they were about ends with them.</summary>
    internal void ForgetScripts() {
        StopChangeKeyBinding();
        ClearAllQTEKeys();
        SwitchActionMap(true, null);
    }

    protected override void OnDestroyed() {
        InputField.FocusChanged -= OnInputFieldFocusChanged;
        StopChangeKeyBinding();
        ClearAllQTEKeys();
        DisposeCurrentMap();
        Leave(m_kFixedActionMap);
        Leave(padActionMap);
        if (Scene.Find<LC_WorldManager>() is { } world) (world.CanHandleInput, world.CancelAllProcessAction) = (null, null);
        base.OnDestroyed();
    }
}
