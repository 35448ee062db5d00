using Kestrix.Common;
using Kestrix.Common.Micro;
using Kestrix.GameHost.Metrics;
using Kestrix.Logging;

namespace Kestrix.GameHost;

/// <summary>The host's players, and how a new connection finds the entity that its player has here already.</summary>
public sealed partial class GameServer {
    /// <summary>Whoever comes must know the entity's authorisation. The client that it had is sent away.</summary>
    public BindEntityStatus OnBindAccount(string entityId, string auth, IClientProxy client) {
        BindEntityStatus status = Bind(GetEntity(entityId) as BaseCustomAccount, auth, client, DisconnectClientReason.BE_REBINDED_ACCOUNT);
        if (status == BindEntityStatus.OK) ((AvatarEntity)client.Owner!).OnPreLogin(true, false);
        return status;
    }

    public BindEntityStatus OnBindAvatar(string entityId, string auth, IClientProxy client, bool isCross, bool isActive) {
        if (SavingEntityManager.Contain(entityId)) return BindEntityStatus.SAVING;
        var avatar = GetEntity(entityId) as BaseAvatar;
        BindEntityStatus status = Bind(avatar, auth, client, DisconnectClientReason.BE_REBINDED_AVATAR);
        if (status != BindEntityStatus.OK) return status;
        if (isCross) avatar!.ProveAcrossClusters(isActive);
        else avatar!.OnPreLogin(true, false);
        return status;
    }

    /// <summary>After a lost connection.</summary>
    public BindEntityStatus OnReConnecetion(string entityId, string auth, IClientProxy client) {
        EngineMetrics.Instance.IncClientReconnect();
        BindEntityStatus status = Bind(GetEntity(entityId) as AvatarEntity, auth, client, DisconnectClientReason.BE_RECONNECTED);
        if (status == BindEntityStatus.OK) ((AvatarEntity)client.Owner!).OnPreLogin(true, true);
        return status;
    }

    static BindEntityStatus Bind(AvatarEntity? entity, string auth, IClientProxy client, DisconnectClientReason reason) {
        if (entity == null) return BindEntityStatus.NOT_EXIST;
        if (!entity.VerifyAuth(auth)) return BindEntityStatus.VERIFY_AUTH_FAILED;
        if (entity.IsEnding) return BindEntityStatus.DESTROYING;
        entity.SendAway(reason);
        entity.DropClient();
        entity.SetClient(client);
        entity.OnBecomePlayerInternal();
        return client.Owner == entity ? BindEntityStatus.OK : BindEntityStatus.DESTROYING; // a hook may have ended it
    }

    public void AvatarJoin(BaseAvatar avatar) => Players.Add(avatar);

    public void AvatarQuit(BaseAvatar avatar) => Players.Remove(avatar);

    /// <summary>A copy, so players may come and go meanwhile.</summary>
    public List<BaseAvatar> GetServerAvatars() => Players.All;

    // The login queue, which lets so many in at once.

    /// <summary>Tells the queue how many players are here.</summary>
    public void SyncLoadToLoginQueue() {
        int online = Players.Avatars;
        var request = new SyncQueueRequest { GameId = ServerName, ClusterId = ClusterId, OnlineNum = online };
        Ask<SyncQueueRequest, SyncQueueResponse>(ServiceNames.QUEUE_SERVICE, "syncQueue", request, $"{ClusterId}", (_, error) => {
            if (error != null) Log.Error($"{ServerName} syncQueue failure, msg: {error}");
            else Log.Info($"{ServerName} syncQueue success, online num: {online}");
        });
    }

    /// <summary>Gives the player's place free: one in the game, or one in the queue.</summary>
    internal void LogoutQueue(string who, string username, bool isOnline) {
        if (!EnableLoginQueue) return;
        var request = new LogoutQueueRequest { Username = username, ClusterId = ClusterId, IsOnline = isOnline };
        Ask<LogoutQueueRequest, LogoutQueueResponse>(ServiceNames.QUEUE_SERVICE, "logoutQueue", request, $"{ClusterId}", (_, error) => {
            if (error != null) Log.Error($"{who} QueueService-logoutQueue micro rpc failure, msg: {error}");
            else Log.Info($"{who} logoutQueue success");
        });
    }
}
