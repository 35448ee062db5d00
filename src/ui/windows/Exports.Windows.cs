using Client.Scripts;

namespace Client.UI;

// Windows and their order, and tabs that can be pulled out of their row.
[Export(typeof(UIWindow), typeof(UIWindowManager), typeof(UIWindowDragger), typeof(UIWidgetDragger), typeof(UIWindowStretch),
    typeof(UIWidgetStretch), typeof(StretchCorner))]
[Export(typeof(UI_Comm_OrderControl), typeof(UI_Comm_OrderIgnore), typeof(UI_Comm_TopCanvasOrder))]
[Export(typeof(UIDynamicContainer), typeof(UIDynamicItem), typeof(UIDynamicInteractBase), typeof(UIDragTab), typeof(DragAxis))]
static partial class Exports;
