using Kestrix.Common;
using Kestrix.Common.Entity;
using Kestrix.Logging;
using MessagePack;

namespace Kestrix.GameHost;

/// <summary>Takes in figures of players that come from other servers.</summary>
public partial class ServerEntity {
    /// <summary>The figure goes on as it was there. Whoever receives it decides where it stands.</summary>
    [RpcMethod(RpcKind.SERVER_ONLY)]
    public void CreateAvatarFromTeleport(string entityType, string entityId, TeleportBundle bundle) {
        BaseAvatar avatar;
        try {
            avatar = GameServer.CreateEntityInternal<BaseAvatar>(entityType, entityId, null, bundle.Properties, null, CreateEntityFlag.TELEPORT);
            if (avatar.IsEnding) throw new InvalidOperationException($"{avatar} has ended while it arrived");
            avatar.UpdateDbVersionAfterMigration();
            avatar.RestoreTimers(bundle.TimerData);
            avatar.RestoreChannels(bundle.ChannelData);
            avatar.OnTeleportRead(bundle.InternalExtData);
            avatar.TeleportStatusFlag = bundle.TeleportStatusFlag;
            avatar.SetLoggedIn();
        } catch {
            if (GameServer.GetEntity(entityId) is BaseAvatar { IsEnding: false } there) there.Destroy(false, EntityDestroyReason.INITIALIZE_FAIL);
            GameServer.SavingEntityManager.AfterSaves(entityId, () => GiveUp(GameServer, entityType, entityId, bundle));
            throw;
        }
        bool keepsClient = !GameServer.TeleportDisconnect && bundle.SessionId != null;
        if (keepsClient) {
            avatar.SetBecomePlayer();
        } else {
            if (!GameServer.TeleportDisconnect) Log.Warn("CreateAvatarFromTeleport, session id is null, set to lose client status");
            avatar.OnLoseClientInternal();
        }
        if (avatar.IsEnding) return; // a hook has ended it, and it logs out by itself
        string username = avatar.GetUsername();
        LoginInfo info = BaseCustomAccount.CreateAvatarLoginInfo(avatar);
        var request = new UpdateLoginInfoRequest { AvatarId = entityId, LoginInfo = info, AvatarAuth = avatar.Auth, GameServerName = GameServer.ServerName };
        GameServer.CallService<UpdateLoginInfoRequest, UpdateLoginInfoResponse>(ServiceNames.AVATAR_SERVICE, "UpdateLoginInfo", request, (status, response) => {
            if (avatar.IsDestroyed()) return;
            if (!Common.Micro.ServiceUtil.IsResponseOk(status, response, out string error)) {
                Log.Error($"UpdateLoginInfo failed, username: {username}, status: {status}, err msg: {error}");
                avatar.KickOffAndDestroy(DisconnectClientReason.AVATAR_SERVICE_FAILED, true, EntityDestroyReason.AVATAR_SERVICE_FAILURE);
                SendAway(GameServer, bundle, DisconnectClientReason.AVATAR_SERVICE_FAILED);
                return;
            }
            if (keepsClient) {
                GameServer.UpdateClientRoute(bundle.GateId ?? "", bundle.SessionId!, GameServer.ServerName);
                avatar.SetClient(GameServer.CreateClientProxy(bundle.Ip ?? "", bundle.Port, bundle.GateId ?? "", bundle.SessionId));
                // Here all that it has got numbers of its own, and the client's copy goes by those of the other server.
                Guard(() => avatar.CreateChannelEntity(avatar.GetOwnClientName()));
                avatar.OnClientAttachedInternal();
            }
            Guard(() => avatar.OnTeleported(this));
            if (GameServer.TeleportDisconnect) GameServer.NotifyClientPlayer([entityId], "", "OnBindAvatar", username, info);
        }, null, new Common.Micro.RouteOptions { Hint = entityId });
    }

    /// <summary>The figure is nowhere now. What was last saved of it must be free for the next login.</summary>
    internal static void GiveUp(GameServer server, string entityType, string entityId, TeleportBundle bundle) {
        BaseAvatar.Logout(server, $"[{entityType}({entityId})]", entityId, UsernameIn(bundle.Properties));
        SendAway(server, bundle, DisconnectClientReason.MIGRATE_FAIL);
    }

    /// <summary>A client that came along has nobody to play.</summary>
    static void SendAway(GameServer server, TeleportBundle bundle, DisconnectClientReason reason) {
        if (server.TeleportDisconnect || bundle.SessionId == null) return;
        Guard(() => server.CreateClientProxy(bundle.Ip ?? "", bundle.Port, bundle.GateId ?? "", bundle.SessionId).NotifyGateDisconnect(reason, null));
    }

    /// <summary>Finds the player's name in an image that no figure could be made of.</summary>
    static string UsernameIn(byte[]? image) {
        try {
            var reader = new MessagePackReader(image);
            if ((reader.ReadByte() & PacketHeader.HAS_TRANSFORM) != 0) for (int i = 0; i < 6; i++) reader.Skip();
            for (int count = reader.ReadMapHeader(); count > 0; count--) {
                if (reader.ReadString() == "_username") return reader.ReadString() ?? "";
                reader.Skip();
            }
        } catch (Exception e) when (e is MessagePackSerializationException or EndOfStreamException or ArgumentOutOfRangeException) {
            Log.Error($"a figure's image names no player: {e.Message}");
        }
        return "";
    }
}
