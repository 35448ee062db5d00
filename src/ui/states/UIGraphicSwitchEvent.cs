using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>Switches a group when something happens to an object, such as a press, or the mouse that comes over a button.</summary>
public sealed partial class UIGraphicSwitchEvent : Component {
    /// <summary>What has to happen.</summary>
    [Stored("event")] public PointerEventKind type = PointerEventKind.Down;
    /// <summary>To what.</summary>
    [Stored] public SceneObject? target;
    /// <summary>The state that the group takes.</summary>
    [Stored] public int index;
    /// <summary>Who is switched.</summary>
    [Stored] public UIGraphicSwitchGroup? group;

    PointerEventKind _type = PointerEventKind.Down;
    SceneObject? _target;
    PointerTrigger? _trigger;
    PointerTriggerEntry? _entry;

    /// <summary>Its entry among those of the target.</summary>
    public PointerTriggerEntry entry {
        get {
            if (_entry != null) return _entry;
            _entry = new();
            _entry.Event.Add(EventTrigger);
            return _entry;
        }
        set => _entry = value;
    }

    /// <summary>Switches the group.</summary>
    public void EventTrigger(PointerEvent eventData) { if (Enabled && group.Alive()) group.GraphicSwitch(index); }

    /// <summary>Follows another target or kind of event.</summary>
    public void Refresh() {
        if (_target == target && _type == type && _trigger.Alive() && _trigger.Entries.Contains(entry)) return;
        (_target, _type) = (target, type);
        Init();
    }

    /// <summary>Enters itself at the target.</summary>
    public void Init() {
        if (!target.Alive()) return;
        if (_trigger.Alive()) _trigger.Entries.Remove(entry);
        else if (_trigger != null) _entry = null;       // it went with whoever heard it
        _trigger = target.Get<PointerTrigger>() ?? target.Add<PointerTrigger>();
        entry.Kind = type;
        _trigger.Entries.Add(entry);
    }

    protected override void OnEnabled() => Refresh();
}
