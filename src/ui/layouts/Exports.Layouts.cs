using Client.Scripts;

namespace Client.UI;

// Rows, columns and circles.
[Export(typeof(FlexibleLayoutGroup), typeof(FlexibleLayoutGroup.Direction))]
static partial class Exports;
