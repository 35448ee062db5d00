using Client.Scripts;

namespace Client.UI;

// What pointers and fingers do.
[Export(typeof(ClickEvent), typeof(ClickEventExpansion), typeof(ClickEventClass), typeof(ClickEventType), typeof(UI_TouchEvent), typeof(UITouchEventData))]
static partial class Exports;
