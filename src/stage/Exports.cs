using Client.Scripts;

namespace Client.Stage;

/// <summary>What scripts see of the world.</summary>
[Export(typeof(UT_ShapeManager), typeof(AutoSmoothPosition))]
static partial class Exports;
