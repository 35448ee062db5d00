using Kestrix.Common.Micro;
using Kestrix.Common.Micro.Internal;

namespace Kestrix.GameHost;

public sealed partial class GameServer {
    /// <summary>
    /// Calls a service whose instance the hint chooses. The answer comes with what went wrong, or none when the service did what it was asked.
    /// </summary>
    internal void Ask<M, R>(string serviceName, string methodName, M request, string? hint, Action<R?, string?> answer) where R : MicroResponse =>
        CallService<M, R>(serviceName, methodName, request,
            (status, response) => answer(response, ServiceUtil.IsResponseOk(status, response, out string message) ? null : message),
            null, new RouteOptions { Hint = hint });
}
