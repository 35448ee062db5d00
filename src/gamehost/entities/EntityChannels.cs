using Kestrix.Common;
using Kestrix.Common.Micro;
using Kestrix.Common.Network;
using Kestrix.Core;
using Kestrix.GameHost.Metrics;
using Kestrix.Logging;

namespace Kestrix.GameHost;

/// <summary>
/// Channels to other entities: calls arrive once and in order, and can be answered. The first call opens one, and a silent one closes.
/// </summary>
public partial class ServerEntity {
    static readonly TimeSpan connectTimeout = TimeSpan.FromSeconds(5);
    static readonly Action<string> countCall = static name => {
        if (name != "") EngineMetrics.Instance.IncSSRpcCount(name);
    };

    Dictionary<string, ChannelSS>? _internalChannels;
    bool _bChannelBackuped;

    /// <summary>Calls a method of the entity with that mailbox. A delegate as last argument receives the reply.</summary>
    public void ChannelServer(Mailbox mailbox, string name, params object?[] args) => _InnerSendChannelMsg(new ChannelAddr("", mailbox), name, args);

    /// <summary>The same for a player's figure, wherever it is.</summary>
    public void ChannelAvatar(string avatarId, string name, params object?[] args) => _InnerSendChannelMsg(new ChannelAddr("", avatarId), name, args);

    /// <summary>Figures of players move between servers, and a callback can't go along.</summary>
    private protected virtual bool MayAwaitReplies => true;

    void _InnerSendChannelMsg(ChannelAddr peer, string name, object?[] args) {
        if (!MayAwaitReplies && args is [.., Delegate]) throw new ArgumentException("avatar is not allowed to set callback function to the ChannelServer api");
        if (_bChannelBackuped) {
            Log.Error($"{this} can not send channel msg when migrated, method: {name}");
            return;
        }
        if ((FindChannel(peer) ?? _AttachChannel(peer, connectTimeout)) is not { } channel) {
            Log.Error($"unable to attach channel {peer.Id}");
            return;
        }
        EngineMetrics.Instance.IncSSRpcCount(name);
        channel.SendRequest(name, args);
    }

    ChannelSS? FindChannel(ChannelAddr peer) => FindChannel(peer.Id);

    ChannelSS? FindChannel(string? peerId) => peerId == null ? null : _internalChannels?.GetValueOrDefault(peerId);

    /// <summary>How others find this entity.</summary>
    ChannelAddr _GetLocalChannelAddr() => Type == EntityType.Avatar ? new ChannelAddr(GetType().Name, Id) : new ChannelAddr(GetType().Name, GetMailbox());

    // Opening. Both ends must name the same version of the channel; the entity with the greater id makes it.

    ChannelSS? _AttachChannel(ChannelAddr peerAddr, TimeSpan timeout) {
        if (IsDestroyed()) return null;
        if (FindChannel(peerAddr) != null) {
            Log.Error($"unexpected channel {peerAddr.Id}");
            return null;
        }
        if (peerAddr.Id == Id && string.IsNullOrEmpty(peerAddr.PeerEntityName)) peerAddr.PeerEntityName = GetType().Name;
        ChannelSS channel = CreateChannel(peerAddr, null);
        Keep(channel, false);
        if (peerAddr.Id == Id) {
            channel.OnConnected(peerAddr);
            return channel;
        }
        channel.StartConnect(timeout);
        if (peerAddr.Peer is { } mailbox) CallServer(mailbox, nameof(OnChannelAttachRequest), _GetLocalChannelAddr(), channel.Version);
        else SendAttachRequestToAvatar(peerAddr.AvatarId!, channel);
        return channel;
    }

    void SendAttachRequestToAvatar(string avatarId, ChannelSS chan) {
        var arguments = new RpcArguments().And(_GetLocalChannelAddr()).And(chan.Version);
        SendToAvatar(avatarId, nameof(OnChannelAttachRequest), arguments, (status, response) => {
            // The real answer is a call of its own, and may have been faster.
            bool isFine = status == RpcStatus.SUCCESS && response is { Status: true };
            if (isFine || chan.State != ChannelSS.ChannelState.CONNECTING || FindChannel(avatarId) != chan) return;
            chan.OnConnectFailed(status switch {
                RpcStatus.NO_CONNECTION => ChannelAttachResponseStatus.NETWORK_ERROR,
                RpcStatus.TIMEOUT => ChannelAttachResponseStatus.TIMEOUT,
                _ => ChannelAttachResponseStatus.ENTITY_NOT_FOUND,
            });
        });
    }

    bool MakesVersion(ChannelAddr peer) => string.CompareOrdinal(peer.Id, Id) < 0;

    /// <summary>A channel that this side opens.</summary>
    ChannelSS CreateChannel(ChannelAddr peer, ReliableQueue? reliableQueue) =>
        NewChannel(MakesVersion(peer) ? IdManager.GenerateId() : "", peer, reliableQueue);

    /// <summary>A channel that the other side has opened, or that was open before. None when nobody has made a version.</summary>
    ChannelSS? CreateChannel(string? version, ChannelAddr peer, ReliableQueue? reliableQueue) {
        if (string.IsNullOrEmpty(version)) {
            if (!MakesVersion(peer)) {
                Log.Error($"{Ends(peer)}, unexpect version: {version}");
                return null;
            }
            version = IdManager.GenerateId();
        }
        return NewChannel(version, peer, reliableQueue);
    }

    IChannelMessageSender SenderTo(ChannelAddr peer) => peer.Id == null ? throw new InvalidOperationException("peer is null")
        : peer.Id == Id ? new EntityChannelSelfSender(this)
        : peer.Peer is { } mailbox ? new EntityChannelMessageSender(this, mailbox)
        : new AvatarChannelMessageSender(this, peer.AvatarId!);

    ChannelSS NewChannel(string version, ChannelAddr peer, ReliableQueue? reliableQueue) {
        Mailbox own = GameServer.CreateMailbox(Id, Type == EntityType.Avatar);
        ChannelSS channel = GameServer.ChannelManager.CreateChannelSS(version, peer, this, own, SenderTo(peer), reliableQueue);
        channel.SetMetrics(countCall);
        return channel;
    }

    /// <summary>Enters the channel. When it ends it leaves before anybody hears of that, so that whoever calls the peer then gets a new one.</summary>
    void Keep(ChannelSS channel, bool isAccepted) {
        ChannelAddr peer = channel.ChannelAddr;
        (_internalChannels ??= [])[peer.Id!] = channel;
        channel.OnConnectedEvent += (connected, address) => OnChannelSSConnected(connected, address);
        channel.OnConnectFailedEvent += (_, reason) => {
            Forget(channel, peer);
            Log.Warn($"channel connect failed. {Ends(peer)}, reason: {reason}");
            OnChannelSSConnectFailed(peer, reason);
        };
        channel.OnChannelSSClosedEvent += (address, reason) => {
            Forget(channel, peer);
            if (isAccepted) Log.Info($"channel closed. {Ends(address)}, reason: {reason}");
            else Log.Warn($"channel closed, {Ends(address)}, reason: {reason}");
            OnChannelSSDisConnected(address, reason);
        };
    }

    void Forget(ChannelSS channel, ChannelAddr peer) {
        if (FindChannel(peer) == channel) ClearChannel(peer);
        GameServer.ChannelManager.RemoveChannelSS(channel);
    }

    /// <summary>Takes the channel out of the table, and does nothing else to it.</summary>
    ChannelSS? ClearChannel(ChannelAddr peer) => _internalChannels != null && _internalChannels.Remove(peer.Id!, out ChannelSS? channel) ? channel : null;

    string Ends(ChannelAddr peer) => $"{GetType().Name}:{Id} <-> {peer.PeerEntityName}:{peer.Id}";

    // What the other side says while a channel opens.

    [RpcMethod(RpcKind.SERVER_ONLY)]
    public void OnChannelAttachRequest(ChannelAddr channelAddr, string? version) {
        // The check may close the old one, and a hook that hears of that may open the next: both sides are at it then.
        for (ChannelSS? seen = null; FindChannel(channelAddr) is { } existing && existing != seen; seen = existing) {
            if (_CheckChannelOnAttachRequest(channelAddr, version, existing)) continue;
            _SendChannelAttachResponse(channelAddr, ChannelAttachResponseStatus.VERSION_MISMATCH, existing.Version);
            return;
        }
        if (FindChannel(channelAddr) is not { } channel) {
            channel = CreateChannel(version, channelAddr, null);
            if (channel == null) {
                _SendChannelAttachResponse(channelAddr, ChannelAttachResponseStatus.VERSION_MISMATCH, "");
                return;
            }
            Keep(channel, true);
        }
        _SendChannelAttachResponse(channelAddr, ChannelAttachResponseStatus.SUCCESS, channel.Version);
        channel.OnConnected(channelAddr);
    }

    /// <summary>Whether to go on with the request although there is a channel: both sides may have opened one at once, or the peer starts over.</summary>
    bool _CheckChannelOnAttachRequest(ChannelAddr peer, string? version, ChannelSS chan) {
        if (chan.State == ChannelSS.ChannelState.CONNECTED) {
            Log.Info($"{Ends(peer)} may be mismatch, old version: {chan.Version}");
            chan.OnClosed(ChannelClosedReason.REPLACE_CLOSED);
            return true;
        }
        bool isNamed = !string.IsNullOrEmpty(version), isMade = !string.IsNullOrEmpty(chan.Version);
        if (peer.Id == Id) {
            Log.Error($"unexpect equal local {Ends(peer)}");
            return false;
        }
        if (MakesVersion(peer)) {
            if (isNamed || !isMade) Log.Error($"unexpected version: {version}, {Ends(peer)} , version: {chan.Version}");
            return false; // the answer tells the peer the right one
        }
        if (isNamed && !isMade) {
            chan.Version = version;
            chan.SetSender(SenderTo(peer)); // it may have begun anew on another server
            return true;
        }
        Log.Error($"unexpected version: {version}, {Ends(peer)} , version: {chan.Version}");
        return false;
    }

    void _SendChannelAttachResponse(ChannelAddr channelAddr, ChannelAttachResponseStatus status, string? version) {
        if (channelAddr.Peer is { } mailbox) CallServer(mailbox, nameof(OnChannelAttachResponse), status, version, _GetLocalChannelAddr());
        else this.CallAvatar(channelAddr.AvatarId!, nameof(OnChannelAttachResponse), status, version, _GetLocalChannelAddr());
    }

    [RpcMethod(RpcKind.SERVER_ONLY)]
    public void OnChannelAttachResponse(ChannelAttachResponseStatus status, string? version, ChannelAddr peer) {
        if (_internalChannels == null) {
            Log.Warn("unexpected _internalChannels empty");
            return;
        }
        if (FindChannel(peer) is not { } channel) {
            Log.Warn($"no channel found for entity id: {peer.Id}, drop message");
            return;
        }
        bool isConnected = channel.State == ChannelSS.ChannelState.CONNECTED;
        string Conflict(string what) => $"{what}{version}, {Ends(peer)}, version: {channel.Version}";
        if (status != ChannelAttachResponseStatus.SUCCESS) {
            if (!isConnected) channel.OnConnectFailed(status);
        } else if (string.IsNullOrEmpty(version)) {
            Log.Error($"unexpected version: {version}, {Ends(peer)}, version: {version}");
        } else if (peer.Id == Id) {
            Log.Warn($"unexpect equal, {Ends(peer)}, version: {channel.Version}");
        } else if (isConnected) {
            if (MakesVersion(peer) && channel.Version == version) Log.Error(Conflict("mismatch version: "));
            else Log.Warn(Conflict("mismatch version: "));
            channel.OnClosed(ChannelClosedReason.REPLACE_CLOSED);
        } else if (MakesVersion(peer) ? channel.Version == version : string.IsNullOrEmpty(channel.Version)) {
            channel.Version = version;
            channel.OnConnected(peer);
        } else if (MakesVersion(peer)) {
            Log.Warn(Conflict("mismatch version: ")); // an answer to an earlier try; the right one may still come
        } else {
            Log.Error(Conflict("mismatch version: "));
        }
    }

    // While it is open.

    [RpcMethod(RpcKind.SERVER_ONLY)]
    public void OnEntityRecvChannelMessage(string entityId, byte[] data) => FindChannel(entityId)?.OnMessage(Protocol.ChannelMessage.Parser.ParseFrom(data));

    /// <summary>Seconds without a call after which the channel closes; 0 for never.</summary>
    public void SetChannelMaxIdleSeconds(ChannelAddr peer, uint maxIdleSeconds) {
        if (FindChannel(peer) is { } channel) channel.SetChannelMaxIdleSeconds(maxIdleSeconds);
        else Log.Warn($"no channel found for entity id: {peer.Id}, drop message");
    }

    public override void OnChannelHeartbeat(ServerChannelHeartbeatRequest request) {
        if (request.HeartbeatMap?.GetValueOrDefault(GetMailbox()) is { } beats) _OnChannelHeartBeat(beats);
    }

    public override void OnChannelHeartbeat(AvatarChannelHeartbeatRequest request) {
        if (request.HeartbeatMap?.GetValueOrDefault(Id) is { } beats) _OnChannelHeartBeat(beats);
    }

    void _OnChannelHeartBeat(Dictionary<string, HeartbeatData> map) {
        if (_internalChannels == null) {
            Log.Error($"OnChannelHeartbeat: no internal channels to update for {Id}");
            return;
        }
        foreach ((string peerId, HeartbeatData data) in map) {
            if (FindChannel(peerId) is not { } channel) Log.Warn($"OnChannelHeartbeat: no channel found for entity {peerId}");
            else if (channel.Version == data.Version) channel.UpdateLastRecvTime();
            else Log.Warn($"heart mismatch {Ends(channel.ChannelAddr)}, version {channel.Version} <-> {data.Version}");
        }
    }

    public virtual void OnChannelSSConnected(ChannelSS channel, ChannelAddr channelAddr) =>
        Log.Info($"OnChannelSSConnected, {Ends(channelAddr)}, version: {channel.Version}");

    public virtual void OnChannelSSConnectFailed(ChannelAddr peer, ChannelAttachResponseStatus reason) => Log.Warn($"OnChannelSSConnectFailed, {Ends(peer)}");

    public virtual void OnChannelSSDisConnected(ChannelAddr channelAddr, ChannelClosedReason reason) =>
        Log.Info($"channel broken, {Ends(channelAddr)}, reason: {reason}");

    // Its end.

    /// <summary>The server that the peer was on doesn't have it any more.</summary>
    [RpcMethod(RpcKind.SERVER_ONLY)]
    public void OnChannelReset(string peerEntityId, string? version) {
        Log.Info($"on channel reset, peerEntityId: {peerEntityId}, version: {version}");
        if (string.IsNullOrEmpty(version)) Log.Error($"{this} on channel reset, invalid version");
        else if (_internalChannels == null) Log.Info($"{this} on channel reset, peer entity id: {peerEntityId}, version: {version}");
        else if (FindChannel(peerEntityId) is not { } channel) Log.Info($"{this} on channel reset, no channel found for {peerEntityId}");
        else if (channel.Version == version) channel.OnClosed(ChannelClosedReason.RESET);
        else Log.Info($"{this} on channel reset, channel version not matched, peer: {peerEntityId}, {channel.Version} vs {version}");
    }

    public void DetachChannel(Mailbox mailbox) {
        if (FindChannel(mailbox.Id) is { } channel) channel.Close();
        else Log.Error($"no channel found for entity id: {mailbox.Id}");
    }

    public void DetachChannel(string avatarId) {
        if (FindChannel(avatarId) is { } channel) channel.Close();
        else Log.Error($"no channel found for avatar id: {avatarId}");
    }

    /// <summary>Lets go of all channels. Left open, the peers keep their ends for the entity that takes this one's place.</summary>
    public void DetachChannels(bool bNeedClose) {
        ChannelSS[] channels = [.. _internalChannels?.Values ?? Enumerable.Empty<ChannelSS>()];
        foreach (ChannelSS channel in channels) {
            if (bNeedClose) channel.Close();
            GameServer.ChannelManager.RemoveChannelSS(channel);
        }
        _internalChannels = null;
    }
}
