using Kestrix.Common.Micro;

namespace Kestrix.Common.Entity;

/// <summary>Calls an entity on the server. All calls also take up to seven plain arguments.</summary>
public interface IRemoteProxy {
    [PlainArguments]
    void Call<TArguments>(string name, TArguments arguments) where TArguments : struct, IRpcArguments;

    /// <summary>Sends a typed game message.</summary>
    void CallRpcMessage(uint msgId, ReadOnlySpan<byte> msg);
}

/// <summary>The player's entity on the server, as one connection reaches it.</summary>
public interface IServerProxy : IRemoteProxy {
    IClientAvatarEntity? Owner { get; set; }

    /// <summary>Sends a request over the entity's channel.</summary>
    void Invoke(string name, params object?[] args);
}

/// <summary>An entity that can be the player of a connection.</summary>
public interface IClientAvatarEntity {
    [PlainArguments]
    void CallServer<TArguments>(string methodName, TArguments arguments) where TArguments : struct, IRpcArguments;
    void OnBecomePlayer();
    void Destroy();
    IServerProxy? Server { get; set; }
}

public interface IServiceCallerEntity {
    /// <summary>The reply comes to the method named by the callback name, with the returned number.</summary>
    ulong CallService<T>(
        string serviceName, string methodName, T request, string callbackName, RequestOptions? options = null, RouteOptions? routeOptions = null);
}

public interface IBindAvatarListener {
    void BindAvatarInternal(string username, LoginInfo loginInfo);
}
