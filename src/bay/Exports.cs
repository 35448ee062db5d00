using Client.Scripts;

namespace Client.Bay;

/// <summary>What scripts see of the town.</summary>
[Export(typeof(TownWorld), typeof(Neighbour))]
static partial class Exports;
