using System.Text.Json;
using Client.Base;
using Engine;
using Engine.Inputs;
using Engine.UI;
using Vexmoor;
using Vexmoor.InputSystem;

namespace Client.UI;

// Players choose their keys: what they change is kept apart until they apply it. Scripts keep the text of it.
public sealed partial class InputSystemManager {
    const int GaveUp = 1, TooManyModifiers = 2, LetGoEarly = 3, IsTaken = 4;            // what scripts hear in place of a key
    static readonly Key[] modifierKeys = [Key.LeftShift, Key.RightShift, Key.LeftCtrl, Key.RightCtrl, Key.LeftAlt, Key.RightAlt, Key.LeftMeta, Key.RightMeta];

    readonly List<Key> m_kModifierPressOrder = [];
    InputActionConfigList m_kOverrideActionList = new();
    InputActionConfigList? m_kCacheOverrideActionList;  // only while keys are being changed
    bool m_bIsCapturingKey;
    int captureFrame;                                   // the key that has asked for the capture is not the answer
    string? m_kCaptureActionName;
    Action<string?, int, string?>? m_kOnKeyCaptured;

    /// <summary>The keys that a player has chosen for an action.</summary>
    public sealed class InputActionConfig {
        public string actionName = "", keyCode = "";
        public string[] modifiers = [];
    }

    /// <summary>All that a player has chosen.</summary>
    public sealed class InputActionConfigList {
        public List<InputActionConfig> configs = [];

        internal InputActionConfig? Find(string? name) => configs.Find(c => c.actionName == name);

        internal InputActionConfig Put(string name, string keyCode, string[]? modifiers) {
            if (Find(name) is not { } config) configs.Add(config = new() { actionName = name });
            (config.keyCode, config.modifiers) = (keyCode, modifiers ?? []);
            return config;
        }
    }

    // ---- changing keys ----

    /// <summary>Keys are chosen from now on.</summary>
    public void StartChangeKeyBinding() {
        if (m_kCacheOverrideActionList != null) return;
        m_kCacheOverrideActionList = Copy(m_kOverrideActionList);
        Pointer.Progress += OnPointerProgress;
    }

    /// <summary>The chosen keys count from now on. Gives the text to keep.</summary>
    public string ApplyChangeKeyBinding() {
        if (m_kCacheOverrideActionList != null) m_kOverrideActionList = Copy(m_kCacheOverrideActionList);
        foreach (var config in m_kOverrideActionList.configs.ToArray()) SetBinding(config);       // who hears of a key may change another
        return Json.Write(m_kOverrideActionList);
    }

    /// <summary>Back to the keys that count now.</summary>
    public void ResetChangeKeyBinding() {
        StartChangeKeyBinding();
        m_kCacheOverrideActionList = Copy(m_kOverrideActionList);
    }

    /// <summary>No more keys are chosen. What wasn't applied is forgotten.</summary>
    public void StopChangeKeyBinding() {
        if (m_bIsCapturingKey) StopKeyCapture();
        m_kCacheOverrideActionList = null;
        Pointer.Progress -= OnPointerProgress;
    }

    /// <summary>Gives an action other keys at once. Gives the text to keep.</summary>
    public string SetBinding(string actionName, string keyCode, string[]? modifiers = null) {
        if (!IsFixed(actionName)) SetBinding(m_kOverrideActionList.Put(actionName, keyCode, modifiers));
        return Json.Write(m_kOverrideActionList);
    }

    /// <summary>Gives an action of the current map other keys; with no key it has none any more.</summary>
    public void SetBinding(InputActionConfig? config) {
        if (string.IsNullOrEmpty(config?.actionName)) { Log.Error("输入配置为空"); return; }
        if (m_kCurrentActionMap?.Find(config.actionName) is not { } action) return;                    // of the other way to play, or of another version
        string[] paths = string.IsNullOrEmpty(config.keyCode) ? [] : [.. config.modifiers, config.keyCode];
        if (Array.Find(paths, static path => Input.KeyAt(path) == Key.None) is { } unknown) {
            Log.Warning($"The key \"{unknown}\" for {config.actionName} is unknown: the action keeps its own");
            return;
        }
        if (paths.Length > 3) Log.Error("不支持超过两个修饰键的复合绑定");
        action.Bindings = paths.Length is 0 or > 3 ? [] : [string.Join('+', paths)];
        m_kKeyCodeNames[action.Name] = InputActionExtensions.GetEnglishBindingDisplayString(action);
        TellKeyText(action.Name);
    }

    /// <summary>Chooses keys by what is written on them: "Ctrl+M".</summary>
    public void ForceSetCacheBindingByDisplayName(string actionName, string keyDisplayName) {
        if (m_kCacheOverrideActionList == null || IsFixed(actionName)) return;
        if (!Input.HasKeyboard) { GS_Debug.LogError("键盘设备未初始化"); return; }
        string[] names = [.. keyDisplayName.Split('+').Select(static name => name.Trim())];
        var modifiers = names[..^1]
            .Select(static name => Array.Find(modifierKeys, key => InputActionExtensions.GetEnglishDisplayName(key) == name))
            .Where(static key => key != Key.None);
        var main = Input.KeyboardKeys.FirstOrDefault(key => InputActionExtensions.GetEnglishDisplayName(key) == names[^1]);
        if (main == Key.None) { GS_Debug.LogError("未找到按键: " + names[^1]); return; }
        m_kCacheOverrideActionList.Put(actionName, Input.PathOf(main), [.. modifiers.Select(Input.PathOf)]);
    }

    /// <summary>Each of two actions gets the chosen keys of the other.</summary>
    public void SwapKeyPairs(string actionName1, string actionName2) {
        if (m_kFixedActionNames.Contains(actionName1) || m_kFixedActionNames.Contains(actionName2)) {
            GS_Debug.LogError($"固定键不允许交换绑定: [{actionName1}] <-> [{actionName2}]");
            return;
        }
        if (actionName1 == actionName2 || m_kCacheOverrideActionList is not { } list) return;
        if (ChosenFor(actionName1) is not { } first || ChosenFor(actionName2) is not { } second) { GS_Debug.LogError("未找到快捷键配置"); return; }
        var (keyCode, modifiers) = (first.keyCode, first.modifiers);
        list.Put(actionName1, second.keyCode, second.modifiers);
        list.Put(actionName2, keyCode, modifiers);
    }

    InputActionConfig? ChosenFor(string name) => m_kCacheOverrideActionList?.Find(name) ?? FindActionConfigInMap(name);

    /// <summary>The keys that an action has now; none when there is no such action.</summary>
    public InputActionConfig? FindActionConfigInMap(string name) {
        if (m_kCurrentActionMap?.Find(name) is not { } action) return null;
        string[] paths = [.. action.Bindings.Take(1).SelectMany(static b => b.Split('+')).Select(InputActionExtensions.GetNormalizePath)];
        return new() { actionName = name, keyCode = paths is [.., var key] ? key : "", modifiers = [.. paths.SkipLast(1).Order(StringComparer.Ordinal)] };
    }

    /// <summary>Whether the player has given the key of a fixed action to another one: who goes by both may leave it to that.</summary>
    public bool IsGivenAway(string fixedName) => m_kFixedActionMap?.Find(fixedName) is { } action && m_kCurrentActionMap != null
        && GetBindingSignatures(action) is var keys && m_kCurrentActionMap.Actions.Exists(one => GetBindingSignatures(one).Exists(keys.Contains));

    bool IsFixed(string name) {
        if (!m_kFixedActionNames.Contains(name)) return false;
        GS_Debug.LogError($"固定键 [{name}] 不允许重绑定");
        return true;
    }

    // A text of another version may have anything in it.
    static InputActionConfigList Read(string? json) {
        if (string.IsNullOrEmpty(json)) return new();
        try {
            var list = Json.Read<InputActionConfigList>(json);
            list.configs = [.. (list.configs ?? []).Where(static c => !string.IsNullOrEmpty(c?.actionName))];
            foreach (var config in list.configs) config.modifiers ??= [];
            return list;
        } catch (JsonException e) {
            Log.Warning($"The keys that the player has chosen can't be read, and those of the game count: {e.Message}");
            return new();
        }
    }

    static InputActionConfigList Copy(InputActionConfigList list) => Read(Json.Write(list));

    // ---- waiting for the keys ----

    /// <summary>
    /// Waits for a key with up to two modifiers, and calls back with its name and 0.
    /// Else with 1: the player gave up, 2: too many modifiers, 3: one was let go too early,
    /// 4: another action has these keys, and its name comes as well.
    /// </summary>
    public void StartKeyCapture(string actionName, Action<string?, int, string?>? resultCallback) {
        if (IsFixed(actionName)) return;
        (m_kCaptureActionName, m_kOnKeyCaptured) = (actionName, resultCallback);
        m_kModifierPressOrder.Clear();
        if (bCanHandleInput) EndAll();
        TraceCapture("started action=" + actionName);
        (m_bIsCapturingKey, captureFrame) = (true, Time.Frame);
        m_kCurrentActionMap?.Enabled = false;
    }

    /// <summary>Waits no longer, and calls nobody back.</summary>
    public void StopKeyCapture() {
        (m_kCaptureActionName, m_kOnKeyCaptured, m_bIsCapturingKey) = (null, null, false);
        m_kModifierPressOrder.Clear();
        TraceCapture("stopped");
        m_kCurrentActionMap?.Enabled = true;
    }

    static void TraceCapture(string state) => Log.Info($"[RecoveryInputTrace] kind=key-capture frame={Time.Frame} state={state}");

    /// <summary>Gives up, for one of the reasons 1 to 3.</summary>
    public void OnKeyCaptureFail(int code) => EndCapture(null, code, null);

    // Whoever is called back may already ask for the next key.
    void EndCapture(string? text, int code, string? other) {
        var callback = m_kOnKeyCaptured;
        StopKeyCapture();
        callback.Tell(text, code, other, this);
    }

    /// <summary>A click is no key.</summary>
    public void OnPointerProgress(PointerProgress now) { if (m_bIsCapturingKey && now.Pressed) OnKeyCaptureFail(GaveUp); }

    /// <summary>Looks at the keys of this frame.</summary>
    public void CheckKeyCapture() {
        if (!m_bIsCapturingKey || captureFrame == Time.Frame) return;
        for (var key = Key.PadSouth; key <= Key.PadRightStick; key++) if (Input.WentDown(key)) { OnKeyCaptureFail(GaveUp); return; }      // a pad has no Escape
        if (!Input.HasKeyboard) return;
        foreach (var key in modifierKeys) {
            if (Input.WentDown(key) && !m_kModifierPressOrder.Contains(key)) {
                m_kModifierPressOrder.Add(key);
                if (m_kModifierPressOrder.Count > 2) { OnKeyCaptureFail(TooManyModifiers); return; }
            } else if (Input.WentUp(key) && m_kModifierPressOrder.Contains(key)) { OnKeyCaptureFail(LetGoEarly); return; }
        }
        for (int i = 0; i < Input.KeyboardKeys.Count; i++) {
            var key = Input.KeyboardKeys[i];
            if (!Input.WentDown(key) || Array.IndexOf(modifierKeys, key) >= 0) continue;
            if (key == Key.Escape) OnKeyCaptureFail(GaveUp); else OnKeyCapture(key, [.. m_kModifierPressOrder.Order()]);
            return;
        }
    }

    void OnKeyCapture(Key key, Key[] modifiers) {
        if (m_kCacheOverrideActionList is not { } list) { GS_Debug.LogError("未初始化快捷键绑定"); StopKeyCapture(); return; }
        if (m_kCaptureActionName is not { } name) { GS_Debug.LogError("未设置绑定快捷键功能名"); StopKeyCapture(); return; }
        Key[] keys = [.. modifiers.Select(GetKeyControl).Distinct(), key];
        string[] paths = [.. keys.Select(Input.PathOf)];
        string text = string.Join('+', keys.Select(InputActionExtensions.GetEnglishDisplayName)), signature = Signature(paths);
        string? other = null;
        if (ChosenFor(name) is not { } now || SignatureOf(now) != signature) {
            other = list.configs.Find(c => c.actionName != name && SignatureOf(c) == signature)?.actionName
                ?? m_kCurrentActionMap?.Actions.Find(a => a.Name != name && list.Find(a.Name) == null && GetBindingSignatures(a).Contains(signature))?.Name;
            if (other == null) list.Put(name, paths[^1], paths[..^1]);
        }
        EndCapture(text, other == null ? 0 : IsTaken, other);
    }

    static string SignatureOf(InputActionConfig config) => Signature([.. config.modifiers, config.keyCode]);

    /// <summary>The key that stands for both sides of the keyboard.</summary>
    public static Key GetKeyControl(Key key) => key switch {
        Key.LeftShift or Key.RightShift => Key.Shift, Key.LeftCtrl or Key.RightCtrl => Key.Ctrl, Key.LeftAlt or Key.RightAlt => Key.Alt, _ => key
    };
}
