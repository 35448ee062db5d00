using System.Numerics;
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>
/// A row or column that places its children where they are, at the end of the frame and only when something has changed. They keep their
/// anchors, and animations may move them in between. Where sizes follow from texts, take <see cref="LineLayout"/>.
/// </summary>
public partial class UIAxisLayout : Component, ISizeReceiver, IRenewed {
    [Stored] bool _isHorizontal = true, _childForceExpand, _ignoreDeactiveChild = true, _reverseArrangement, _controlChildSize, _controlChildAnchors;
    [Stored] bool _autoSizeMainAxis, _autoSizeSubAxis, _autoLayout = true, _showHideAutoLayout;
    [Stored] Align _childAlignment = Align.MiddleLeft;
    [Stored] Vector2 _alignPiovt = new(0, 0.5f);
    [Stored] float _spacing, _spacingHeadAndTail;
    [Stored] List<UIRect> _ignoreChildList = [];
    float _paddingLeft, _paddingRight, _paddingTop, _paddingBottom;

    readonly HashSet<UIRect> _ignoreChildDic = [];
    readonly List<bool> _childActive = [];
    readonly List<UIRect> _layoutChildren = [];
    bool _dirty;

    /// <summary>A row; else a column.</summary>
    public bool IsHorizontal { get => _isHorizontal; set => Set(ref _isHorizontal, value); }
    /// <summary>Where the children stand when there is more room than they need.</summary>
    public Align ChildAlignment {
        get => _childAlignment;
        set {
            if (_childAlignment == value) return;
            _childAlignment = value;
            AlignPiovt = PivotOf(value);
        }
    }
    /// <summary>Where the children stand when there is more room than they need, in fractions from the lower left.</summary>
    public Vector2 AlignPiovt { get => _alignPiovt; set => Set(ref _alignPiovt, value); }
    /// <summary>Free space at this side.</summary>
    public float PaddingLeft { get => _paddingLeft; set => Set(ref _paddingLeft, value); }
    /// <summary>Free space at this side.</summary>
    public float PaddingRight { get => _paddingRight; set => Set(ref _paddingRight, value); }
    /// <summary>Free space at this side.</summary>
    public float PaddingTop { get => _paddingTop; set => Set(ref _paddingTop, value); }
    /// <summary>Free space at this side.</summary>
    public float PaddingBottom { get => _paddingBottom; set => Set(ref _paddingBottom, value); }
    /// <summary>Between neighbours.</summary>
    public float Spacing { get => _spacing; set => Set(ref _spacing, value); }
    /// <summary>As much as so many of these gaps before the first and after the last child.</summary>
    public float SpacingHeadAndTail { get => _spacingHeadAndTail; set => Set(ref _spacingHeadAndTail, value); }
    /// <summary>The gaps are stretched until the children fill the room.</summary>
    public bool ChildForceExpand { get => _childForceExpand; set => Set(ref _childForceExpand, value); }
    /// <summary>Children that are switched off take no room.</summary>
    public bool IgnoreDeactiveChild { get => _ignoreDeactiveChild; set => Set(ref _ignoreDeactiveChild, value); }
    /// <summary>The last child comes first.</summary>
    public bool ReverseArrangement { get => _reverseArrangement; set => Set(ref _reverseArrangement, value); }
    /// <summary>The children fill the room across.</summary>
    public bool ControlChildSize { get => _controlChildSize; set => Set(ref _controlChildSize, value); }
    /// <summary>The children are held at the middle.</summary>
    public bool ControlChildAnchors { get => _controlChildAnchors; set => Set(ref _controlChildAnchors, value); }
    /// <summary>It is as long as its children need.</summary>
    public bool AutoSizeMainAxis { get => _autoSizeMainAxis; set => Set(ref _autoSizeMainAxis, value); }
    /// <summary>It is as broad as the largest of them.</summary>
    public bool AutoSizeSubAxis { get => _autoSizeSubAxis; set => Set(ref _autoSizeSubAxis, value); }
    /// <summary>It follows changes by itself.</summary>
    public bool AutoLayout { get => _autoLayout; set => Set(ref _autoLayout, value); }

    /// <summary>The layout leaves a child alone.</summary>
    public void AddIgnoreChild(UIRect? child) { if (child.Alive() && child.Parent == Transform && _ignoreChildDic.Add(child)) MarkDirty(); }

    /// <summary>It places the child again.</summary>
    public void RemoveIgnoreChild(UIRect? child) { if (child != null && _ignoreChildDic.Remove(child)) MarkDirty(); }

    /// <summary>The stored list of those children counts.</summary>
    public void OnIgnoreListChanged() {
        _ignoreChildDic.Clear();
        foreach (var child in _ignoreChildList) if (child.Alive()) _ignoreChildDic.Add(child);
        MarkDirty();
    }

    /// <summary>Remembers which children are seen now, as it watches for changes of that.</summary>
    public void SetShowHideAutoLayout() {
        _childActive.Clear();
        for (int i = 0; i < Transform.ChildCount; i++) _childActive.Add(Transform.Child(i).SceneObject.ActiveInTree);
    }

    /// <summary>Places the children now, and those of all such layouts above; or at the end of the frame.</summary>
    public void Layout(bool imd) {
        if (!imd) { _dirty = true; return; }
        Arrange();
        Above?.Layout(true);
    }

    /// <summary>Places them now.</summary>
    public void LayoutEditor() => Layout(true);

    static Vector2 PivotOf(Align align) => new((int)align % 3 / 2f, 1 - (int)align / 3 / 2f);

    void Set<T>(ref T field, T value) {
        if (EqualityComparer<T>.Default.Equals(field, value)) return;
        field = value;
        MarkDirty();
    }

    void MarkDirty() { if (_autoLayout || _showHideAutoLayout) _dirty = true; }

    UIAxisLayout? Above => Transform.Parent?.SceneObject.Get<UIAxisLayout>();

    // ---- when ----

    /// <inheritdoc/>
    public void OnSizeChanged() => MarkDirty();

    /// <inheritdoc/>
    protected override void OnCreated() {
        if (_alignPiovt == PivotOf(Align.MiddleLeft)) _alignPiovt = PivotOf(_childAlignment);          // content files mostly name one of the two
        OnIgnoreListChanged();
    }

    // Its children will be where the template has them.
    void IRenewed.Renew() {
        _paddingLeft = _paddingRight = _paddingTop = _paddingBottom = 0;
        OnIgnoreListChanged();
    }

    /// <inheritdoc/>
    protected override void OnChildrenChanged() {
        if (_showHideAutoLayout) SetShowHideAutoLayout();
        MarkDirty();
    }

    /// <inheritdoc/>
    protected override void OnLateUpdate() {
        if (_showHideAutoLayout) WatchChildren();
        if (!_dirty) return;
        if (Above is { _autoLayout: true } above) above._dirty = true;
        Arrange();
    }

    void WatchChildren() {
        for (int i = 0; i < Transform.ChildCount; i++) {
            bool isSeen = Transform.Child(i).SceneObject.ActiveInTree;
            if (i >= _childActive.Count) _childActive.Add(!isSeen);
            if (_childActive[i] == isSeen) continue;
            (_childActive[i], _dirty) = (isSeen, true);
        }
    }

    // ---- where ----

    void Arrange() {
        _dirty = false;
        GatherChildren();
        var own = (UIRect)Transform;
        int along = _isHorizontal ? 0 : 1, across = 1 - along, count = _layoutChildren.Count;
        Vector2 before = new(_paddingLeft, _paddingBottom), after = new(_paddingRight, _paddingTop), inner = own.Size - before - after, largest = default;
        float sum = 0, gap = _spacing, length;
        foreach (var child in _layoutChildren) {
            sum += child.Size[along];
            largest = Vector2.Max(largest, child.Size);
        }
        if (_childForceExpand && !_autoSizeMainAxis) {
            length = inner[along];
            gap = count > 1 ? (length - sum) / (count - 1 + 2 * _spacingHeadAndTail) : (length - sum) / 2;
        } else length = sum + gap * (Math.Max(0, count - 1) + 2 * _spacingHeadAndTail);
        if (_autoSizeMainAxis) inner[along] = length;
        if (_autoSizeSubAxis) inner[across] = largest[across];
        if (_autoSizeMainAxis || _autoSizeSubAxis) own.Size = inner + before + after;

        float at = gap * _spacingHeadAndTail;
        for (int i = 0; i < count; i++) {
            var child = _layoutChildren[_isHorizontal == _reverseArrangement ? count - 1 - i : i];
            var size = child.Size;
            if (_controlChildSize && size[across] != inner[across]) {
                size[across] = inner[across];
                child.Size = size;
            }
            // From the lower left corner of the room inside.
            Vector2 place = default;
            place[along] = (inner[along] - length) * _alignPiovt[along] + at;
            place[across] = (inner[across] - size[across]) * _alignPiovt[across];
            place += size * child.Pivot + before - own.Size * own.Pivot;
            child.LocalPosition = new(place, 0);
            at += size[along] + gap;
        }
    }

    void GatherChildren() {
        _layoutChildren.Clear();
        for (int i = 0; i < Transform.ChildCount; i++) {
            if (Transform.Child(i) is not UIRect child || _ignoreDeactiveChild && !child.SceneObject.Active) continue;
            if (_controlChildAnchors) child.SetAnchors(new(0.5f), new(0.5f));
            if (!_ignoreChildDic.Contains(child)) _layoutChildren.Add(child);
        }
    }
}
