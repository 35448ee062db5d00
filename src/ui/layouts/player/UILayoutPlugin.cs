using System.Numerics;
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>An element that a player can put elsewhere, make larger or fainter. All of one name are changed together.</summary>
public sealed partial class UILayoutPlugin : Component, IPointerHover, IPointerPress, IPointerClick, IPointerDrag {
    static readonly Vector3[] corners = new Vector3[4];

    /// <summary>The arrangement knows it by this name.</summary>
    [Stored] public string pluginName = "";
    /// <summary>What kind it is.</summary>
    [Stored] public UILayoutTag layoutTag;
    /// <summary>The point that holds it at first: of its parent, and of itself.</summary>
    [Stored] public Vector2 defaultAnchor = new(0.5f);
    /// <summary>Where it is at first, from there.</summary>
    [Stored] public Vector2 defaultAnchorPos;
    /// <summary>Its opacity and size at first.</summary>
    [Stored] public float defaultAlpha = 1, defaultScale = 1;
    /// <summary>Lies over it while it can be changed.</summary>
    [Stored] public SceneObject? mask;
    /// <summary>Its looks: 0 as always, 1 while the player works on it.</summary>
    [Stored] public UIGraphicSwitchGroup? group;
    /// <summary>The numbers of its name and description, for scripts.</summary>
    [Stored] public int nameKey, desKey;

    bool _autoUpdateAnchorEnabled = true, _isActive = true, _interactionEnabled;
    PointerEvent? drag;                                 // other fingers don't count meanwhile
    UIGroup? _canvasGroup, _maskCanvasGroup;
    float _alpha;                                       // also while it is hidden
    UIRect? _dragParent;
    Vector2 _dragPivotOffsetLocal;

    static UILayoutManager Manager => UILayoutManager.Instance;

    public string PluginName => pluginName;
    public UILayoutTag LayoutTag => layoutTag;
    public int GetNameKey() => nameKey;
    public int GetDesKey() => desKey;
    /// <summary>It runs in a game.</summary>
    public bool IsInEditorMode() => false;
    /// <summary>Kept for scripts.</summary>
    public void EnableAutoUpdateAnchor(bool enabled) => _autoUpdateAnchorEnabled = enabled;
    /// <summary>Kept for scripts.</summary>
    public bool IsAutoUpdateAnchorEnabled() => _autoUpdateAnchorEnabled;

    /// <summary>Its rectangle.</summary>
    public UIRect RectT => Transform as UIRect ?? throw new InvalidOperationException("UILayoutPlugin requires RectTransform");
    /// <summary>Makes it fainter, with all that is in it.</summary>
    public UIGroup CanvasG => _canvasGroup.Alive() ? _canvasGroup : _canvasGroup = SceneObject.Get<UIGroup>() ?? SceneObject.Add<UIGroup>();

    /// <summary>Its opacity. That of a hidden element counts when it is seen again.</summary>
    public float Alpha {
        get => _isActive ? _alpha = CanvasG.Alpha : _alpha;
        set {
            _alpha = value;
            if (_isActive) CanvasG.Alpha = value;
        }
    }

    // ---- its state ----

    /// <summary>As it was made.</summary>
    public UILayoutState GetDefaultState() => new(defaultAnchor, defaultAnchorPos, defaultAlpha, defaultScale);
    /// <summary>As all of its name are now.</summary>
    public UILayoutState GetCurrentState() => Manager.GetGroupCurrentState(pluginName);
    /// <summary>What is seen counts from now on.</summary>
    public void SaveToCurrentState() => Manager.SaveGroupCurrentState(pluginName);
    /// <summary>As it is itself.</summary>
    internal UILayoutState OwnState => new(RectT.Pivot, RectT.AnchoredPosition, Alpha, RectT.LocalScale.X);

    /// <summary>Takes a state.</summary>
    public void ApplyState(UILayoutState s) {
        HoldAt(s.anchor);
        RectT.AnchoredPosition = s.anchorPos;
        RectT.LocalScale = new(s.scale);
        Alpha = s.alpha;
    }

    /// <summary>Takes a state.</summary>
    public void ApplyWithoutSave(UILayoutState s) => ApplyState(s);

    public void SetScale(float scale) => Manager.SetGroupScale(pluginName, scale);
    public float GetScale() => Manager.GetGroupScale(pluginName);
    public void SetAlpha(float alpha) => Manager.SetGroupAlpha(pluginName, alpha);
    public float GetAlpha() => Manager.GetGroupAlpha(pluginName);

    /// <summary>How those of its name differ from how it was made.</summary>
    public UILayoutOverride GetDeltaAgainstDefault() => GetCurrentState().Against(GetDefaultState());
    /// <summary>How those of its name differ from itself.</summary>
    public UILayoutOverride GetDeltaAgainstCurrent() => GetCurrentState().Against(OwnState with { anchor = RectT.AnchorMin });

    /// <summary>One point of the parent and of itself hold it.</summary>
    internal void HoldAt(Vector2 anchor) {
        RectT.Pivot = anchor;
        RectT.SetAnchors(anchor, anchor);
    }

    // ---- the mode in which it can be changed ----

    /// <summary>It can be dragged.</summary>
    public void SetPlayerInteractionEnabled(bool enabled) {
        _interactionEnabled = enabled;
        if (!enabled) EndDrag();
        if (!mask.Alive()) return;
        mask.Active = enabled;
        if (enabled) mask.Transform.SiblingIndex = int.MaxValue;
    }

    /// <summary>Shows or hides it.</summary>
    public void SetActive(bool isActive) {
        if (isActive == _isActive) return;
        if (!isActive) _alpha = CanvasG.Alpha;
        _isActive = isActive;
        (CanvasG.Alpha, CanvasG.Interactable) = (isActive ? _alpha : 0, isActive);
    }

    /// <summary>The player works on it, or no longer.</summary>
    public void SetSelected(bool isSelected) {
        Manager.SetSelected(this, isSelected);
        SwitchState(isSelected ? 1 : 0);
    }

    /// <summary>Shows 1 that the player works on it, 0 that he doesn't; not while another one is chosen, or it is dragged.</summary>
    public void SwitchState(int index) {
        var selected = Manager.GetSelected();
        if (index == 1 && (selected == null || selected == this) || index == 0 && selected != this && drag == null) Show(index);
    }

    void Show(int state) { if (group.Alive()) group.GraphicSwitch(state); }

    // ---- the pointer ----

    /// <inheritdoc/>
    public bool Handles(PointerEventKind kind, PointerEvent e) => _interactionEnabled;
    /// <inheritdoc/>
    public void OnPointerEnter(PointerEvent e) { if (!e.IsDragging) SwitchState(1); }
    /// <inheritdoc/>
    public void OnPointerExit(PointerEvent e) { if (!e.IsDragging) SwitchState(0); }
    /// <inheritdoc/>
    public void OnPointerClick(PointerEvent e) { if (!e.IsDragging) Manager.NotifyPointerEnter(this); }
    /// <inheritdoc/>
    public void OnPointerDown(PointerEvent e) { }
    /// <inheritdoc/>
    public void OnPointerUp(PointerEvent e) { }

    /// <inheritdoc/>
    public void OnBeginDrag(PointerEvent e) {
        if (drag != null) return;
        Show(1);
        if (RectT.Parent is not UIRect parent) return;
        (drag, _dragParent) = (e, parent);
        _dragPivotOffsetLocal = RectT.AnchoredPosition - InUnits(e.PressPosition, parent);
    }

    /// <inheritdoc/>
    public void OnDrag(PointerEvent e) {
        if (e == drag && _dragParent.Alive())
            Manager.SetGroupPosition(pluginName, ApplySnapToEdges(InUnits(e.Position, _dragParent) + _dragPivotOffsetLocal));
    }

    /// <inheritdoc/>
    public void OnEndDrag(PointerEvent e) {
        if (drag != null && e != drag) return;
        EndDrag();
        if (!RectT.Contains(e.Position)) Show(0);
        AdaptAnchorToNineGrid();
    }

    void EndDrag() => (drag, _dragParent) = (null, null);

    static Vector2 InUnits(Vector2 pixel, UIRect parent) => pixel / new Vector2(Screen.Width, Screen.Height) * parent.Size;

    // ---- places ----

    /// <summary>Keeps it inside of its parent.</summary>
    public void ClampWithinCanvas() {
        if (SceneObject.GetAbove<Canvas>(true) == null || FindBounds() is not var (from, to)) return;
        var at = RectT.AnchoredPosition;
        RectT.AnchoredPosition = new(UILayoutManager.Between(at.X, from.X, to.X), UILayoutManager.Between(at.Y, from.Y, to.Y));
    }

    /// <summary>Near an edge it goes right to it.</summary>
    public Vector2 ApplySnapToEdges(Vector2 targetPosition) {
        if (FindBounds() is not var (from, to)) return targetPosition;
        float near = Manager.GetGlobalSnapThreshold();
        for (int axis = 0; axis < 2; axis++)
            if (MathF.Abs(targetPosition[axis] - from[axis]) <= near) targetPosition[axis] = from[axis];
            else if (MathF.Abs(targetPosition[axis] - to[axis]) <= near) targetPosition[axis] = to[axis];
        return targetPosition;
    }

    // The first and last place at which it lies inside, with the margin around it.
    (Vector2 From, Vector2 To)? FindBounds() {
        if (RectT.Parent is not UIRect parent) return null;
        Vector3 scale = RectT.LocalScale;
        var free = parent.Size - RectT.Size * new Vector2(scale.X, scale.Y);
        float margin = Manager.GetGlobalSafeMargin();
        var from = new Vector2(margin) - RectT.Pivot * free;
        return (from, from + free - new Vector2(2 * margin));
    }

    /// <summary>Holds it by the nearest corner, edge or middle of its parent, so that it stays there on a smaller screen.</summary>
    public void AdaptAnchorToNineGrid() {
        if (RectT.Parent is not UIRect parent) return;
        var anchor = GetAnchorFromNineGrid(GetRelativePositionInParent(GetCenterPositionInParent(parent), parent));
        if (!UILayoutState.IsSame(anchor, Manager.GetGroupAnchor(pluginName))) ApplyAnchorChange(anchor);
    }

    /// <summary>Its middle, in the space of its parent.</summary>
    public Vector2 GetCenterPositionInParent(UIRect parentRectT) {
        RectT.GetCorners(corners);
        var middle = parentRectT.ToLocal((corners[0] + corners[1] + corners[2] + corners[3]) / 4);
        return new(middle.X, middle.Y);
    }

    /// <summary>As a fraction, from the lower left.</summary>
    public Vector2 GetRelativePositionInParent(Vector2 localPosition, UIRect parentRectT) => (localPosition - parentRectT.Area.Position) / parentRectT.Size;

    /// <summary>The corner, edge or middle of the third that a place lies in.</summary>
    public Vector2 GetAnchorFromNineGrid(Vector2 relativePosition) => new(Third(relativePosition.X), Third(relativePosition.Y));

    static float Third(float part) => part < 0.33333334f ? 0 : part > 0.6666667f ? 1 : 0.5f;

    /// <summary>Holds all of its name at another point. They stay where they are.</summary>
    public void ApplyAnchorChange(Vector2 newAnchor) {
        if (RectT.Parent is not UIRect parent) return;
        Vector2 old = Manager.GetGroupAnchor(pluginName), at = Manager.GetGroupPosition(pluginName);
        Vector3 scale = RectT.LocalScale;
        Manager.SetGroupAnchor(pluginName, newAnchor);
        Manager.SetGroupPosition(pluginName, at - (newAnchor - old) * (parent.Size - RectT.Size * new Vector2(scale.X, scale.Y)));
    }

    // ---- coming and going ----

    protected override void OnEnabled() {
        _ = RectT;
        Show(0);
        Manager.Register(this);
        if (!mask.Alive() || _maskCanvasGroup.Alive()) return;
        _maskCanvasGroup = mask.Get<UIGroup>() ?? mask.Add<UIGroup>();
        (_maskCanvasGroup.IgnoresParents, _maskCanvasGroup.Alpha) = (true, 1);          // seen on the faintest element
    }

    protected override void OnUpdate() {
        if (!_interactionEnabled || !mask.Alive() || !mask.Active || mask.Transform.Parent is not { } parent) return;
        if (mask.Transform.SiblingIndex != parent.ChildCount - 1) mask.Transform.SiblingIndex = int.MaxValue;
    }

    protected override void OnDisabled() {
        EndDrag();
        Manager.Unregister(this);
    }
}
