using Engine.Scenes;

namespace Engine.UI;

/// <summary>Raises an event for each kind of pointer event that it has an entry for; the others go on to the objects above.</summary>
public partial class PointerTrigger : Component, IPointerHover, IPointerPress, IPointerClick, IPointerWheel, IPointerDrag {
    /// <summary>One for each kind; several of one kind are raised in turn.</summary>
    [Stored] public List<PointerTriggerEntry> Entries { get; private set; } = [];

    /// <summary>The event of a kind, with an entry of its own if there was none.</summary>
    public UIEvent<PointerEvent> On(PointerEventKind kind) {
        foreach (var entry in Entries) if (entry.Kind == kind) return entry.Event;
        var made = new PointerTriggerEntry { Kind = kind };
        Entries.Add(made);
        return made.Event;
    }

    /// <inheritdoc/>
    public virtual bool Handles(PointerEventKind kind, PointerEvent e) {
        foreach (var entry in Entries) if (entry.Kind == kind || Begins(kind, entry.Kind)) return true;
        return false;
    }

    // Whoever wants the end has to take the beginning.
    static bool Begins(PointerEventKind first, PointerEventKind wanted) => first switch {
        PointerEventKind.Down => wanted is PointerEventKind.Up or PointerEventKind.Click,
        PointerEventKind.PotentialDrag => wanted is PointerEventKind.BeginDrag or PointerEventKind.Drag or PointerEventKind.EndDrag,
        PointerEventKind.BeginDrag => wanted is PointerEventKind.PotentialDrag or PointerEventKind.Drag or PointerEventKind.EndDrag,
        _ => false,
    };

    /// <inheritdoc/>
    public void OnPointerEnter(PointerEvent e) => Raise(PointerEventKind.Enter, e);
    /// <inheritdoc/>
    public void OnPointerExit(PointerEvent e) => Raise(PointerEventKind.Exit, e);
    /// <inheritdoc/>
    public void OnPointerDown(PointerEvent e) => Raise(PointerEventKind.Down, e);
    /// <inheritdoc/>
    public void OnPointerUp(PointerEvent e) => Raise(PointerEventKind.Up, e);
    /// <inheritdoc/>
    public void OnPointerClick(PointerEvent e) => Raise(PointerEventKind.Click, e);
    /// <inheritdoc/>
    public void OnPointerWheel(PointerEvent e) => Raise(PointerEventKind.Wheel, e);
    /// <inheritdoc/>
    public void OnPotentialDrag(PointerEvent e) => Raise(PointerEventKind.PotentialDrag, e);
    /// <inheritdoc/>
    public void OnBeginDrag(PointerEvent e) => Raise(PointerEventKind.BeginDrag, e);
    /// <inheritdoc/>
    public void OnDrag(PointerEvent e) => Raise(PointerEventKind.Drag, e);
    /// <inheritdoc/>
    public void OnEndDrag(PointerEvent e) => Raise(PointerEventKind.EndDrag, e);

    internal override void ForgetListeners() {
        foreach (var entry in Entries) entry.Event.Forget();
    }

    internal override void ForgetScripts() {
        foreach (var entry in Entries) entry.Event.ForgetScripts();
    }

    /// <inheritdoc/>
    protected override void OnEnabled() => PointerPart.Tell(this, PointerEventKind.Enter);

    // A press may close its own panel: what is hidden gets no events, and would still be lit when it opens again.
    /// <inheritdoc/>
    protected override void OnDisabled() { if (!IsOver && !SceneObject.IsEnding) PointerPart.Tell(this, PointerEventKind.Exit); }

    internal void Raise(PointerEventKind kind, PointerEvent e) {
        for (int i = 0; i < Entries.Count; i++) if (Entries[i].Kind == kind) Entries[i].Event.Raise(e);
    }
}

/// <summary>A kind of pointer event, and who wants to know of it.</summary>
[Stored]
public partial class PointerTriggerEntry {
    /// <summary>The kind.</summary>
    public PointerEventKind Kind;
    /// <summary>Who is told.</summary>
    public UIEvent<PointerEvent> Event = new();
}
