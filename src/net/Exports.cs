using Client.Scripts;
using Kestrix.Common.Micro;

namespace Client.Net;

/// <summary>What scripts see of the game's worlds.</summary>
[Export(typeof(WorldServer))]
[Export(typeof(HttpNetworkManager), typeof(HttpNetworkManager.RequestType), typeof(HttpData))]
[Export(typeof(NW_VUVNetworkManager), typeof(MessageInfoCache), typeof(PrioritySetting), typeof(RpcStatus))]
static partial class Exports;
