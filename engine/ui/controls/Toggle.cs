using Engine.Scenes;

namespace Engine.UI;

/// <summary>Is on or off.</summary>
public partial class Toggle : Selectable, IPointerClick {
    bool isOn;
    Graphic? mark;
    ToggleGroup? group;

    /// <summary>Its value.</summary>
    [Stored] public bool IsOn {
        get => isOn;
        set {
            if (isOn == value || !value && Stamp != 0 && group.Alive() && !group.Allows(this)) return;
            isOn = value;
            // The others first: what one of them shows is gone before this one shows its own.
            if (value && Stamp != 0 && group.Alive()) group.SwitchOffOthers(this);
            if (isOn == value) Follow();
        }
    }

    /// <summary>Its new value.</summary>
    [Stored] public UIEvent<bool> Changed { get; } = new();

    /// <summary>Shown while it is on.</summary>
    [Stored] public Graphic? Mark { get => mark; set { mark = value; ShowMark(); } }

    /// <summary>At most one toggle of a group is on.</summary>
    [Stored] public ToggleGroup? Group {
        get => group;
        set {
            if (group == value) return;
            if (Stamp != 0 && group.Alive()) group.Remove(this);
            group = value;
            if (Stamp != 0 && group.Alive()) group.Add(this);
        }
    }

    /// <inheritdoc/>
    public virtual void OnPointerClick(PointerEvent e) { if (e.Button == PointerButton.Left && CanInteract) IsOn = !IsOn; }

    internal void Set(bool value) {
        if (isOn == value) return;
        isOn = value;
        Follow();
    }

    void Follow() {
        ShowMark();
        if (IsInScene) Changed.Raise(isOn);
    }

    /// <inheritdoc/>
    protected override void OnEnabled() {
        base.OnEnabled();
        ShowMark();
        if (group.Alive()) group.Add(this);
    }

    /// <inheritdoc/>
    protected override void OnDisabled() {
        base.OnDisabled();
        if (group.Alive()) group.Remove(this);
    }

    void ShowMark() { if (mark.Alive()) mark.Enabled = isOn; }
}

/// <summary>At most one of its toggles is on.</summary>
public partial class ToggleGroup : Component {
    readonly List<Toggle> toggles = [];

    /// <summary>The one that is on can be switched off.</summary>
    [Stored] public bool AllowsNone { get; set; }

    // Who comes later gives way.
    internal void Add(Toggle toggle) {
        if (toggle.IsOn && toggles.Exists(static t => t.IsOn)) toggle.Set(false);
        toggles.Add(toggle);
    }

    internal void Remove(Toggle toggle) => toggles.Remove(toggle);

    /// <summary>Whether a toggle that is on may go off.</summary>
    internal bool Allows(Toggle toggle) => AllowsNone || toggles.Exists(t => t != toggle && t.IsOn);

    internal void SwitchOffOthers(Toggle on) { for (int i = 0; i < toggles.Count; i++) if (toggles[i] != on && on.IsOn) toggles[i].Set(false); }
}
