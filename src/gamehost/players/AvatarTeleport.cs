using Kestrix.Base;
using Kestrix.Common;
using Kestrix.Common.Micro;
using Kestrix.Core;
using Kestrix.Logging;
using MessagePack;

namespace Kestrix.GameHost;

/// <summary>
/// How a figure leaves for a space on another server: the services agree, it is saved, and all that it is goes over there in one message.
/// <see cref="ServerEntity.CreateAvatarFromTeleport"/> is the other half.
/// </summary>
public partial class BaseAvatar {
    bool isLeavingServer; // until the services have refused

    /// <summary>Brings the figure to the space with that mailbox.</summary>
    public virtual void Teleport(Mailbox destSpaceMailbox) {
        if (IsMigrated() || isLeavingServer) {
            Log.Error($"{this} is already in migrated state, teleport twice is not allowed");
            return;
        }
        isLeavingServer = true;
        var request = new NotifyMigrateRequest { AvatarId = Id };
        GameServer.CallService<NotifyMigrateRequest, NotifyMigrateResponse>(ServiceNames.AVATAR_SERVICE, "NotifyMigrate", request, (status, response) => {
            if (IsDestroyed()) return;
            if (status != RpcStatus.SUCCESS) {
                Log.Error($"{this} notify migrate failed, msg: service rpc not success: {status}");
                KickOffAndDestroy(DisconnectClientReason.AVATAR_SERVICE_FAILED, true, EntityDestroyReason.AVATAR_SERVICE_FAILURE);
            } else if (response is not { Status: true }) {
                Log.Warn($"{this} notify migrate failed, msg: {response?.Message}");
                isLeavingServer = false;
            } else {
                Guard(OnTeleportStart);
                if (!IsDestroyed()) OrEnd(() => DoTeleport(destSpaceMailbox), DisconnectClientReason.MIGRATE_FAIL);
            }
        }, null, new RouteOptions { Hint = Id });
    }

    /// <summary>It leaves in a moment.</summary>
    public virtual void OnTeleportStart() { }

    /// <summary>It has arrived. The entity received it there, mostly the space.</summary>
    public virtual void OnTeleported(ServerEntity entity) { }

    public virtual void DoTeleport(Mailbox destSpaceMailbox) {
        Space<BaseSpace>()?.Leave(this);
        if (IsEnding) return; // a hook has ended it on its way out
        SetMigrated();
        ShutdownAutoPersistent();
        ShutdownAutoPullMessage();
        Save((status, _) => Leave(status, destSpaceMailbox));
    }

    void Leave(bool isSaved, Mailbox destination) {
        if (IsDestroyed()) return;
        if (!isSaved || !Depart(destination)) {
            KickOffAndDestroy(DisconnectClientReason.MIGRATE_FAIL, true, EntityDestroyReason.MIGRATE_SAVE_FAILURE);
            return;
        }
        Guard(() => {
            if (GameServer.TeleportDisconnect) {
                SendAway(DisconnectClientReason.MIGRATE_OK);
            } else if (GetClient() is { } client) {
                DropClient();
                GameServer.RemoveClientProxy(client);
            }
        });
        if (!IsEnding) Destroy(false, EntityDestroyReason.MIGRATE);
    }

    /// <summary>False when nothing has left. The figure must end here then, or its player would be nowhere and yet count as being in.</summary>
    bool Depart(Mailbox destination) {
        try {
            if (destination.ClusterId == GameServer.ClusterId ? GetGateProxy() != null : GetHubProxy() != null) {
                CallServer(destination, nameof(CreateAvatarFromTeleport), "Avatar", Id, Pack());
                return true;
            }
            Log.Error($"{this} can't leave for {destination.ServerName}: no gate or hub leads there");
        } catch (Exception e) {
            ExceptionHandler.Default.HandleException(e);
        }
        return false;
    }

    TeleportBundle Pack() {
        uint lastPropertyId = 0;
        GetPropertyOwner()?.CapturePropertyId(out lastPropertyId);
        var bundle = new TeleportBundle {
            Properties = GetPropertyBytesForMigrating(true),
            LastPropertyId = lastPropertyId,
            ChannelData = BackupChannels(),
            TimerData = BackupTimers(),
            TeleportStatusFlag = TeleportStatusFlag,
        };
        MessagePackWriter writer = GlobalMessagePackWriter.BuildGlobalMessagePackWriter();
        OnTeleportWrite(ref writer);
        bundle.InternalExtData = GlobalMessagePackWriter.GetGlobalMessagePackWriterSpan(ref writer).ToArray();
        if (GetClient() is { } client) {
            (bundle.SessionId, bundle.GateId) = (client.BinarySessionId.ToByteArray(), client.GateId);
            (bundle.Ip, bundle.Port) = (client.Ip, client.Port);
        }
        return bundle;
    }
}
