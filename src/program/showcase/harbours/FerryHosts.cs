/*
 * Runs two game servers side by side and stands in for the network between them, being both their
 * cluster and their gate. The constructor opens both, settles a quay and a keeper in each, and
 * then gives these the mailboxes of their counterparts. Later calls between the hosts come in
 * through the gate's methods, which pick the target by server name and pass the message on through
 * IOManager. Update has to be called for time to go on, and Close shuts both down.
 */
using Kestrix.Common;
using Kestrix.Core;
using Kestrix.GameHost;
using Kestrix.GameHost.Fake;
using Kestrix.Protocol;
using MongoDB.Bson;

namespace Client.Showcase;

/// <summary>Two hosts in this process, with one store, and a gate that brings calls from each to each.</summary>
sealed class FerryHosts : ICluster, IGateProxy {
    readonly Dictionary<string, GameServer> hosts = [];
    IStore? store;

    public FerryHosts(Action<string> say) {
        // Made before the hosts are opened, because Open hands it to them. The search runs when it
        // is called, so it also finds entities in hosts added later.
        Services = new(id => hosts.Values.FirstOrDefault(host => host.GetEntity(id) != null));
        (GameServer west, GameServer east) = (Open("west"), Open("east"));
        // The first Open has set the store by now. Both hosts use it, so one document is enough.
        store!.DbInsertOneDoc(west.CommonDatabaseName, GlobalConst.GLOBALID_COLLECTION,
            new BsonDocument { { "_id", "uid" }, { "value", 100 } }, null, null, null);
        (FerryQuay quay, FerryKeeper keeper) = Settle(west, "West", -10, say);
        (FerryQuay other, FerryKeeper neighbour) = Settle(east, "East", 10, say);
        (quay.Neighbour, keeper.Neighbour) = (other.GetMailbox(), neighbour.GetMailbox());
        (other.Neighbour, neighbour.Neighbour) = (quay.GetMailbox(), keeper.GetMailbox());
    }

    public FerryServices Services { get; }
    public GameServer First => hosts["west"];
    public GameServer this[string name] => hosts[name];

    GameServer Open(string name) {
        // The first host's own store is kept and given to the second too, which is how they come
        // to share one.
        GameServer host = HostAPI.CreateFakeServer(new GameServerOptions { DisableFakeServerNoise = true }).Server.GameServer;
        (host.ServerName, host.StoreImpl, host.ClusterImpl, host.MicroImpl) = (name, store ??= host.StoreImpl, this, Services);
        host.EntityFactory.Use("Avatar", typeof(Ferry)); // the sample game has figures of its own
        // Comes after the store, the cluster, the services and the entity type are set, so that
        // the host starts with these and not with its own.
        host.Startup();
        return hosts[name] = host;
    }

    static (FerryQuay, FerryKeeper) Settle(GameServer host, string name, float berth, Action<string> say) {
        var quay = host.CreateEntity<FerryQuay>(nameof(FerryQuay), $"{name} quay");
        quay.Berth = berth;
        var keeper = host.CreateEntity<FerryKeeper>(nameof(FerryKeeper), $"{name} keeper");
        keeper.Said = say;
        // The keeper enters the quay before its range of sight is added, the same order as in
        // Ferry.Land.
        quay.Enter(keeper, berth, 0, 0, 0, 0, 0);
        keeper.AddAOI("primary", 16);
        return (quay, keeper);
    }

    public void Update(float seconds) {
        foreach (GameServer host in hosts.Values) host.Update(seconds);
    }

    public void Close() {
        foreach (GameServer host in hosts.Values) host.Shutdown();
    }

    // ---- the gate

    void IGateProxy.ForwardEntityMessage(ForwardEntityMessage message, Mailbox mailbox) {
        // The target is written into the message itself as bytes, since the receiving host gets
        // nothing but the message.
        message.EntityMailbox = new EntityMailbox {
            EntityId = ByteString.CopyFrom(IdManager.StrToBin(mailbox.Id!)), ServerName = mailbox.ServerName!, ClusterId = mailbox.ClusterId
        }.ToByteString();
        // The name has to be one of the two that were opened. The host is looked up when the
        // action runs.
        IOManager.Instance.ExecuteAsync(() => hosts[mailbox.ServerName!].OnForwardEntityMessage(message));
    }

    /// <summary>Each host gets the signs of life for its own.</summary>
    void IGateProxy.ChannelHeartBeat(ChannelHeartBeatMessage message) {
        // The server name is read out of the packed mailboxes. Two for west and one for east make
        // two messages, with two targets and one, and the same parameters in both.
        var byHost = message.EntityMailboxes.GroupBy(static mailbox => EntityMailbox.Parser.ParseFrom(mailbox.Span).ServerName);
        foreach (IGrouping<string, ByteString> targets in byHost) {
            var beat = new ChannelHeartBeatMessage { Parameters = message.Parameters };
            foreach (ByteString target in targets) beat.EntityMailboxes.Add(target);
            IOManager.Instance.ExecuteAsync(() => hosts[targets.Key].OnChannelHeartbeat(beat));
        }
    }

    string IGateProxy.GateId => "gate";
    string IGateProxy.PublicIp => "";
    int IGateProxy.Port => 0;
    bool IGateProxy.Connected => true;
    IGateHandler IGateProxy.Handler => throw new NotSupportedException();
    void IGateProxy.OnDisconencted() { }
    void IGateProxy.UpdateClientRoute(ByteString sessionId, string gameServerName) { }

    /// <summary>
    /// There is one gate, so whatever is asked for, by chance or by id, the answer is this object.
    /// </summary>
    IGateProxy ICluster.GetRandomGateProxy() => this;
    IGateProxy ICluster.GetGateProxy(string gateId) => this;
    List<IGateProxy> ICluster.GetRandomGateProxies(int n) => [this];
    IReadOnlyCollection<IGateProxy> ICluster.GetAllGateProxies() => [this];
    void ICluster.UpdateClientRoute(string gateId, byte[] binarySessionId, string gameServerName) { }
    IClientProxy ICluster.CreateClientProxy(string ip, int port, string gateId, ReadOnlySpan<byte> sessionId) => throw new NotSupportedException();
    void ICluster.RemoveClientProxy(IClientProxy client) { }
    IHubProxy? ICluster.GetHubProxy(string hubId) => null;
    IHubProxy? ICluster.GetRandomHubProxy() => null;
    void ICluster.NotifyClusterManagerOnStart() { }
    void ICluster.NotifyClusterManagerCanBeClosed() { }
}
