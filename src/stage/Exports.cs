using Client.Base;
using Client.Scripts;

namespace Client.Stage;

/// <summary>What scripts see of the world.</summary>
[Export(typeof(LC_WorldManager), typeof(UT_Layer), typeof(UT_DebugDraw))]
[Export(typeof(UT_ShapeManager), typeof(AutoSmoothPosition), typeof(RD_ShaderManager))]
static partial class Exports;
