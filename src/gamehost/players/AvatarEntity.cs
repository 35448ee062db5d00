using Kestrix.Base;
using Kestrix.Common;
using Kestrix.Common.Entity;
using Kestrix.Common.Network;
using Kestrix.Core;
using Kestrix.Logging;
using Kestrix.Protocol;
using MessagePack;

namespace Kestrix.GameHost;

/// <summary>
/// An entity that a client can play: an account, or a figure in the world. The client may go and come back, also from another address;
/// the entity waits a while for it.
/// </summary>
public partial class AvatarEntity : ArenaEntity, IAvatarEntity {
    public const int AVATAR_LOSE_CONNECTION_TIMEOUT_SECONDS = 60;

    IClientProxy? _client;
    ClientStub? _client_stub;
    ChannelSC? _channelSC;
    byte[] _reconnectInfo = [];
    AvatarStatusFlag _avatarStatusFlag;

    public AvatarEntity(string? id) : base(id, EntityType.Avatar) => EnableAOIWatcher = true;

    [Flags]
    public enum AvatarStatusFlag : byte {
        NONE = 0,
        HAS_CLIENT_ENTITY = 1,
        BECOME_PLAYER = 4,
    }

    /// <summary>The player comes from another account without a new connection.</summary>
    public bool IsSwitchAccount { get; set; }

    public bool HasClient => _client != null;
    public override IClientProxy? GetClient() => _client;
    IClientProxy? IAvatarEntity.Client => _client;

    /// <summary>For broadcasts. Each client brings a new one.</summary>
    public ClientStub? GetClientStub() => _client_stub;

    // Hooks.

    /// <summary>The client plays this entity from now on. With the call of the base it gets the entity.</summary>
    public virtual void OnBecomePlayer() => BecomePlayer();

    /// <summary>The client is gone. Its player may come back in time.</summary>
    public virtual void OnLoseClient(ref LoseConnectionBehavior behavior) { }

    /// <summary>The player is in, for the first time since the entity came to life.</summary>
    public virtual void OnLogin() => Log.Info($"{this} OnLogin");

    /// <summary>The player is in again, with a new client or after a lost connection.</summary>
    public virtual void OnRelogin(bool reconnect) => Log.Info($"{this} OnRelogin {reconnect}");

    public virtual void OnCrossLogin(bool isActive) => Log.Info($"{this} OnCrossLogin IsActive:{isActive}");

    public virtual string GetUsername() => throw new NotImplementedException($"{GetType().Name} has no {nameof(GetUsername)}");

    // How a client comes, and goes.

    /// <summary>The last client must have been dropped.</summary>
    public void SetClient(IClientProxy client) {
        if (_client != null) throw new ArgumentException($"{this} has a client already", nameof(client));
        (_client, client.Owner) = (client, this);
        _client_stub = new ClientStub(client);
        SetHasClient();
        if (!IsBecomePlayer()) return;
        UpdateReconnectInfo();
        MarkOnline();
        this.CallClient("OnUpdateReconnectInfo", _reconnectInfo);
        Log.Info($"{this} update reconnect info to client");
    }

    /// <summary>Lets go of the client without telling it.</summary>
    public void DropClient() {
        ResetChannel();
        if (_client == null) return;
        _client.Owner = null;
        ForgetClient();
    }

    /// <summary>The other entity's client, if it has one, is dropped.</summary>
    public void GiveClientTo(AvatarEntity other) {
        ResetChannel();
        if (_client is not { } client) {
            Log.Warn("give client to, but client is null");
            return;
        }
        other.DropClient();
        ForgetClient();
        other.SetClient(client);
    }

    void ForgetClient() {
        _client = null;
        ResetHasClient();
        ResetBecomePlayer();
        (awaitedLogin, awaitedCross) = (null, null);
        OnClientDetachedInternal();
    }

    void ResetChannel() {
        _channelSC?.DetachConnection();
        _channelSC = null;
    }

    /// <summary>Its client has lost the connection. The entity ends when no other one comes in time.</summary>
    void IAvatarEntity.OnLoseClientInternal() {
        ResetChannel();
        var behavior = new LoseConnectionBehavior();
        try {
            OnLoseClient(ref behavior);
        } catch (Exception e) {
            Log.Exception(e, $"{this} OnLoseClient,  {e.Message}");
        }
        Log.Info($"{this} OnLoseClient");
        ForgetClient();
        IOManager.Instance.ExecuteAsync(() => {
            if (_client != null) return; // another one has come meanwhile
            CancelDelayDestroy();
            DelayDestroy(TimeSpan.FromSeconds(behavior.DelayDestroySeconds), EntityDestroyReason.LOST_CONNECTION);
        });
    }

    // The player.

    /// <summary>Whatever goes wrong in the game's hook, the client gets its entity.</summary>
    public void OnBecomePlayerInternal() {
        CancelDelayDestroy();
        Guard(OnBecomePlayer);
        if (HasClient && !HasOwnClientEntity && !IsEnding) Guard(BecomePlayer);
    }

    void BecomePlayer() {
        SetBecomePlayer();
        MarkOnline();
        Log.Info($"{this} OnBecomePlayer");
        if (!HasClient) Log.Info("enter lose client state");
        else if (ClassOnOwnClient is { } name) CreateChannelEntity(name);
    }

    /// <summary>What its own client makes of it.</summary>
    private protected virtual string? ClassOnOwnClient => null;

    /// <summary>Makes the player's entity on the client, as it is now, with a channel between the two.</summary>
    public void CreateChannelEntity(string typeName) {
        if (_client == null) {
            Log.Info("create channel entity failed, no client proxy found");
            return;
        }
        ResetChannel();
        _channelSC = GameServer.ChannelManager.CreateChannelSC(this);
        UpdateReconnectInfo();
        (byte[] image, int length) = GetPropertyBytes();
        OnOwnImage();
        try {
            _client.CreateChannelEntity(typeName, Id, image.AsSpan(0, length), ByteString.CopyFrom(_reconnectInfo), _channelSC);
        } finally {
            IOManager.ArrayPool.Return(image);
        }
    }

    private protected override bool HasOwnClientEntity => _channelSC != null;

    /// <summary>With this a client finds its entity again.</summary>
    void UpdateReconnectInfo() => _reconnectInfo = MessagePackSerializer.Serialize(new ReconnectInfo {
        Auth = MessagePackSerializer.Serialize(Auth), Mailbox = MessagePackSerializer.Serialize(GetMailbox()),
    });

    /// <summary>Broadcasts can choose those who play. A gate without broadcasts keeps nobody out.</summary>
    void MarkOnline() => Guard(() => _client_stub?.SetFilterKvs(new Dictionary<string, object?> { ["__online__"] = true }));

    // Ends.

    /// <summary>Has the gate close the connection. The entity keeps its client until that is lost.</summary>
    public virtual void DisconnectClient(DisconnectClientReason reason, byte[]? customData = null) {
        if (_client == null) return;
        Log.Info($"{this} DisconnectClient, reason: {reason}");
        _client.NotifyGateDisconnect(reason, customData);
    }

    /// <summary>The same for the host: whatever goes wrong there, the client hears why it has to go, and the host goes on.</summary>
    internal void SendAway(DisconnectClientReason reason, byte[]? customData = null) {
        try {
            DisconnectClient(reason, customData);
        } catch (Exception e) {
            ExceptionHandler.Default.HandleException(e);
            Guard(() => _client?.NotifyGateDisconnect(reason, customData));
        }
    }

    public void KickOffAndDestroy(DisconnectClientReason disconnectReason, bool writeDb, EntityDestroyReason reason, byte[]? customData = null) {
        SendAway(disconnectReason, customData);
        if (!IsEnding) Destroy(writeDb, reason);
    }

    /// <summary>Takes a step of the way in that a game may have a mistake in. The entity ends with it, or its client would wait for ever.</summary>
    private protected void OrEnd(Action step, DisconnectClientReason reason = DisconnectClientReason.LOGIC_ERROR) {
        try {
            step();
        } catch {
            if (!IsEnding) KickOffAndDestroy(reason, true, EntityDestroyReason.NORMAL);
            throw;
        }
    }

    /// <summary>The player has come in somewhere else.</summary>
    public override void OnKickOffEntity() {
        base.OnKickOffEntity();
        KickOffAndDestroy(DisconnectClientReason.BE_KICKED, true, EntityDestroyReason.NORMAL);
    }

    private protected override void LeaveHost(EntityDestroyReason reason) {
        base.LeaveHost(reason);
        if (reason == EntityDestroyReason.DUPLICATED) SendAway(DisconnectClientReason.BE_KICKED); // its player is in with another one
        DropClient();
    }

    // State.

    public void SetHasClient() => _avatarStatusFlag |= AvatarStatusFlag.HAS_CLIENT_ENTITY;
    public void ResetHasClient() => _avatarStatusFlag &= ~AvatarStatusFlag.HAS_CLIENT_ENTITY;
    public void SetBecomePlayer() => _avatarStatusFlag |= AvatarStatusFlag.BECOME_PLAYER;
    public void ResetBecomePlayer() => _avatarStatusFlag &= ~AvatarStatusFlag.BECOME_PLAYER;
    public bool IsBecomePlayer() => (_avatarStatusFlag & AvatarStatusFlag.BECOME_PLAYER) != 0;
}
