using Client.Scripts;

namespace Client.UI;

// What pointers and fingers do.
[Export(typeof(ClickEvent), typeof(ClickEventExpansion), typeof(ClickEventClass), typeof(ClickEventType), typeof(UI_TouchEvent), typeof(UITouchEventData))]
[Export(typeof(CP_UIPinch), typeof(UI_PinchInputSimulator), typeof(SeasonMapInputer), typeof(SeasonMapInputer.MapLayer))]
static partial class Exports;
