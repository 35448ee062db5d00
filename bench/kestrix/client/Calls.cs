/*
 * Measures Kestrix calls between game and wire: a named call decoded and made, a position message,
 * calls on their way out, and the making of a client. Incoming data goes straight into an entity
 * or a client; outgoing calls run from a server proxy through a ProtobufChannel into Sink, which
 * counts frames in place of a network. Runtime.Start comes first in every bench.
 */
using System.Reflection;
using global::Kestrix.Client;
using global::Kestrix.Common;
using global::Kestrix.Common.Entity;
using global::Kestrix.Core;
using global::Kestrix.Logging;
using global::Kestrix.Net;
using global::Kestrix.Protocol;
using global::Kestrix.Rpc;
using MessagePack;

namespace Bench.Kestrix.Client;

/// <summary>What a call costs on its way out and in.</summary>
public static class Calls {
    sealed class Player(string? id) : ClientEntity(id) {
        public long Sum;

        /// <summary>
        /// With the arguments used below, each call adds 250 + 6 + 1 = 257; the sum shows that the
        /// call was really made.
        /// </summary>
        [RpcMethod(RpcKind.CLIENT_STUB)]
        public void Hit(int damage, string by, bool critical) => Sum += damage + by.Length + (critical ? 1 : 0);
    }

    /// <summary>Takes frames as fast as they come.</summary>
    sealed class Sink : IConnection {
        public int Taken;

        public void SetHandler(IConnectionHandler handler) { }

        public void SendAsync(byte[] data, int startIndex, int byteCount, bool pooled) {
            // A pooled array is handed over with the call; if it weren't given back, the pool
            // would have to allocate new ones and the counted bytes would rise.
            if (pooled) IOManager.ArrayPool.Return(data);
            // Volatile, as Wait may watch it from another thread. Reading and adding aren't one
            // step, so the count relies on one thread sending at a time.
            Volatile.Write(ref Taken, Taken + 1);
        }

        public void Abort() { }
    }

    [Bench("kestrix/client/calls-in", "a call by name with three arguments, decoded and made: beside the same written by hand for this one method")]
    public static void In(BenchReport report) {
        Runtime.Start();
        var player = new Player(null);
        // Three values one after the other with no array header, in the order of Hit's parameters,
        // which the reader by hand relies on too.
        byte[] arguments = MessagePackSerializer.Serialize(250)
            .Concat(MessagePackSerializer.Serialize("dragon"))
            .Concat(MessagePackSerializer.Serialize(true)).ToArray();
        var other = new Player(null);
        report.Compare("call", () => { player.CallEntityRpcMethod(RpcKind.CLIENT_STUB, "Hit", arguments, null); return player.Sum > 0; }, "by hand", () => {
            var reader = new MessagePackReader(arguments);
            other.Hit(reader.ReadInt32(), reader.ReadString()!, reader.ReadBoolean());
            return other.Sum > 0;
        });
        report.Allocated("call in", () => player.CallEntityRpcMethod(RpcKind.CLIENT_STUB, "Hit", arguments, null));
    }

    [Bench("kestrix/client/moves-in", "an entity is told where it stands now, the most frequent of all messages")]
    public static void Moves(BenchReport report) {
        Runtime.Start();
        GameClient client = new GameClient.Builder().Build();
        string id = client.CreateEntity("ClientArenaEntity", null, new byte[] { 0, 0x80 }, null)!.Id;
        var place = ByteString.CopyFrom([UpdateSysMessageId.POS_DIR, .. new byte[24]]);
        report.Allocated("move", () => client.SyncPropertiesToClient(id, 0, 8, place, ByteString.Empty));
        client.ShutdownChannelManager();
    }

    [Bench("kestrix/client/messages-out", "a typed game message and a named call, from the game to the frame on the wire")]
    public static void Out(BenchReport report) {
        Runtime.Start();
        var handler = new GateClientHandler(null!, null!);
        var channel = new ProtobufChannel(handler);
        var sink = new Sink();
        channel.SetConnection(sink);
        IServerProxy server = handler.GetOrNewServerProxy();
        byte[] body = new byte[100];
        // Spins until the count has moved, so a measured call includes its whole way to the sink.
        void Wait(int taken) {
            while (Volatile.Read(ref sink.Taken) == taken) Thread.SpinWait(10);
        }
        report.Allocated("game message of 100 bytes", () => {
            // Taken before the call: read later, it could already contain the frame, and Wait
            // would not see it change.
            int taken = sink.Taken;
            server.CallRpcMessage(258, body);
            Wait(taken);
        }, 1000);
        report.Allocated("named call with three arguments", () => {
            int taken = sink.Taken;
            server.Call("Hit", 250, "dragon", true);
            Wait(taken);
        }, 1000);
    }

    [Bench("kestrix/client/reconnect", "a new client, as a game makes one for each attempt to connect")]
    public static void Create(BenchReport report) {
        Runtime.Start();
        // The first client also looks for the entity classes, so one is made before the clock
        // starts.
        new GameClient.Builder().Build().ShutdownChannelManager();
        double again = report.Time(() => new GameClient.Builder().Build().ShutdownChannelManager());
        double scan = report.Time(() => AppDomain.CurrentDomain.GetAssemblies()
            .Where(assembly => assembly.IsDefined(typeof(EntityDefinitionAttribute)))
            .Sum(assembly => assembly.GetTypes().Count(type => type.IsSubclassOf(typeof(BaseEntity)))));
        report.Line($"a client: {BenchReport.Text(again)}; looking for entity classes, which only the first one does: {BenchReport.Text(scan)}");
    }
}
