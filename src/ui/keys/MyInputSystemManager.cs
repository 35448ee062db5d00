using Client.Stage;
using Engine;
using Engine.Inputs;
using Vexmoor;
using Vexmoor.Base;

namespace Client.UI;

/// <summary>The phases of an action, as a scene's own actions are listened to.</summary>
public enum TqInputActionEvent { start, performed, canceled }

/// <summary>The actions of a scene that brings its own, by the names of their maps. The game's own are with <see cref="InputSystemManager"/>.</summary>
public sealed partial class MyInputSystemManager : SingletonBehaviour<MyInputSystemManager> {
    /// <summary>The actions of the scene.</summary>
    [Stored] public InputActions? TqInputActionAsset;

    readonly List<(string Name, Dictionary<string, InputAction> Actions)> m_actions = [];
    readonly Dictionary<string, BindedActionData> hotKeyMapping = [];
    readonly InputAction keyAction = new("AnyAction", "<Keyboard>/anyKey");

    protected override void OnCreated() => LC_WorldManager.Instance.AddListenerForBlockInputChanged(OnBlockInputChanged);

    protected override void OnEnabled() {
        keyAction.Enabled = true;
        OnBlockInputChanged(false);
        SaveAllActionInfo();
    }

    protected override void OnStart() => RebuildHotKeyMapping();

    protected override void OnDisabled() => keyAction.Enabled = false;

    protected override void OnDestroyed() {
        OnBlockInputChanged(true);
        base.OnDestroyed();
    }

    /// <summary>The world is blocked for keys, or free again.</summary>
    public void OnBlockInputChanged(bool block) { if (TqInputActionAsset.Alive()) TqInputActionAsset.Enabled = !block && this.Alive(); }

    /// <summary>Whether a key went down in this frame.</summary>
    public bool CheckAnyKeyPressed() => keyAction.Triggered;

    // ---- actions by name ----

    /// <summary>Looks at the actions anew.</summary>
    public void SaveAllActionInfo() {
        m_actions.Clear();
        foreach (var map in TqInputActionAsset?.Maps ?? []) {
            if (Actions(map.Name) != null) { GS_Debug.LogError($"Two maps of actions are called {map.Name}: the first one counts"); continue; }
            var byName = new Dictionary<string, InputAction>();
            foreach (var action in map.Actions)
                if (!byName.TryAdd(action.Name, action)) GS_Debug.LogError($"Two actions of {map.Name} are called {action.Name}: the first one counts");
            m_actions.Add((map.Name, byName));
        }
    }

    /// <summary>The maps in their order.</summary>
    public List<string> GetAllMapName() => [.. m_actions.Select(static map => map.Name)];

    /// <summary>The actions of a map; none when there is no such map.</summary>
    public List<string>? GetAllActionName(string map) => Actions(map) is { } actions ? [.. actions.Keys] : null;

    /// <summary>Listens to a phase of an action; false when there is none.</summary>
    public bool AddCallbackToAction(string map, string action, TqInputActionEvent phase, Action<ActionEvent> listener) {
        if (Actions(map)?.GetValueOrDefault(action) is not { } found) return false;
        switch (phase) {
            case TqInputActionEvent.start: found.Started += listener; return true;
            case TqInputActionEvent.performed: found.Performed += listener; return true;
            case TqInputActionEvent.canceled: found.Cancelled += listener; return true;
            default: return false;
        }
    }

    internal void RemoveCallback(string map, string action, Action<ActionEvent> listener) {
        if (Actions(map)?.GetValueOrDefault(action) is not { } found) return;
        found.Started -= listener;
        found.Performed -= listener;
        found.Cancelled -= listener;
    }

    Dictionary<string, InputAction>? Actions(string map) => m_actions.Find(m => m.Name == map).Actions;

    // ---- hot keys ----

    /// <summary>Whether some action has these keys.</summary>
    public bool IsHotKeyExist(string hotKey) => hotKeyMapping.ContainsKey(hotKey);

    /// <summary>Looks at the keys anew.</summary>
    public void RebuildHotKeyMapping() {
        hotKeyMapping.Clear();
        ReserveAllHotKeys();
    }

    /// <summary>Notes which action has which keys: a key, or modifiers and key without anything between.</summary>
    public void ReserveAllHotKeys() {
        foreach (var map in TqInputActionAsset?.Maps ?? [])
            foreach (var action in map.Actions)
                foreach (string binding in action.Bindings)
                    if (!hotKeyMapping.TryAdd(binding.Replace("+", ""), new(map.Name, action.Name))) {
                        string owner = hotKeyMapping[binding.Replace("+", "")].GetHotKeyBindedActionPosition();
                        GS_Debug.LogError($"{map.Name}/{action.Name} has the keys {binding} of another action. {owner}");
                    }
    }
}
