/*
 * Runs game servers in one process and plays their cluster, gate and journal itself, while they
 * share one store and one set of services. Start makes a server and files it under its name.
 * ForwardEntityMessage finds the receiver by that name and delivers through IOManager, or puts the
 * delivery into Held. A test waits with PollUntil, and Dispose shuts the servers down.
 */
using Kestrix.Client;
using Kestrix.Common;
using Kestrix.Core;
using Kestrix.GameHost;
using Kestrix.Protocol;
using Kestrix.Tests.Runtime;

namespace GameHost.Tests;

/// <summary>Hosts in one process with one store, and a gate that takes calls from each to each.</summary>
sealed class TestCluster : IDisposable, ICluster, IGateProxy, IJournal {
    readonly Dictionary<string, GameServer> servers = [];

    public TestCluster() {
        GameClient.RegisterDefaultMessagePackFormatterResolver();
        Kestrix.Common.Internal.MessagePackInitializer.Initialize();
        // The servers are searched at each call, so those started later are found too.
        Services = new TestServices(id => servers.Values.Select(server => server.GetEntity(id)).FirstOrDefault(entity => entity != null));
    }

    public TestServices Services { get; }

    public RunningRuntime Runtime { get; } = new();
    public MemoryStore Store { get; } = new();

    /// <summary>One word for each record, with the version it is about.</summary>
    public List<string> Journal { get; } = [];

    public IEnumerable<GameServer> Servers => servers.Values;

    /// <summary>Who comes when a server asks for a client that another one had.</summary>
    public IClientProxy? NewClient { get; set; }

    /// <summary>Messages under way wait here as long as this isn't null.</summary>
    public Queue<Action>? Held { get; set; }

    /// <summary>
    /// The name is the address for messages, so servers running together need different ones.
    /// </summary>
    public GameServer Start(string name = "town") {
        var server = new GameServer {
            ServerName = name, ClusterId = 1, DatabaseName = "game",
            StoreImpl = Store, JournalImpl = this, ClusterImpl = this, MicroImpl = Services,
        };
        server.Initialize();
        server.Startup();
        // Filed only after Startup has returned; until then no message can be delivered to it.
        return servers[name] = server;
    }

    public void PollUntil(Func<bool> so) => Runtime.PollUntil(so);

    public void Dispose() {
        foreach (GameServer server in servers.Values) server.Shutdown();
        // Pending saves need the runtime to finish, so it is disposed only after each server has
        // none left.
        PollUntil(() => servers.Values.All(server => server.SavingEntityManager.PendingCount() == 0));
        Runtime.Dispose();
    }

    public void ForwardEntityMessage(ForwardEntityMessage message, Mailbox mailbox) {
        // The address travels inside the message as bytes, with the id turned from text to binary.
        // The mailbox must have both an id and a server name.
        var target = new EntityMailbox {
            EntityId = ByteString.CopyFrom(IdManager.StrToBin(mailbox.Id!)), ServerName = mailbox.ServerName!, ClusterId = mailbox.ClusterId,
        };
        message.EntityMailbox = ByteString.CopyFrom(target.ToByteArray());
        // The server is looked up on delivery, so a held message goes to whoever has the name by
        // then. An unknown name throws there and not here.
        Action deliver = () => servers[mailbox.ServerName!].OnForwardEntityMessage(message);
        if (Held != null) Held.Enqueue(deliver);
        else IOManager.Instance.ExecuteAsync(deliver);
    }

    string IGateProxy.GateId => "gate";
    string IGateProxy.PublicIp => "";
    int IGateProxy.Port => 0;
    bool IGateProxy.Connected => true;
    IGateHandler IGateProxy.Handler => throw new NotSupportedException();
    void IGateProxy.OnDisconencted() { }
    void IGateProxy.ChannelHeartBeat(ChannelHeartBeatMessage message) { }
    void IGateProxy.UpdateClientRoute(ByteString sessionId, string gameServerName) { }

    /// <summary>
    /// There is a single gate, this object, whatever id or number is asked for.
    /// </summary>
    IGateProxy ICluster.GetRandomGateProxy() => this;
    IGateProxy ICluster.GetGateProxy(string gateId) => this;
    List<IGateProxy> ICluster.GetRandomGateProxies(int n) => [this];
    IReadOnlyCollection<IGateProxy> ICluster.GetAllGateProxies() => [this];
    void ICluster.UpdateClientRoute(string gateId, byte[] binarySessionId, string gameServerName) { }
    /// <summary>
    /// Gives null if the test hasn't set NewClient, so it has to be set before a server asks for a
    /// client.
    /// </summary>
    IClientProxy ICluster.CreateClientProxy(string ip, int port, string gateId, ReadOnlySpan<byte> sessionId) => NewClient!;
    void ICluster.RemoveClientProxy(IClientProxy client) { }
    IHubProxy? ICluster.GetHubProxy(string hubId) => null;
    IHubProxy? ICluster.GetRandomHubProxy() => null;
    void ICluster.NotifyClusterManagerOnStart() { }
    void ICluster.NotifyClusterManagerCanBeClosed() { }

    /// <summary>
    /// Records are added at once, in the order of the calls: saving version 3 gives "save 3", and
    /// its acknowledgement "saved 3". The uuid is left out, so records of different entities can't
    /// be told apart.
    /// </summary>
    void IJournal.WriteBaseAsync(string uuid, long version, long term, string collection, byte[] propertyData) => Journal.Add($"base {version}");
    void IJournal.WriteBaseEndAsync(string uuid, long version, long term) => Journal.Add($"end {version}");
    void IJournal.WriteOperationAsync(string uuid, long version, long term, PropertyChangeSend change) => Journal.Add($"change {version}");
    void IJournal.WriteSaveAsync(string uuid, long version, long term) => Journal.Add($"save {version}");
    void IJournal.WriteSaveAckAsync(string uuid, long version, long term) => Journal.Add($"saved {version}");
    bool IJournal.InitializeJournal() => true;
    void IJournal.ShutdownJournal() { }
}
