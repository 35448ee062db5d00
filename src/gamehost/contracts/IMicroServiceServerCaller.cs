using Kestrix.Common;
using Kestrix.Common.Micro;

namespace Kestrix.GameHost;

/// <summary>The services around the game: calls, pushes, and proof of who a player is.</summary>
public interface IMicroServiceServerCaller : IMicroServiceCaller, IPushServiceCaller {
    void RequireAuthAsync(string id, Action<RpcStatus, ServerMicroInvoker.GetAuthResponse?>? callback);
}
