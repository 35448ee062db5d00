/*
 * Measures the reliable links at 0, 5 and 20 percent loss, first for throughput and then for
 * latency at a steady rate. A fresh link is opened for each pair of transport and loss and
 * disposed after its figure. In both measurements the calling thread sends while the link's
 * receiving thread counts or timestamps what arrives, and an opening stretch is left out of the
 * result.
 */
using System.Diagnostics;
using System.Runtime.InteropServices;

namespace Bench.Kestrix.Runtime;

public static class ReliableUdp {
    const int MessageSize = 1000;
    const int SmallSize = 64;

    static readonly (string Name, Func<int, IReliableLink> Open)[] links = [
        ("ours", loss => new KcpLink(loss)),
        ("LiteNetLib", loss => new LiteNetLink(loss, 15)),
        ("LiteNetLib, updated every ms", loss => new LiteNetLink(loss, 1)),
    ];

    [Bench("kestrix/udp/throughput", "reliable messages of 1000 bytes over UDP that loses datagrams, as fast as they go")]
    public static void Throughput(BenchReport report) {
        foreach (int loss in (int[])[0, 5, 20]) {
            foreach ((string name, Func<int, IReliableLink> open) in links) report.Line($"{loss,2} % lost, {name}: {MegabytesPerSecond(open, loss):0.0} MB/s");
        }
    }

    static double MegabytesPerSecond(Func<int, IReliableLink> open, int loss) {
        using IReliableLink link = open(loss);
        long received = 0, sent = 0;
        // The receiving thread alone writes this counter, so a plain addition is enough; the
        // volatile write lets the sending thread see it.
        link.Received = data => Volatile.Write(ref received, received + data.Length);
        var message = new byte[MessageSize];
        long start = 0, before = 0;
        for (var clock = Stopwatch.StartNew(); clock.ElapsedMilliseconds < 2500;) {
            // After half a second of warming up, the clock and the count of bytes are taken
            // together. A start of zero means that this has not happened yet.
            if (start == 0 && clock.ElapsedMilliseconds >= 500) (start, before) = (Stopwatch.GetTimestamp(), Volatile.Read(ref received));
            // Lets at most about 1000 messages be under way. Without the limit the loop would fill
            // the sender's queue far faster than the link can empty it.
            if (sent - Volatile.Read(ref received) > 1_000_000) {
                Thread.Sleep(0);
                continue;
            }
            link.Send(message);
            sent += MessageSize;
        }
        // Counts what arrived, not what was sent: 100,000,000 bytes in two seconds give 50.0 MB/s.
        return (Volatile.Read(ref received) - before) / Stopwatch.GetElapsedTime(start).TotalSeconds / 1e6;
    }

    [Bench("kestrix/udp/latency", "a thousand reliable messages of 64 bytes a second over UDP that loses datagrams: how long they take, and how many bytes on the wire")]
    public static void Latency(BenchReport report) {
        foreach (int loss in (int[])[0, 5, 20]) {
            foreach ((string name, Func<int, IReliableLink> open) in links) {
                double[] times = Latencies(open, loss, out double bytes);
                // Of 4000 sorted times these are the entries at index 2000 and 3960.
                report.Line($"{loss,2} % lost, {name}: half within {BenchReport.Text(times[times.Length / 2])}, "
                    + $"99 % within {BenchReport.Text(times[times.Length * 99 / 100])}; {bytes:0} bytes for each");
            }
        }
    }

    static double[] Latencies(Func<int, IReliableLink> open, int loss, out double bytes) {
        const int warm = 500, count = 4000;
        using IReliableLink link = open(loss);
        var times = new double[warm + count];
        int arrived = 0, filled = 0;
        var collected = new byte[SmallSize];
        using var all = new ManualResetEventSlim();
        link.Received = data => {
            // Cuts the stream back into messages of 64 bytes. A piece of 100 bytes completes one
            // message and leaves 36 bytes in collected; the next piece then adds its first 28 and
            // completes another.
            while (!data.IsEmpty) {
                int take = Math.Min(SmallSize - filled, data.Length);
                data[..take].CopyTo(collected.AsSpan(filled));
                data = data[take..];
                filled = (filled + take) % SmallSize;
                if (filled != 0) continue;
                // The first eight bytes hold the sender's timestamp, which is comparable because
                // both ends run in one process.
                times[arrived++] = Stopwatch.GetElapsedTime(MemoryMarshal.Read<long>(collected)).TotalSeconds;
                if (arrived == times.Length) all.Set();
            }
        };
        var message = new byte[SmallSize];
        long start = Stopwatch.GetTimestamp(), before = link.WireBytes;
        // Message i is due i milliseconds after the start. If the loop falls behind, it sends
        // without waiting until it has caught up.
        for (int i = 0; i < times.Length; i++) {
            while (Stopwatch.GetElapsedTime(start).TotalMilliseconds < i) Thread.Sleep(0);
            // Stamped just before Send, so time spent queued inside the link counts.
            MemoryMarshal.Write(message, Stopwatch.GetTimestamp());
            link.Send(message);
        }
        if (!all.Wait(20_000)) throw new TimeoutException($"only {arrived} messages arrived");
        // Averages over all 4500 messages, warm-up included, with acknowledgements and resends in
        // both directions.
        bytes = (link.WireBytes - before) / (double)times.Length;
        double[] measured = times[warm..];
        Array.Sort(measured);
        return measured;
    }
}
