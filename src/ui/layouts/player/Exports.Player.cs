using Client.Scripts;

namespace Client.UI;

// The arrangement of the screen by its player.
[Export(typeof(UILayoutManager), typeof(UILayoutPlugin), typeof(UILayoutTag), typeof(UILayoutState), typeof(UILayoutOverride))]
static partial class Exports;
