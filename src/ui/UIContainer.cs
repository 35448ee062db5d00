using Engine;
using Engine.Scenes;
using Engine.UI;
using UIAnimation;

namespace Client.UI;

/// <summary>The root of a panel, cell or widget: its parts, which scripts take by kind and number.</summary>
public sealed partial class UIContainer : Component {
    [Stored] public float m_ColorFulness = 1, m_ExposureValue = 1;
    [Stored] public UIBGMController? m_bgmController;
    [Stored] public UIWindow? m_Window;
    [Stored] public InputField[] ChildTmpInputNodes = [];
    [Stored] public InputBinderBase[] ChildInputBinderNodes = [];
    [Stored] public Label[] ChildTmpTextNodes = [];
    [Stored] public DropDown[] ChildTmpDropdownNodes = [];
    [Stored] public Image[] ChildImgNodes = [];
    [Stored] public RawImage[] ChildRawImgNodes = [];
    [Stored] public Button[] ChildBtnNodes = [];
    [Stored] public Toggle[] ChildTogNodes = [];
    [Stored] public ToggleGroup[] ChildTogGroupNodes = [];
    [Stored] public Slider[] ChildSliNodes = [];
    [Stored] public ScrollView[] ChildScrollRectNodes = [];
    [Stored] public Draggable[] ChildDraggableNodes = [];
    [Stored] public EraseHandler[] ChildEraseHandlerNodes = [];
    [Stored] public LoopGridLayoutGroup[] ChildLoopGridNodes = [];
    [Stored] public ClickEvent[] ChildClickEventNodes = [];
    [Stored] public UIRedDot[] ChildRedDotNodes = [];
    [Stored] public UIRect[] ChildRectTransformNodes = [];
    [Stored] public UIAnimator[] ChildUIAnimatorNodes = [];
    [Stored] public UIAnimationLayout[] ChildUIAnimationLayoutNodes = [];
    [Stored] public UIAnimationCommonTrigger[] ChildUIAnimationCommonTriggerNodes = [];
    [Stored] public UISwitchGroup[] ChildSwitchGroupNodes = [];
    [Stored] public UIGroup[] ChildCanvasGroupNodes = [];
    [Stored] public UITableHeader[] ChildTableHeaderNodes = [];
    [Stored] public UIPageTab[] ChildPageTabNodes = [];
    [Stored] public LoopScrollRectLua[] ChildLoopScrollRectLuaNodes = [];
    [Stored] public UIGraphicSwitchGroup[] ChildGraphicSwitchGroupNodes = [];
    [Stored] public LoopList[] ChildLoopListNodes = [];
    [Stored] public DropDownNew[] ChildDropdownNodes = [];
    [Stored] public UI_TouchEvent[] ChildTouchEventNodes = [];
    [Stored] public UIAutoScroll[] ChildUIAutoScrollNodes = [];
    [Stored] public UISwipeZone[] ChildSwipeZoneNodes = [];
    [Stored] public AnimationScrollView[] ChildAnimationScrollNodes = [];
    [Stored] public UIDragButton[] ChildDragButtonNodes = [];
    [Stored] public UIDragTrigger[] ChildDragTriggerNodes = [];
    [Stored] public UIDragTab[] ChildDragTabNodes = [];
    [Stored] public UIDynamicContainer[] ChildDynamicContainerNodes = [];
    [Stored] public UIContainer[] ChildWidgetNodes = [];
    [Stored] public UIRect[] OcclusionCorners = [];
    [Stored] public RawImage[] OcclusionImages = [];
    [Stored] public UIScrollSnap[] ChildUIScrollSnapNodes = [];

    /// <summary>One of the text fields; none where there is none.</summary>
    public InputField? GetTmpInput(int index) => At(ChildTmpInputNodes, index);
    /// <summary>One of the key binders; none where there is none.</summary>
    public InputBinderBase? GetInputBinder(int index) => At(ChildInputBinderNodes, index);
    /// <summary>One of the texts; none where there is none.</summary>
    public Label? GetTmpText(int index) => At(ChildTmpTextNodes, index);
    /// <summary>One of the drop-down lists; none where there is none.</summary>
    public DropDown? GetTmpDropdown(int index) => At(ChildTmpDropdownNodes, index);
    /// <summary>One of the images; none where there is none.</summary>
    public Image? GetImage(int index) => At(ChildImgNodes, index);
    /// <summary>One of the plain pictures; none where there is none.</summary>
    public RawImage? GetRawImage(int index) => At(ChildRawImgNodes, index);
    /// <summary>One of the buttons; none where there is none.</summary>
    public Button? GetButton(int index) => At(ChildBtnNodes, index);
    /// <summary>One of the toggles; none where there is none.</summary>
    public Toggle? GetToggle(int index) => At(ChildTogNodes, index);
    /// <summary>One of the groups of toggles; none where there is none.</summary>
    public ToggleGroup? GetToggleGroup(int index) => At(ChildTogGroupNodes, index);
    /// <summary>One of the sliders; none where there is none.</summary>
    public Slider? GetSlider(int index) => At(ChildSliNodes, index);
    /// <summary>One of the scroll views; none where there is none.</summary>
    public ScrollView? GetScrollRect(int index) => At(ChildScrollRectNodes, index);
    /// <summary>One of the items to pull; none where there is none.</summary>
    public Draggable? GetDraggable(int index) => At(ChildDraggableNodes, index);
    /// <summary>One of the pictures to scratch off; none where there is none.</summary>
    public EraseHandler? GetEraseHandler(int index) => At(ChildEraseHandlerNodes, index);
    /// <summary>One of the grids; none where there is none.</summary>
    public LoopGridLayoutGroup? GetLoopGridLayout(int index) => At(ChildLoopGridNodes, index);
    /// <summary>One of the click events; none where there is none.</summary>
    public ClickEvent? GetClickEvent(int index) => At(ChildClickEventNodes, index);
    /// <summary>One of the red dots; none where there is none.</summary>
    public UIRedDot? GetRedDot(int index) => At(ChildRedDotNodes, index);
    /// <summary>One of the rectangles; none where there is none.</summary>
    public UIRect? GetRectTransform(int index) => At(ChildRectTransformNodes, index);
    /// <summary>One of the animators; none where there is none.</summary>
    public UIAnimator? GetUIAnimator(int index) => At(ChildUIAnimatorNodes, index);
    /// <summary>One of the feeds of notices; none where there is none.</summary>
    public UIAnimationLayout? GetUIAnimationLayout(int index) => At(ChildUIAnimationLayoutNodes, index);
    /// <summary>One of the triggers of animations; none where there is none.</summary>
    public UIAnimationCommonTrigger? GetUIAnimationCommonTrigger(int index) => At(ChildUIAnimationCommonTriggerNodes, index);
    /// <summary>One of the choices of objects; none where there is none.</summary>
    public UISwitchGroup? GetUISwitchGroup(int index) => At(ChildSwitchGroupNodes, index);
    /// <summary>One of the groups that fade together; none where there is none.</summary>
    public UIGroup? GetCanvasGroup(int index) => At(ChildCanvasGroupNodes, index);
    /// <summary>One of the heads of tables; none where there is none.</summary>
    public UITableHeader? GetHeader(int index) => At(ChildTableHeaderNodes, index);
    /// <summary>One of the page tabs; none where there is none.</summary>
    public UIPageTab? GetTab(int index) => At(ChildPageTabNodes, index);
    /// <summary>One of the lists filled by scripts; none where there is none.</summary>
    public LoopScrollRectLua? GetLoopScrollRectLua(int index) => At(ChildLoopScrollRectLuaNodes, index);
    /// <summary>One of the groups of states; none where there is none.</summary>
    public UIGraphicSwitchGroup? GetGraphicSwitchGroup(int index) => At(ChildGraphicSwitchGroupNodes, index);
    /// <summary>One of the long lists; none where there is none.</summary>
    public LoopList? GetLoopList(int index) => At(ChildLoopListNodes, index);
    /// <summary>One of the drop-down lists filled by scripts; none where there is none.</summary>
    public DropDownNew? GetDropDownNew(int index) => At(ChildDropdownNodes, index);
    /// <summary>One of the touch events; none where there is none.</summary>
    public UI_TouchEvent? GetTouchEvent(int index) => At(ChildTouchEventNodes, index);
    /// <summary>One of the tickers; none where there is none.</summary>
    public UIAutoScroll? GetUIAutoScroll(int index) => At(ChildUIAutoScrollNodes, index);
    /// <summary>One of the swipe zones; none where there is none.</summary>
    public UISwipeZone? GetSwipeZone(int index) => At(ChildSwipeZoneNodes, index);
    /// <summary>One of the carousels; none where there is none.</summary>
    public AnimationScrollView? GetAnimationScrollView(int index) => At(ChildAnimationScrollNodes, index);
    /// <summary>One of the drag buttons; none where there is none.</summary>
    public UIDragButton? GetDragButton(int index) => At(ChildDragButtonNodes, index);
    /// <summary>One of the drop places; none where there is none.</summary>
    public UIDragTrigger? GetDragTrigger(int index) => At(ChildDragTriggerNodes, index);
    /// <summary>One of the drag tabs; none where there is none.</summary>
    public UIDragTab? GetDragTab(int index) => At(ChildDragTabNodes, index);
    /// <summary>One of the dynamic containers; none where there is none.</summary>
    public UIDynamicContainer? GetDynamicContainer(int index) => At(ChildDynamicContainerNodes, index);
    /// <summary>One of the templates inside this one; none where there is none.</summary>
    public UIContainer? GetWidget(int index) => At(ChildWidgetNodes, index);
    /// <summary>One of the pagers; none where there is none.</summary>
    public UIScrollSnap? GetUIScrollSnap(int index) => At(ChildUIScrollSnapNodes, index);
    /// <summary>The music of the panel.</summary>
    public UIBGMController? GetBGMController() => m_bgmController;
    /// <summary>Its window, if it can be moved.</summary>
    public UIWindow? GetUIWindow() => m_Window;
    /// <summary>The object that it sits on.</summary>
    public SceneObject GetObj() => SceneObject;

    // ---- colours ----

    /// <summary>How colourful everything in it is, 1 to 0 for grey. What comes later keeps its own colours.</summary>
    public void SetColorFulness(float _value) => setColorFulness(SceneObject, m_ColorFulness = _value);

    /// <summary>How bright everything in it is, 1 to 0 for black.</summary>
    public void SetExposureValue(float _value) => setExposureValue(SceneObject, m_ExposureValue = _value);

    /// <summary>How colourful an object is, 1 to 0 for grey: its texts, images and pictures that take part in it.</summary>
    public static void setColorFulness(SceneObject? _obj, float _value) {
        foreach (var graphic in GraphicsOf(_obj)) if (graphic.m_IsOpenColorFulness) graphic.SetColorFulness(_value);
    }

    /// <summary>How bright an object is, 1 to 0 for black: its texts, images and pictures that take part in it.</summary>
    public static void setExposureValue(SceneObject? _obj, float _value) {
        foreach (var graphic in GraphicsOf(_obj)) if (graphic.m_IsUseExposure) graphic.SetExposureValue(_value);
    }

    static IEnumerable<Graphic> GraphicsOf(SceneObject? o) => o.Alive() ? o.GetAllBelow<Graphic>(true).Where(static g => g is Label or Image or RawImage) : [];

    static T? At<T>(T[]? parts, int index) where T : class => parts != null && (uint)index < (uint)parts.Length ? parts[index] : null;
}
