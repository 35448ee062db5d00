using Client.Scripts;
using SceneEditor.Scene;

namespace Client.Navigation;

/// <summary>What scripts see of the ways through the world.</summary>
[Export(typeof(TqSpace), typeof(TqSpace.CornerType), typeof(SceneGrid))]
static partial class Exports;
