using Client.Base;
using Client.Stage;
using Engine;
using Engine.Inputs;
using Engine.Scenes;

namespace Client.UI;

public sealed partial class InputSystemManager {
    readonly NamedListeners<bool> m_inputStartActions = new(), m_inputPerformedActions = new(), m_inputCanceledActions = new();
    readonly NamedListeners<string?> m_keyCodeChangeActions = new();
    readonly Dictionary<string, InputAction> m_qteInputActions = [];
    readonly List<string> begun = [];                   // whose listeners have heard of the start, and wait for the end
    Action[] m_kAnyInputActionsList = [];
    bool m_bIsInputFieldFocus, usesPad;

    /// <summary>Set by scripts: whether the key of an action may press its control now.</summary>
    public static Func<string, bool>? CheckWhiteList { get; set; }

    /// <summary>Keys have no other meaning just now: nobody writes, and no key is being chosen.</summary>
    public bool bCanHandleInput => !m_bIsCapturingKey && !m_bIsInputFieldFocus;
    public bool RecoveryIsCapturingKey => m_bIsCapturingKey;
    public bool RecoveryIsInputFieldFocus => m_bIsInputFieldFocus;

    static bool IsBlocked => LC_WorldManager.Instance.GetInputBlock();

    // ---- who listens ----

    /// <summary>Calls back with true when the world is blocked for keys. The action needn't exist yet.</summary>
    public void AddInputAction(string name, InputEventType type, Action<bool>? listener) => GetInputDictionary(type)?.Add(name, listener);

    public void RemoveInputAction(string name, InputEventType type, Action<bool>? listener) => GetInputDictionary(type)?.Remove(name, listener);

    /// <summary>Who listens to one of the phases.</summary>
    public NamedListeners<bool>? GetInputDictionary(InputEventType type) => type switch {
        InputEventType.Start => m_inputStartActions,
        InputEventType.Performed => m_inputPerformedActions,
        InputEventType.Canceled => m_inputCanceledActions,
        _ => null
    };

    /// <summary>Calls back with the keys of an action whenever they change; with none while there are none to show.</summary>
    public void AddKeyCodeChangeAction(string name, Action<string?>? listener) {
        m_keyCodeChangeActions.Add(name, listener);
        if (!m_kInputActions.ContainsKey(name)) listener.Tell(null);
    }

    public void RemoveKeyCodeChangeAction(string name, Action<string?>? listener) => m_keyCodeChangeActions.Remove(name, listener);

    /// <summary>Calls back in each frame in which any key or button goes down.</summary>
    public void AddAnyInputAction(Action? listener) {
        if (listener != null && !m_kAnyInputActionsList.Contains(listener)) m_kAnyInputActionsList = [.. m_kAnyInputActionsList, listener];
    }

    public void RemoveAnyInputAction(Action? listener) => m_kAnyInputActionsList = Array.FindAll(m_kAnyInputActionsList, one => !one.Equals(listener));

    // ---- what one can ask ----

    /// <summary>Whether the keys of an action are held.</summary>
    public bool GetInputKey(string name) =>
        m_kInputActions.TryGetValue(name, out var action) && action.IsDown || padActionMap?.Find(name) is { IsDown: true };

    /// <summary>The keys of an action as players read them; its button for whoever has a pad in the hands.</summary>
    public string? GetKeyCodeName(string name) =>
        usesPad && padActionMap?.Find(name) is { } onPad ? onPad.DisplayText : m_kKeyCodeNames.GetValueOrDefault(name);

    /// <summary>All actions that keys can be bound to, and the fixed ones.</summary>
    public string[] GetAllActionName() {
        LoadInputActionAsset();
        return [.. m_kInputActions.Keys];
    }

    /// <summary>Whether hints show keys.</summary>
    public bool ShowKeyCode { get; set { field = value; TellKeyTexts(); } } = true;

    /// <summary>There are keys and a mouse.</summary>
    public static bool IsPCPlatform() => !App.Device.IsPhone;

    // ---- phases of actions ----

    void OnInputStart(ActionEvent e) {
        string name = e.Action.Name;
        Trace(name, "started", m_inputStartActions);
        if (!bCanHandleInput) return;
        if (!begun.Contains(name)) begun.Add(name);
        m_inputStartActions.CallNewestFirst(name, IsBlocked);
    }

    void OnInputPerformed(ActionEvent e) {
        string name = e.Action.Name;
        Trace(name, "performed", m_inputPerformedActions);
        if (!begun.Contains(name)) return;
        m_inputPerformedActions.CallNewestFirst(name, IsBlocked);
        if (!e.Action.InProgress) End(name, IsBlocked);         // a tap is over with it
    }

    void OnInputCanceled(ActionEvent e) {
        Trace(e.Action.Name, "canceled", m_inputCanceledActions);
        End(e.Action.Name, e.IsTakenAway || IsBlocked);
    }

    // Once for each start. As if the world were blocked when it wasn't the player who let go: what is pressed goes up, and nothing is clicked.
    void End(string name, bool isBlocked) {
        if (begun.Remove(name)) m_inputCanceledActions.CallNewestFirst(name, isBlocked);
    }

    /// <summary>Ends what the keys of the current map have begun, though they may still be held.</summary>
    public void CancelAllProcessAction() {
        var actions = m_kCurrentActionMap?.Actions ?? [];
        for (int i = 0; i < actions.Count; i++) End(actions[i].Name, true);
    }

    // Before keys get another meaning.
    void EndAll() { while (begun.Count > 0) End(begun[^1], true); }

    void OnInputFieldFocusChanged(bool bFocus) {
        if (bFocus == m_bIsInputFieldFocus) return;
        Log.Info($"[RecoveryInputTrace] kind=input-field-focus frame={Time.Frame} previous={m_bIsInputFieldFocus} "
            + $"requested={bFocus} capturingKey={m_bIsCapturingKey}");
        if (bFocus) EndAll();
        m_bIsInputFieldFocus = bFocus;
    }

    /// <summary>Whether an action moves the figure.</summary>
    public static bool IsRecoveryMovementInput(string name) => name is "MoveForward" or "MoveBackward" or "MoveLeft" or "MoveRight";

    void Trace(string name, string phase, NamedListeners<bool> listeners) {
        if (!IsRecoveryMovementInput(name)) return;
        bool isBlocked = Scene.Find<LC_WorldManager>() is { RecoveryRawInputBlock: true };
        Log.Info($"[RecoveryInputTrace] kind=action frame={Time.Frame} phase={phase} key={name} "
            + $"actionPresent={m_kInputActions.ContainsKey(name)} actionPressed={GetInputKey(name)} callbacks={listeners.Count(name)}"
            + $" canHandle={bCanHandleInput} rawWorldBlock={isBlocked} inputFieldFocus={m_bIsInputFieldFocus} capturingKey={m_bIsCapturingKey}");
    }

    // ---- hints ----

    void TellKeyTexts() { foreach (string name in m_keyCodeChangeActions.Names) TellKeyText(name); }

    void TellKeyText(string name) => m_keyCodeChangeActions.Call(name, ShowKeyCode ? GetKeyCodeName(name) : null);

    // ---- keys for a moment ----

    /// <summary>Gives a key a meaning of its own, for as long as something has to be pressed in time.</summary>
    public void RegisterKey(string qteKeyName, string key) {
        if (string.IsNullOrEmpty(qteKeyName) || m_qteInputActions.ContainsKey(qteKeyName)) return;
        var action = new InputAction(qteKeyName, "<Keyboard>/" + key.ToLowerInvariant());
        Listen(action);
        m_qteInputActions[qteKeyName] = action;
        m_kInputActions.TryAdd(qteKeyName, action);
        action.Enabled = true;
    }

    /// <summary>The key has no such meaning any more, and nobody listens to it.</summary>
    public void UnregisterKey(string qteKeyName) {
        if (!m_qteInputActions.Remove(qteKeyName, out var action)) return;
        action.Enabled = false;
        if (m_kInputActions.GetValueOrDefault(qteKeyName) != action) return;        // an action of the game has the same name
        m_kInputActions.Remove(qteKeyName);
        foreach (var listeners in new[] { m_inputStartActions, m_inputPerformedActions, m_inputCanceledActions }) listeners.RemoveAll(qteKeyName);
        m_keyCodeChangeActions.RemoveAll(qteKeyName);
    }

    /// <summary>No key has such a meaning any more; who listened by its name does so when it comes again.</summary>
    public void ClearAllQTEKeys() {
        foreach (var (name, action) in m_qteInputActions.ToArray()) {
            if (m_qteInputActions.GetValueOrDefault(name) != action) continue;
            m_qteInputActions.Remove(name);             // first: whoever hears that it ends may register the next one
            if (m_kInputActions.GetValueOrDefault(name) == action) m_kInputActions.Remove(name);
            action.Enabled = false;
        }
    }

    // ---- each frame ----

    protected override void OnUpdate() {
        if (m_kAnyInputActionsList.Length > 0 && Input.AnyWentDown)
            foreach (var listener in m_kAnyInputActionsList)
                if (Array.IndexOf(m_kAnyInputActionsList, listener) >= 0) listener.Tell();
        if (m_bIsCapturingKey) CheckKeyCapture();
        if (usesPad == Input.UsesPad) return;
        usesPad = Input.UsesPad;
        TellKeyTexts();
    }
}
