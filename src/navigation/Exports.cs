using Client.Scripts;

namespace Client.Navigation;

/// <summary>What scripts see of the ways through the world.</summary>
[Export(typeof(TqSpace), typeof(TqSpace.CornerType))]
static partial class Exports;
