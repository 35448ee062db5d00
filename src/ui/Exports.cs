using Client.Scripts;

namespace Client.UI;

/// <summary>What scripts see of the interface.</summary>
[Export(typeof(UIContainer), typeof(UIModelRenderManager), typeof(TransformLuaExporter), typeof(MUIBlockMgr))]
static partial class Exports;
