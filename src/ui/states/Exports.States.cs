using Client.Scripts;

namespace Client.UI;

// Elements that have several looks.
[Export(typeof(UIGraphicSwitchGroup), typeof(UISwitchGroup), typeof(UIModeSwitchGroup), typeof(UI_Comm_ImageSwitchComponent))]
[Export(typeof(UIModeSwitchManager))]
[Export(typeof(GameOperatingMode), typeof(UISwitchApplyResult), typeof(UISwitchApplyStatus), typeof(UISwitchFailureCode))]
static partial class Exports;
