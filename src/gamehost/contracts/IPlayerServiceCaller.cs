using Kestrix.Common.Micro;

namespace Kestrix.GameHost;

public interface IPlayerServiceCaller {
    /// <summary>Calls a service for a player, wherever the player is when the reply comes; it goes to the named method. Returns the request's number.</summary>
    ulong CallByPlayer<TRequest>(
        string avatarId, string serviceName, string methodName, TRequest request, string? callbackName, RequestOptions? options, RouteOptions? routeOptions);
}
