using Client.Scripts;

namespace Client.UI;

// Rows, columns and circles.
[Export(typeof(FlexibleLayoutGroup), typeof(FlexibleLayoutGroup.Direction), typeof(UIAxisLayout), typeof(ArcLayout))]
static partial class Exports;
