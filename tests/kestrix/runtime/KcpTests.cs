using Kestrix.Platform;

namespace Kestrix.Tests.Runtime;

/// <summary>The protocol alone, over a network and a clock of the test's own.</summary>
public class KcpTests {
    /// <summary>Two ends; datagrams between them are lost, doubled and delayed, so also swapped.</summary>
    sealed class Link {
        readonly PriorityQueue<(int To, byte[] Datagram), long> onTheWay = new();
        readonly Random random;
        readonly int loss, delay;
        public readonly Kcp[] Ends = new Kcp[2];
        public readonly MemoryStream[] Received = [new(), new()];
        public readonly bool[] Reads = [true, true];
        public uint Now;
        public int Datagrams;

        public Link(int seed, int lossPercent, int delay) {
            (random, loss, this.delay) = (new Random(seed), lossPercent, delay);
            // Late enough that the clock wraps on the way.
            Now = uint.MaxValue - 500;
            for (int i = 0; i < 2; i++) {
                int to = 1 - i;
                Ends[i] = new Kcp(0x80, 996, 64, 64, 10, 2, datagram => Put(to, datagram.ToArray()));
            }
        }

        long time;

        void Put(int to, byte[] datagram) {
            Datagrams++;
            Assert.InRange(datagram.Length, 24, 996);
            for (int copies = random.Next(100) < loss ? 0 : random.Next(50) == 0 ? 2 : 1; copies > 0; copies--) {
                onTheWay.Enqueue((to, datagram), time + random.Next(delay / 2, delay + 1));
            }
        }

        public void Step() {
            time++;
            Now++;
            while (onTheWay.TryPeek(out (int To, byte[] Datagram) next, out long when) && when <= time) {
                onTheWay.Dequeue();
                Assert.True(Ends[next.To].Input(next.Datagram, Now));
            }
            for (int i = 0; i < 2; i++) {
                while (Reads[i] && Ends[i].TryReceive(out ArraySegment<byte> data)) Received[i].Write(data);
                if (Now % 10 == 0) Ends[i].Update(Now);
            }
        }
    }

    [Theory]
    [InlineData(0, 1)]
    [InlineData(5, 20)]
    [InlineData(20, 150)]
    [InlineData(60, 10)]
    public void Both_streams_arrive_whole(int lossPercent, int delay) {
        var link = new Link(lossPercent, lossPercent, delay);
        var random = new Random(1);
        MemoryStream[] sent = [new(), new()];
        for (int step = 0; step < 200_000 && (step < 2000 || link.Ends.Any(end => end.WaitingToSend > 0)); step++) {
            for (int i = 0; step < 2000 && i < 2; i++) {
                var bytes = new byte[random.Next(20) == 0 ? random.Next(5000) : random.Next(100)];
                random.NextBytes(bytes);
                sent[i].Write(bytes);
                link.Ends[i].Send(bytes);
                if (random.Next(3) == 0) link.Ends[i].Flush(link.Now);
            }
            link.Step();
        }
        Assert.Equal(sent[0].ToArray(), link.Received[1].ToArray());
        Assert.Equal(sent[1].ToArray(), link.Received[0].ToArray());
        if (lossPercent == 0) Assert.InRange(link.Datagrams, 1, 12_000);
    }

    [Fact]
    public void A_reader_that_pauses_stops_the_sender_and_starts_it_again() {
        var link = new Link(3, 30, 5);
        link.Reads[1] = false;
        var bytes = new byte[500_000];
        new Random(2).NextBytes(bytes);
        link.Ends[0].Send(bytes);
        for (int i = 0; i < 3000; i++) link.Step();
        int waiting = link.Ends[0].WaitingToSend;
        Assert.InRange(waiting, bytes.Length / 972 - 128, bytes.Length / 972 - 60);
        int before = link.Datagrams;
        for (int i = 0; i < 3000; i++) link.Step();
        Assert.Equal(waiting, link.Ends[0].WaitingToSend);
        Assert.InRange(link.Datagrams - before, 0, 60);

        link.Reads[1] = true;
        for (int i = 0; i < 100_000 && link.Ends[0].WaitingToSend > 0; i++) link.Step();
        Assert.Equal(bytes, link.Received[1].ToArray());
    }

    [Fact]
    public void An_overtaken_segment_is_repeated_at_once() {
        var sent = new List<byte[]>();
        var sender = new Kcp(0x80, 996, 64, 64, 10, 2, datagram => sent.Add(datagram.ToArray()));
        var receiver = new Kcp(0x80, 996, 64, 64, 10, 2, datagram => sender.Input(datagram, 1000));
        for (byte i = 0; i < 4; i++) {
            sender.Send([i]);
            sender.Flush(1000);
        }
        foreach (int arrived in (int[])[1, 2]) receiver.Input(sent[arrived], 1000);
        receiver.Flush(1000);
        sender.Flush(1000);
        Assert.Equal(5, sent.Count);
        Assert.Equal(sent[0], sent[4]);
    }
}
