using System.Numerics;
using Engine;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Vexmoor.UI.Framework;

/// <summary>Lets a scroll view that goes one way rest on whole pages. Beside the scroll view; pages are the children of its content.</summary>
public abstract partial class UIScrollSnapBase : Component {
    /// <summary>The page shown first, and after the pages have changed.</summary>
    [Stored] public int StartingScreen;
    /// <summary>From page to page, in sizes of the panel; 0 counts as 3.</summary>
    [Stored] public float PageStep = 1;
    /// <summary>How fast it glides to its page: the part of the way in a second.</summary>
    [Stored] public float transitionSpeed = 7.5f;
    /// <summary>One page a swipe; or a short fast swipe turns the page.</summary>
    [Stored] public bool UseHardSwipe, UseFastSwipe;
    /// <summary>A pointer that hardly moved at the end turns nothing.</summary>
    [Stored] public bool UseSwipeDeltaThreshold;
    /// <summary>The way that turns a page, and the speed below which it looks for one.</summary>
    [Stored] public int FastSwipeThreshold = 100, SwipeVelocityThreshold = 100;
    /// <summary>What counts as hardly moved.</summary>
    [Stored] public float SwipeDeltaThreshold = 5;
    /// <summary>It glides in game time.</summary>
    [Stored] public bool UseTimeScale = true;
    /// <summary>Only pages near the one in it are active.</summary>
    [Stored] public UIRect? MaskArea;
    /// <summary>How large a page counts for that.</summary>
    [Stored] public float MaskBuffer = 1;
    /// <summary>Each time that it opens: it stands at its page, or begins again.</summary>
    [Stored] public bool JumpOnEnable, RestartOnEnable;
    /// <summary>So near it has arrived.</summary>
    [Stored] public float AutoAlignOffset = 0.3f;

    /// <summary>The pages that scripts have made; one that was given back leaves its place empty.</summary>
    protected readonly List<SceneObject?> ChildObjects = [];
    /// <summary>How many of them there are.</summary>
    protected int m_iWidgetNum;
    /// <summary>A page change begins, was decided, and is over; with the page.</summary>
    protected Action<int>? onChangeStartEvent, onPageChangedEvent, onChangeEndEvent;

    ScrollView? scroll;
    UIRect? _screensContainer;
    int _currentPage, _previousPage, target;
    float _childSize = 1, _scrollStartPosition, seen, _startPosition;
    Vector2 seenSize;
    bool _lerp, _settled = true, isChanging, isStarted;
    Mover mover;

    /// <summary>The page that is shown.</summary>
    public int CurrentPage {
        get => _currentPage;
        set {
            if (value == _currentPage || (uint)value >= (uint)Math.Max(1, PageCount)) return;
            (_previousPage, _currentPage) = (_currentPage, value);
            ShowNear();
            if (!_lerp) onPageChangedEvent.Tell(value, this);
        }
    }

    /// <summary>The page that was shown before.</summary>
    protected int PreviousPage => _previousPage;

    /// <summary>Turns to the next page.</summary>
    public void NextScreen() => Turn(_currentPage + 1, false);

    /// <summary>Turns to the page before.</summary>
    public void PreviousScreen() => Turn(_currentPage - 1, false);

    /// <summary>Turns to a page.</summary>
    public void GoToScreen(int screenIndex, bool pagination = false) => Turn(screenIndex, pagination);

    /// <summary>Turns to a page.</summary>
    public void ChangePage(int page) => GoToScreen(page);

    /// <summary>The page that is shown; none without pages.</summary>
    public SceneObject? CurrentPageObject() => PageAt(_currentPage);

    /// <summary>Hides the pages that scripts have made, until they are near. Not for a content that has pages of its own.</summary>
    public void InitialiseChildObjects() {
        if (!Find()) return;
        if (ChildObjects.Count > 0 && _screensContainer!.ChildCount > 0)
            Log.Error("ScrollRect Content has children, this is not supported when using managed Child Objects\n "
                + "Either remove the ScrollRect Content children or clear the ChildObjects m_kArray", this);
        else HidePages();
    }

    // ---- pages ----

    /// <summary>How many pages there are.</summary>
    protected int PageCount => ChildObjects.Count > 0 ? m_iWidgetNum : Find() ? _screensContainer!.ChildCount : 0;

    SceneObject? PageAt(int index) {
        if ((uint)index >= (uint)PageCount || ChildObjects.Count > 0 && index >= ChildObjects.Count) return null;         // some are still to come
        var page = ChildObjects.Count > 0 ? ChildObjects[index] : _screensContainer!.Child(index).SceneObject;
        return page.Alive() ? page : null;
    }

    /// <summary>What moves.</summary>
    protected UIRect? Container => Find() ? _screensContainer : null;

    int Along => scroll is { Vertical: true } ? 1 : 0;

    /// <summary>Places all pages side by side, and shows one of them.</summary>
    protected void LayoutPages() {
        if (!Find()) return;
        _lerp = false;
        int along = Along, count = PageCount;
        var size = seenSize = ((UIRect)Transform).Size;
        _childSize = Math.Max(1, (int)size[along] * (PageStep == 0 ? 3 : PageStep));
        var anchor = along == 0 ? new Vector2(0, 0.5f) : new(0.5f, 0);
        for (int i = 0; i < count; i++) {
            if (PageAt(i)?.Transform is not UIRect page) continue;
            page.SetAnchors(anchor, anchor);
            Vector2 place = default;
            place[along] = i * _childSize;
            (page.Pivot, page.Size, page.AnchoredPosition) = (anchor, size, place);
        }
        Vector2 more = default;
        more[along] = Math.Max(0, count - 1) * _childSize;
        _screensContainer!.SetAnchors(Vector2.Zero, Vector2.One);
        (_screensContainer.CornerMin, _screensContainer.CornerMax) = (default, more);
        _scrollStartPosition = Place;
        _currentPage = Math.Clamp(_currentPage, 0, Math.Max(0, count - 1));
        scroll!.StopMovement();
        Place = PlaceOf(_currentPage);
        ShowNear();
    }

    /// <summary>The pages are others: hides them, places them anew, and turns to the first one to show.</summary>
    protected void RefreshPages() {
        HidePages();
        LayoutPages();
        GoToScreen(Math.Min(StartingScreen, PageCount - 1));
    }

    void HidePages() { for (int i = 0; MaskArea.Alive() && i < PageCount; i++) if (PageAt(i) is { } page) page.Active = false; }

    // While the pages move, the neighbours are seen, too.
    void ShowNear() {
        if (!MaskArea.Alive() || !Find()) return;
        float cells = MaskArea.Size[Along] / (_childSize * (MaskBuffer > 0 ? MaskBuffer : 1));
        int reach = (int)MathF.Round(cells, MidpointRounding.AwayFromZero) / 2 + (_settled && !_lerp ? 0 : 1);
        for (int i = 0; i < PageCount; i++) {
            bool isNear = Math.Abs(i - _currentPage) <= reach;
            if (PageAt(i) is { } page && page.Active != isNear) page.Active = isNear;
        }
    }

    // ---- turning ----

    float Place {
        get => _screensContainer!.AnchoredPosition[Along];
        set {
            var at = _screensContainer!.AnchoredPosition;
            at[Along] = value;
            _screensContainer.AnchoredPosition = at;
        }
    }

    float PlaceOf(int page) => _scrollStartPosition - page * _childSize;

    int PageHere => Math.Clamp((int)MathF.Round((_scrollStartPosition - Place) / _childSize), 0, Math.Max(0, PageCount - 1));

    void Turn(int page, bool pagination) {
        if ((uint)page >= (uint)PageCount) return;
        if (pagination || !_lerp) BeginChange();
        GlideTo(page);
        onPageChangedEvent.Tell(page, this);
    }

    void GlideTo(int page) {
        scroll!.StopMovement();
        (_lerp, target) = (true, page);
        CurrentPage = page;
        ShowNear();
    }

    void BeginChange() {
        if (isChanging) return;
        (isChanging, _settled) = (true, false);
        onChangeStartEvent.Tell(_currentPage, this);
    }

    void EndChange() {
        _settled = true;
        ShowNear();
        if (!isChanging) return;
        isChanging = false;
        onChangeEndEvent.Tell(_currentPage, this);
    }

    void EndDrag(float lastStep) {
        float moved = _startPosition - Place, way = MathF.Abs(moved), third = _childSize / 3;
        if (UseSwipeDeltaThreshold && MathF.Abs(lastStep) < SwipeDeltaThreshold) { GlideTo(PageHere); return; }
        bool isSwipe = UseHardSwipe ? way > FastSwipeThreshold : UseFastSwipe && way < ((UIRect)Transform).Size[Along] && way >= FastSwipeThreshold;
        if (!isSwipe && !UseHardSwipe) return;          // it coasts
        int next = _currentPage + (moved > 0 ? 1 : -1);
        GlideTo(isSwipe && (UseHardSwipe || way <= third) && (uint)next < (uint)PageCount ? next : PageHere);
    }

    // A step of the wheel is less than a page, and turns one all the same.
    void EndWheel() {
        float way = (_scrollStartPosition - Place) / _childSize;
        int page = (int)(Place < _startPosition ? MathF.Ceiling(way - 0.01f) : MathF.Floor(way + 0.01f));
        GlideTo(Math.Clamp(page, 0, Math.Max(0, PageCount - 1)));
    }

    enum Mover { None, Pointer, Wheel, Bar }

    /// <summary>What the scroll view does, and the glide to the page.</summary>
    protected void StepScroll() {
        var now = scroll!.IsDragging ? Mover.Pointer : scroll.IsWheelScrolling ? Mover.Wheel : scroll.IsBarDragging ? Mover.Bar : Mover.None;
        float lastStep = Place - seen;
        if (now != mover && now != Mover.None) {
            (_startPosition, _lerp) = (seen, false);
            BeginChange();
            ShowNear();
        }
        if (now == Mover.None && mover == Mover.Pointer) EndDrag(lastStep);
        if (now == Mover.None && mover == Mover.Wheel) EndWheel();
        mover = now;
        if (_lerp) Glide();
        else if (now == Mover.None && !_settled) {
            float speed = MathF.Abs(scroll.Velocity[Along]), from = (Place - _scrollStartPosition) / _childSize;
            if (speed < 1e-5f && MathF.Abs(from - MathF.Round(from)) < 1e-4f) { CurrentPage = PageHere; EndChange(); }
            else if (speed < SwipeVelocityThreshold) GlideTo(PageHere);
            else if (!UseHardSwipe) CurrentPage = PageHere;
        } else if (now != Mover.None && !UseHardSwipe) CurrentPage = PageHere;
        seen = Place;
    }

    void Glide() {
        float to = PlaceOf(target), left = to - Place;
        Place += left * Calc.Clamp(transitionSpeed * (UseTimeScale ? Time.Delta : Time.RealDelta), 0, 1);
        if (MathF.Abs(to - Place) >= AutoAlignOffset) return;
        (Place, _lerp) = (to, false);
        scroll!.StopMovement();                         // else its own spring goes on
        EndChange();
    }

    // ---- life ----

    /// <summary>The scroll view beside it, and its content.</summary>
    protected bool Find() {
        if (_screensContainer.Alive()) return true;
        scroll = SceneObject.Get<ScrollView>();
        _screensContainer = scroll?.Content;
        if (_screensContainer == null) return false;
        if (scroll!.Horizontal == scroll.Vertical) {
            Log.Error(scroll.Vertical ? "ScrollRect has to be unidirectional, only use either Horizontal or Vertical on the ScrollRect, NOT both."
                : "ScrollRect has to have a direction, please select either Horizontal OR Vertical with the appropriate control.", this);
            scroll.Vertical = !(scroll.Horizontal = true);
        }
        StartingScreen = Math.Max(0, StartingScreen);
        return true;
    }

    /// <inheritdoc/>
    protected override void OnEnabled() {
        if (!isStarted || !Find()) return;
        mover = Mover.None;                             // it was closed in the middle of a drag
        if (RestartOnEnable && !JumpOnEnable) _currentPage = 0;
        LayoutPages();
        EndChange();
        if (RestartOnEnable) GoToScreen(StartingScreen);
    }

    /// <summary>For its next user it begins at its first page to show.</summary>
    protected void BeginAgain() {
        isStarted = _lerp = isChanging = false;
        _currentPage = 0;
        StartAgain();
    }

    /// <inheritdoc/>
    protected override void OnStart() {
        if (!Find()) return;
        isStarted = true;
        if (!_lerp && _currentPage == 0) _currentPage = StartingScreen;         // else somebody has asked for a page already
        if (UseHardSwipe) scroll!.Inertia = false;
        LayoutPages();
        seen = Place;
    }

    /// <inheritdoc/>
    protected override void OnLateUpdate() {
        if (!isStarted || !Find()) return;
        if (seenSize != ((UIRect)Transform).Size) LayoutPages();
        StepScroll();
    }
}
