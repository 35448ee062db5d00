using Engine.Scenes;

namespace Engine.UI;

/// <summary>How a control looks.</summary>
public enum ControlState {
    /// <summary>Nothing happens to it.</summary>
    Normal,
    /// <summary>A pointer is over it.</summary>
    Highlighted,
    /// <summary>It is held down, or written into.</summary>
    Pressed,
    /// <summary>It can't interact.</summary>
    Disabled
}

/// <summary>What all controls have in common: they show their state, and can be switched off.</summary>
public partial class Selectable : Component, IPointerHover, IPointerPress {
    bool interactable = true;
    Graphic? targetGraphic;
    Colour normal = Colour.White, highlighted = new(0.84f, 0.84f, 0.84f), pressed = new(0.68f, 0.68f, 0.68f), disabled = new(0.8f, 0.8f, 0.8f, 0.5f);
    int pointersOver, pointersDown;
    ControlState? shown;
    bool isPale;

    /// <summary>Its own switch.</summary>
    [Stored] public bool Interactable { get => interactable; set { if (interactable != value) { interactable = value; Refresh(); } } }

    /// <summary>For a while it can't interact, whatever its switch says meanwhile; once it is enabled anew, it can.</summary>
    public bool Rests { get => field && EnabledInTree; set { if (field != value) { field = value; Refresh(); } } }

    /// <summary>Enabled, interactable and not at rest, and all groups above allow it.</summary>
    public bool CanInteract {
        get {
            if (!interactable || Rests || !EnabledInTree) return false;
            for (Transform? at = Transform; at != null; at = at.Parent) {
                bool isLast = false;
                foreach (var c in at.SceneObject.Components)
                    if (c is UIGroup { Stamp: not 0 } group) {
                        if (!group.Interactable) return false;
                        isLast |= group.IgnoresParents;
                    }
                if (isLast) return true;
            }
            return true;
        }
    }

    /// <summary>What the tints colour; none: the graphic on its object.</summary>
    [Stored] public Graphic? TargetGraphic {
        get => targetGraphic.Alive() ? targetGraphic : SceneObject.Get<Graphic>();
        set {
            if (targetGraphic == value) return;
            if (targetGraphic.Alive()) targetGraphic.Tint = Colour.White;
            targetGraphic = value;
            Refresh(always: true);
        }
    }

    /// <summary>Multiplies the colour of its graphic.</summary>
    [Stored] public Colour NormalTint { get => normal; set { normal = value; Refresh(always: true); } }
    /// <summary>While a pointer is over it.</summary>
    [Stored] public Colour HighlightedTint { get => highlighted; set { highlighted = value; Refresh(always: true); } }
    /// <summary>While it is held down.</summary>
    [Stored] public Colour PressedTint { get => pressed; set { pressed = value; Refresh(always: true); } }
    /// <summary>While it can't interact. What else it shows is half there then, unless this is white.</summary>
    [Stored] public Colour DisabledTint { get => disabled; set { disabled = value; Refresh(always: true); } }

    /// <summary>Shows a state, here by tint. Called when the state is another one.</summary>
    protected virtual void Show(ControlState state) {
        if (TargetGraphic is { } graphic)
            graphic.Tint = state switch {
                ControlState.Highlighted => highlighted,
                ControlState.Pressed => pressed,
                ControlState.Disabled => disabled,
                _ => normal,
            };
        bool pale = state == ControlState.Disabled && disabled != Colour.White;
        if (pale != isPale) Pale(pale);
    }

    void Pale(bool pale) {
        isPale = pale;
        var tint = new Colour(1, 1, 1, pale ? 0.5f : 1);
        SceneObject.ForAllBelow<Graphic>(part => {
            if (part != TargetGraphic && Above(part.SceneObject) is var control && (control == SceneObject || control == null)) part.Tint = tint;
        });
    }

    /// <summary>It got or lost the keyboard.</summary>
    protected virtual void OnSelected(bool selected) { }

    /// <inheritdoc/>
    public virtual bool Handles(PointerEventKind kind, PointerEvent e) => true;
    /// <summary>A pointer is over it.</summary>
    protected bool HasPointer => pointersOver != 0;

    /// <inheritdoc/>
    public virtual void OnPointerEnter(PointerEvent e) { pointersOver |= e.Bit; Refresh(); }
    /// <inheritdoc/>
    public virtual void OnPointerExit(PointerEvent e) { pointersOver &= ~e.Bit; Refresh(); }
    /// <inheritdoc/>
    public virtual void OnPointerDown(PointerEvent e) { if (Answers(e.Button)) pointersDown |= e.Bit; Refresh(); }
    /// <inheritdoc/>
    public virtual void OnPointerUp(PointerEvent e) { if (Answers(e.Button)) pointersDown &= ~e.Bit; Refresh(); }

    // ---- for other parts of the UI ----

    /// <summary>The object of the nearest control, from here upwards.</summary>
    internal static SceneObject? Above(SceneObject? from) {
        for (var at = from.Alive() ? from.Transform : null; at != null; at = at.Parent)
            foreach (var c in at.SceneObject.Components) if (c is Selectable { EnabledInTree: true }) return at.SceneObject;
        return null;
    }

    /// <summary>A group has changed: all controls from here down look again.</summary>
    internal static void Follow(Transform from) {
        if (from.SceneObject.IsLive) from.SceneObject.ForAllBelow<Selectable>(static control => control.Refresh());
    }

    /// <summary>It looks pressed while such a button is down.</summary>
    private protected virtual bool Answers(PointerButton button) => button == PointerButton.Left;

    /// <summary>It looks pressed.</summary>
    private protected virtual bool IsInUse => pointersDown != 0;

    /// <summary>Some pointer holds it down.</summary>
    public bool IsHeld => pointersDown != 0;

    /// <summary>It belongs to a scene: while it is loaded or copied, nobody is told of changes.</summary>
    private protected bool IsInScene => !IsGone && SceneObject.Scene != null;

    internal void Select(bool selected) {
        if (!IsCreated || IsGone) return;
        try { OnSelected(selected); } catch (Exception e) { Log.Exception(e, this); }
    }

    internal override void AfterAdd() => UIRect.Of(SceneObject);

    /// <inheritdoc/>
    protected override void OnEnabled() {
        Rests = false;
        pointersOver = PointerPart.Over(SceneObject);   // it may have been off for a moment only
        Refresh(always: true);
    }

    /// <inheritdoc/>
    protected override void OnDisabled() {
        (pointersOver, pointersDown, shown) = (0, 0, null);
        if (Pointer.Selected == SceneObject) Pointer.Selected = null;
        if (!IsGone) Show(SceneObject.ActiveInTree ? ControlState.Disabled : ControlState.Normal);
    }

    /// <inheritdoc/>
    protected override void OnDestroyed() {
        if (TargetGraphic is { } graphic) graphic.Tint = Colour.White;
        if (isPale) Pale(false);
    }

    /// <inheritdoc/>
    protected override void OnParentChanged() => Refresh();

    /// <summary>The state of this moment.</summary>
    internal ControlState State => !CanInteract ? ControlState.Disabled
        : IsInUse ? ControlState.Pressed
        : pointersOver != 0 ? ControlState.Highlighted
        : ControlState.Normal;

    /// <summary>Shows the state if it is another one.</summary>
    private protected void Refresh(bool always = false) {
        if (Stamp == 0) return;
        var state = State;
        if (state == shown && !always) return;
        shown = state;
        try { Show(state); } catch (Exception e) { Log.Exception(e, this); }
    }
}
