using Kestrix.Logging;

namespace Kestrix.Common.Entity;

/// <summary>Base of a game's soul class: the player on a second connection, which carries channel requests only.</summary>
public class BaseClientSoul : ClientArenaEntity, IClientAvatarEntity {
    public BaseClientSoul(string? entityId) : base(entityId) => Log.Info($"BaseClientSoul is created, entityId: {Id}");

    public IServerProxy? Server { get; set; }

    public void InvokeServer(string methodName, params object?[] args) => Server?.Invoke(methodName, args);

    public void CallServer<TArguments>(string methodName, TArguments arguments) where TArguments : struct, IRpcArguments => throw new NotImplementedException();

    public virtual void OnBecomePlayer() => Log.Info($"{this} OnBecomePlayer");

    [RpcMethod(RpcKind.CLIENT_STUB)]
    public virtual void OnTeleportIn(int spaceNo) => Log.Info($"OnTeleportIn spaceNo: {spaceNo}");
}
