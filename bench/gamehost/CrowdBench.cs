/*
 * Measures what movement costs a GameServer when players see each other. With builds the server,
 * one Square and the players, hands their number and a MoveAll action to the caller's measure, and
 * takes everything down afterwards. A move goes from ChangeTransform through the server to the
 * Gates of the players who see it, where the message is serialised and added to the static
 * Messages and Bytes. Run reads those counters after one round; RunSights uses the time alone.
 */
using System.Runtime.InteropServices;
using Kestrix.Common;
using Kestrix.Common.Network;
using Kestrix.Core;
using Kestrix.GameHost;
using Kestrix.Protocol;

namespace Bench.GameHost;

/// <summary>A thousand players in groups of fifty. Each moves twenty times a second, and all clients of its group are told.</summary>
public static class CrowdBench {
    /// <summary>
    /// The descriptions of the benches repeat these numbers in words and have to change with them.
    /// </summary>
    const int Groups = 20, GroupSize = 50, MovesPerSecond = 20;

    sealed class Player : ArenaEntity {
        readonly Gate client = new();

        public Player(string id) : base(id) => EnableAOIWatcher = true;

        public override IClientProxy GetClient() => client;
    }

    sealed class Square(string id) : BaseSpace(id);

    [Bench("gamehost/crowd", "1,000 players who see each other in groups of 50, 20 moves a second: the share of one core, and the bytes of a move")]
    public static void Run(BenchReport report) => With(Groups, GroupSize, (players, moveAll) => {
        // Messages may have been counted while the players came in, so the counters go back to 0
        // and then cover one round of moves.
        Gate.Messages = Gate.Bytes = 0;
        moveAll();
        // Whole-number division drops the fraction. At least one message must have arrived, as
        // Bytes / Messages throws on 0.
        report.Line($"a move is told to {Gate.Messages / players} clients, with {Gate.Bytes / Gate.Messages} bytes each");
        // A round of 5 ms at 20 rounds a second gives 0.1, which is printed as 10.0%.
        report.Line($"{report.Time(moveAll) * MovesPerSecond:0.0%} of one core");
        report.Allocated("all move once", moveAll);
    });

    [Bench("gamehost/sight-of-others", "One player who moves 20 times a second in sight of 10, 50 and 300 others: the share of one core")]
    public static void RunSights(BenchReport report) {
        // The mover is the extra one in others + 1. All players move in a round, so dividing by
        // players leaves the cost of one mover: 51 players in 5.1 ms at 20 moves a second come to
        // 0.2%.
        foreach (int others in (int[])[10, 50, 300])
            With(1, others + 1, (players, moveAll) => report.Line($"{others,3} others: {report.Time(moveAll) * MovesPerSecond / players:0.000%}"));
    }

    /// <summary>
    /// The entities are destroyed as soon as measure returns, so it has to finish its work with
    /// moveAll before that.
    /// </summary>
    static void With(int groups, int groupSize, Action<int, Action> measure) {
        Bench.Kestrix.Client.Runtime.Start();
        var server = new GameServer();
        T Make<T>(T entity) where T : ServerEntity {
            entity.SetGameServer(server);
            server.EntityManager.AddEntity(entity.Id, entity);
            entity.PutPropertiesFromMemory(null, null);
            return entity;
        }
        Square square = Make(new Square("square"));
        // The fixed seed puts the players at the same places in every run, which keeps results
        // comparable.
        var random = new Random(5);
        Player[] players = [.. Enumerable.Range(0, groups * groupSize).Select(_ => Make(new Player(IdManager.GenerateId())))];
        for (int i = 0; i < players.Length; i++) {
            // Integer division picks the group: player 73 is in group 1, at X 100 to 119. Two
            // players of a group are at most 19 apart on an axis, about 26.9 in all, which the
            // radius of 30 below covers. Neighbouring groups are at least 81 apart and so out of
            // sight.
            square.Enter(players[i], 100 * (i / groupSize) + random.Next(20), 0, random.Next(20), 0, 0, 0);
            players[i].AddAOI("primary", 30);
            players[i].OnClientAttachedInternal();
        }
        float step = 0.1f;
        void MoveAll() {
            // Turns about in each call, -0.1 first and then +0.1, so that players stay around
            // their places and the groups hold together however many rounds are timed.
            step = -step;
            foreach (Player player in players) player.ChangeTransform(player.Position.X + step, 0, player.Position.Z, 0, 0, 0);
        }
        measure(players.Length, MoveAll);
        // Players go before the square that they entered, and the channels are shut down last.
        foreach (Player player in players) player.Destroy(false);
        square.Destroy(false);
        server.ChannelManager.Shutdown();
    }

    /// <summary>Writes each message as a gate gets it, and drops it.</summary>
    sealed class Gate : IClientProxy {
        /// <summary>
        /// Shared by all gates and filled anew for each message, so one message has to be finished
        /// before the next begins. A message above 1,024 bytes makes AsSpan throw.
        /// </summary>
        static readonly byte[] owner = new byte[64], frame = new byte[1024];
        static readonly ByteString ownerId = new(), propertyName = new();
        static readonly PropertySyncClientMessage message = new();

        public static long Messages, Bytes;

        public void SyncArenaRawMessageToClient(string ownerEntityId, byte opType, ReadOnlyMemory<byte> data) {
            MemoryMarshal.TryGetArray(data, out ArraySegment<byte> name);
            message.Ownerid = ByteString.AttachPooledBytes(ownerId, new ArraySegment<byte>(owner, 0, IdManager.StrToBin(ownerEntityId, owner, 0)));
            message.Optype = opType;
            message.Propertyid = 0;
            message.Name = ByteString.AttachPooledBytes(propertyName, name);
            // The size comes first, because the span given to WriteTo is cut to exactly that
            // length.
            int size = message.CalculateSize();
            message.WriteTo(frame.AsSpan(0, size));
            Messages++;
            Bytes += size;
        }

        /// <summary>
        /// This method and the next two take their calls silently and leave the counters alone.
        /// Those below that throw make it plain when a bench reaches them.
        /// </summary>
        public void CreateClientEntity(string typeName, string entityId, ReadOnlySpan<byte> properties) { }
        public void SyncArenaRpcToClient(string ownerEntityId, string methodName, byte opType, ReadOnlyMemory<byte> data) { }
        public void SyncPropertiesToClient(string ownerEntityId, uint propertyId, byte opType, ReadOnlyMemory<byte> propertyData) { }
        public IAvatarEntity? Owner { get; set; }
        public string Ip => "";
        public int Port => 0;
        public string SessionId => "";
        public string GateId => "";
        public IGateHandler GateHandler => throw new NotSupportedException();
        public ByteString BinarySessionId => ByteString.Empty;
        public void Call<TArguments>(string name, TArguments arguments) where TArguments : struct, IRpcArguments => throw new NotSupportedException();
        public void CallRpcMessage(uint msgId, ReadOnlySpan<byte> msg) => throw new NotSupportedException();
        public void LoseConnection() => throw new NotSupportedException();
        public void CreateChannelEntity(string typeName, string entityId, ReadOnlySpan<byte> properties, ByteString reconnectInfo, ChannelSC channel) =>
            throw new NotSupportedException();
        public void NotifyClientBindAvatar(string username, LoginInfo loginInfo) => throw new NotSupportedException();
        public void NotifyClientBindAccount(string username, LoginInfo loginInfo) => throw new NotSupportedException();
        public void NotifyClientBindSoul(SoulInfo soulInfo) => throw new NotSupportedException();
        public void NotifyGateDisconnect(DisconnectClientReason reason, byte[]? customData) => throw new NotSupportedException();
        public void Invoke(string name, params object?[] args) => throw new NotSupportedException();
        public void SetFilterKvs(Dictionary<string, object?> values) => throw new NotSupportedException();
        public void UnsetFilterKeys(IReadOnlyCollection<string> keys) => throw new NotSupportedException();
    }
}
