using Client.Scripts;

namespace Client.Net;

/// <summary>What scripts see of the game's worlds.</summary>
[Export(typeof(TownWorld), typeof(Neighbour))]
[Export(typeof(HttpNetworkManager), typeof(HttpNetworkManager.RequestType), typeof(HttpData))]
static partial class Exports;
