using Client.Scripts;
using UIAnimation;
using Vexmoor.UI.Framework;

namespace Client.UI;

// Lists, grids, pagers, and what moves by itself.
[Export(typeof(LoopList), typeof(LoopList.EDirection), typeof(LoopList.EAlign), typeof(LoopListScrollRect),
    typeof(LoopScrollRectLua), typeof(ScrollWheelEvent))]
[Export(typeof(LoopGridLayoutGroup), typeof(LoopGridLayoutGroup.Corner), typeof(LoopGridLayoutGroup.Axis), typeof(LoopGridLayoutGroup.Constraint))]
[Export(typeof(UIScrollSnapBase), typeof(UIScrollSnap), typeof(UIScrollCtrl), typeof(AnimationScrollView), typeof(UIAutoScroll),
    typeof(UIAutoScroll.AutoScrollDirection), typeof(UIAnimationLayout))]
[Export(typeof(LuaDynamicScrollList), typeof(ListAxis), typeof(DynamicListItem), typeof(LuaCustomUIItem), typeof(TextListItem))]
static partial class Exports;
