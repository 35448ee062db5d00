using Client.Scripts;
using Script.Utility;

namespace Client.UI;

// Tabs, choices, texts that write themselves, pictures that can be scratched off, and other small things.
[Export(typeof(UI_Tab), typeof(UI_Tab.TabState), typeof(UI_Tab.ImageStateEntry), typeof(UI_Tab.TextStateEntry), typeof(UI_TabGroup))]
[Export(typeof(DropDownNew), typeof(DropDownNew.DropDownState), typeof(DropDownNew.DropDownListState), typeof(DropDownNewSwtich))]
[Export(typeof(TypewriterController), typeof(UITextWriter), typeof(EraseHandler), typeof(EraseHandler.AnimInfo), typeof(UISequence),
    typeof(UISectorRaycastGraphic), typeof(OnHookSlider), typeof(UIWheelHighlight), typeof(GuideMaskRaycastFilter))]
[Export(typeof(CP_UIFillSoftController), typeof(CP_UIFillSoftController.ProgressMode), typeof(CP_UIFillSoftController.LinearDirection))]
[Export(typeof(UIButtonTool), typeof(CDButtoner), typeof(UISwipeZone), typeof(ExtendSlider), typeof(SliderExtensions),
    typeof(RawImageExtensions), typeof(PetRecruitDragger), typeof(CP_PetListDraggable), typeof(UIAutoHide))]
[Export(typeof(UIPositionDrag), typeof(UIRotationScaleDrag), typeof(UIPivotController),
    typeof(NoviceChallenge_PlaceGame_InputHandler), typeof(CP_BezierMove), typeof(CP_SampleMove))]
[Export(typeof(UIRedDot), typeof(UIRedDot.RedDotTypeEnum), typeof(UIBGMController), typeof(UITableHeader), typeof(UIPageTab),
    typeof(UI_UnitBind), typeof(SpineAniamtionPlayer), typeof(UI_Utils))]
static partial class Exports;
