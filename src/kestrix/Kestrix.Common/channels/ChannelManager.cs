/*
 * Keeps the channels of one process side in three collections: client ends by handle, server ends
 * by session, and channels between servers in a set. Start runs a timer that calls KeepAlive, and
 * the first channel between servers adds a faster one that calls Tick. Both work on the set alone;
 * KeepAlive sorts out channels that are silent, stuck or idle, gathers heartbeats for the rest and
 * closes the former at the end. Shutdown stops the timers but leaves the collections as they are,
 * and Start may follow it.
 */
using System.Diagnostics;
using Kestrix.Base;
using Kestrix.Core;
using Kestrix.Logging;
using Kestrix.Protocol;

namespace Kestrix.Common.Network;

/// <summary>Makes and finds the channels of one client or server, and closes those between servers that have fallen silent.</summary>
public sealed class ChannelManager {
    public const int KEEPALIVE_CHECK_INTERVAL_SECONDS = 2;
    public const int RELIABLEQUEUE_TICK_INTERNAL = 10;

    readonly Dictionary<uint, ChannelCS> _channelCSMap = [];
    /// <summary>
    /// The keys are ByteString because it compares by content; two byte arrays with the same
    /// session id would count as different keys.
    /// </summary>
    readonly Dictionary<ByteString, ChannelSC> _channelSCMap = [];
    readonly HashSet<ChannelSS> _channelSSGroup = [];
    readonly IHeartbeatSender? _heartbeatSender;
    uint _channelGenId;
    /// <summary>
    /// 0 means that no timer runs. Start, Shutdown and CreateChannelSS all rely on this.
    /// </summary>
    ulong _keepAliveTimerId;
    ulong _tickTimerId; // runs from the first channel between servers on; a client has none

    internal long lastPass; // of the monotonic clock

    public ChannelManager(IHeartbeatSender? heartbeatSender) {
        _heartbeatSender = heartbeatSender;
        Start();
    }

    /// <summary>Also after a shutdown, when its client or server begins again.</summary>
    internal void Start() {
        if (_keepAliveTimerId != 0) return;
        // Set anew so that the first pass after a restart measures from here and not from the last
        // pass before the shutdown.
        lastPass = Stopwatch.GetTimestamp();
        _keepAliveTimerId = TimerManager.Instance.AddRepeatTimer(TimeSpan.FromSeconds(KEEPALIVE_CHECK_INTERVAL_SECONDS), _ => KeepAlive());
    }

    /// <summary>
    /// Shared by all managers. It is 0 until set, which turns the idle check off.
    /// </summary>
    internal static uint MaxIdleSeconds { get; private set; }

    /// <summary>For the channels that are made from now on.</summary>
    public static void SetChannelMaxIdleSeconds(uint maxIdleSeconds) => MaxIdleSeconds = maxIdleSeconds;

    public ChannelCS CreateChannelCS(long id, int mode) {
        var channel = new ChannelCS(++_channelGenId, id, mode);
        _channelCSMap[channel.HandleId] = channel;
        return channel;
    }

    public ChannelCS? GetChannelCS(uint handleId) => _channelCSMap.GetValueOrDefault(handleId);

    public void RemoveChannelCS(uint handleId) {
        if (!_channelCSMap.Remove(handleId)) Log.Error($"channel manager remove channel fail, channel {handleId} is not found");
    }

    /// <summary>Nobody finds the channel before it has been attached to a client's session.</summary>
    public ChannelSC CreateChannelSC(BaseEntity entity) => new(this, NewId(), BaseChannel.MODE_UNRELIABLE, entity);

    public void AddChannelSC(byte[] sessionId, ChannelSC channel) {
        // For a session id that is already present the earlier channel stays and the new one is
        // not entered.
        if (!_channelSCMap.TryAdd(ByteString.CopyFrom(sessionId), channel)) Log.Error($"ChannelSC map already contains key: {Convert.ToHexString(sessionId)}");
    }

    public ChannelSC? GetChannelSC(byte[] sessionId) => _channelSCMap.GetValueOrDefault(ByteString.CopyFrom(sessionId));

    public void RemoveChannelSC(byte[] sessionId) => _channelSCMap.Remove(ByteString.CopyFrom(sessionId));

    public ChannelSS CreateChannelSS(
        string? version, ChannelAddr peer, BaseEntity entity, Mailbox mailbox, IChannelMessageSender? sender, ReliableQueue? reliableQueue) {
        var channel = new ChannelSS(version, NewId(), BaseChannel.MODE_RELIABLE, peer, entity, mailbox, sender, reliableQueue);
        // The channel is under watch from now on, even while it is still connecting: more than 20
        // seconds without a received message end it.
        _channelSSGroup.Add(channel);
        // Not while the manager is shut down, when the keepalive timer is 0.
        if (_tickTimerId == 0 && _keepAliveTimerId != 0)
            _tickTimerId = TimerManager.Instance.AddRepeatTimer(TimeSpan.FromMilliseconds(RELIABLEQUEUE_TICK_INTERNAL), _ => Tick());
        return channel;
    }

    public void RemoveChannelSS(ChannelSS chan) => _channelSSGroup.Remove(chan);

    /// <summary>
    /// The upper bound is excluded, so ids run from 1 to 9,999,999.
    /// </summary>
    static long NewId() => Random.Shared.Next(1, 10_000_000);

    /// <summary>Every two seconds: signs of life for the channels that need them, an end for those that gave none.</summary>
    public void KeepAlive() {
        // While the program stood still nobody could say anything: all have a new period.
        if (Stopwatch.GetElapsedTime(lastPass).TotalSeconds > 2 * KEEPALIVE_CHECK_INTERVAL_SECONDS)
            foreach (ChannelSS channel in _channelSSGroup) channel.Renew();
        // The next pass measures from here. A gap of 2 seconds is normal; one of 5 is more than 2
        // * 2 = 4 and renews all channels before they are judged.
        lastPass = Stopwatch.GetTimestamp();
        List<(ChannelSS Channel, ChannelClosedReason Reason)> closing = [];
        var avatars = new AvatarChannelHeartbeatRequest { HeartbeatMap = [] };
        var servers = new ServerChannelHeartbeatRequest { HeartbeatMap = [] };
        // A sign of life that can't be sent keeps no dead channel open.
        foreach (ChannelSS channel in _channelSSGroup.ToArray()) {
            // The first match wins: a channel silent for 21 seconds that also has an open gap
            // closes with HEAT_BEAT_TIMEOUT, not OUT_OF_ORDER.
            ChannelClosedReason reason = !channel.IsAlive() ? ChannelClosedReason.HEAT_BEAT_TIMEOUT
                : channel.IsRecvTimeout() ? ChannelClosedReason.OUT_OF_ORDER
                : channel.IsIdle() ? ChannelClosedReason.IDLE
                : ChannelClosedReason.NONE;
            if (reason != ChannelClosedReason.NONE) closing.Add((channel, reason));
            else if (channel.NeedHeartBeat()) Calls.Safely(() => Beat(channel, avatars.HeartbeatMap, servers.HeartbeatMap));
        }
        // Closing channels leave the set before any of their handlers run. OnClosed comes last,
        // from a separate list, so a handler may add or remove channels without disturbing this
        // pass.
        foreach ((ChannelSS channel, _) in closing) _channelSSGroup.Remove(channel);
        if (avatars.HeartbeatMap.Count > 0) Calls.Safely(() => _heartbeatSender?.SendAvatarHeartbeat(avatars));
        if (servers.HeartbeatMap.Count > 0) Calls.Safely(() => _heartbeatSender?.SendServerEntityHeartbeat(servers));
        foreach ((ChannelSS channel, ChannelClosedReason reason) in closing) channel.OnClosed(reason);
    }

    static void Beat(
        ChannelSS channel, Dictionary<string, Dictionary<string, HeartbeatData>> avatars, Dictionary<Mailbox, Dictionary<string, HeartbeatData>> servers) {
        ChannelAddr peer = channel.ChannelAddr;
        // When the peer has the owner's own id, the sign of life goes over the channel itself.
        // Otherwise it joins a batch, by the server's mailbox if the peer has one, else by avatar
        // id.
        if (peer.Id == channel.OwnerId) {
            channel.SendHeartBeat();
            return;
        }
        Dictionary<string, HeartbeatData> beats = peer.Peer is { } server ? For(servers, server) : For(avatars, peer.AvatarId ?? "");
        // One entry for each owner and peer: owner "A" with the server mailbox M ends up in
        // servers[M]["A"].
        beats[channel.OwnerId] = new HeartbeatData { Version = channel.Version, Mailbox = channel.Mailbox };
    }

    static Dictionary<string, HeartbeatData> For<TKey>(Dictionary<TKey, Dictionary<string, HeartbeatData>> peers, TKey peer) where TKey : notnull =>
        peers.TryGetValue(peer, out Dictionary<string, HeartbeatData>? beats) ? beats : peers[peer] = [];

    public void Tick() {
        // This walks the live set, not a copy as KeepAlive does, so a channel's Tick must not add
        // channels.
        foreach (ChannelSS channel in _channelSSGroup) channel.Tick();
    }

    public void Shutdown() {
        if (_keepAliveTimerId == 0) return;
        TimerManager.Instance.RemoveTimer(_keepAliveTimerId);
        if (_tickTimerId != 0) TimerManager.Instance.RemoveTimer(_tickTimerId);
        _keepAliveTimerId = _tickTimerId = 0;
        Log.Info("Shutdown ChannelManager");
    }
}
