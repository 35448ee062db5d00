/*
 * Sends channel heartbeats by two routes: those for avatars as a service call, those for server
 * entities through a proxy picked at random, a gate for this cluster and a hub for the others.
 */
using Kestrix.Common;
using Kestrix.Common.Micro;
using Kestrix.Common.Network;
using Kestrix.Logging;

namespace Kestrix.GameHost;

/// <summary>Tells other servers which channels of this one are in use, all of them at once.</summary>
sealed class GameServerHeartbeatSender(GameServer gameServer) : IHeartbeatSender {
    public void SendAvatarHeartbeat(AvatarChannelHeartbeatRequest request) {
        if (request.HeartbeatMap == null) {
            Log.Error("HeartbeatMap is null");
            return;
        }
        // The map's keys go along as routing hints.
        gameServer.CallServiceExt(ServiceNames.AVATAR_SERVICE, "SendAvatarChannelHeartbeat", request, null, null,
            new RouteOptions { Hints = [.. request.HeartbeatMap.Keys] });
    }

    public void SendServerEntityHeartbeat(ServerChannelHeartbeatRequest request) {
        // Null and an empty map both end here, so beats has at least one entry below.
        if (request.HeartbeatMap is not { Count: > 0 } beats) {
            Log.Warn($"unexpected heartbeat request: {request}");
            return;
        }
        // A lookup gives an empty group for a missing key. In cluster 3, mailboxes of clusters 3,
        // 3 and 5 make two beats for the gate and one for the hub.
        ILookup<bool, KeyValuePair<Mailbox, Dictionary<string, HeartbeatData>>> byCluster = beats.ToLookup(beat => beat.Key.ClusterId == gameServer.ClusterId);
        if (byCluster[true].Any()) {
            // Without a gate these beats are dropped with a warning, and the hub's share still
            // goes out.
            if (gameServer.ClusterImpl.GetRandomGateProxy() is { } gate) gate.ChannelHeartBeat(Pack(byCluster[true]));
            else Log.Warn("no gate-proxy found...");
        }
        if (byCluster[false].Any()) {
            if (gameServer.ClusterImpl.GetRandomHubProxy() is { } hub) hub.ChannelHeartBeat(Pack(byCluster[false]));
            else Log.Warn("no hub-proxy found...");
        }
    }

    static Protocol.ChannelHeartBeatMessage Pack(IEnumerable<KeyValuePair<Mailbox, Dictionary<string, HeartbeatData>>> beats) =>
        Utils.CreateChannelHeartBeatMessage(new ServerChannelHeartbeatRequest { HeartbeatMap = new(beats) });
}
