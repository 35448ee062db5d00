using System.Diagnostics;
using Kestrix.Core;
using Kestrix.Protocol;
using Kestrix.Rpc;

namespace Gate;

/// <summary>Numbered messages of random sizes and contents that go to the gate and must come back in order, whole and unchanged.</summary>
sealed class Trade(int count) {
    const int LargestBody = 2000;

    readonly long start = Stopwatch.GetTimestamp();
    TimeSpan time;

    public int Returned { get; private set; }

    public int Wrong { get; private set; }

    public long Bytes { get; private set; }

    public bool IsDone => Returned == count;

    /// <summary>The way a game sends: message, byte string and buffer come from their pools and go back there.</summary>
    public void Send(ProtobufChannel channel) {
        for (int i = 0; i < count; i++) {
            byte[] buffer = IOManager.ArrayPool.Rent(LargestBody + 4);
            EntityMessage message = EntityMessage.PoolNew();
            message.Index = i; // nothing else that a gate says has one
            message.Parameters = ByteString.AttachPooledBytes(
                ObjectPoolManager.Instance.GetObjectPool<ByteString>().Get(), new ArraySegment<byte>(buffer, 0, Fill(i, buffer)));
            channel.CallRpcMethod(4, message, buffer);
        }
    }

    public void Receive(EntityMessage message) {
        if (!message.HasIndex) return;
        var expected = new byte[LargestBody + 4];
        int length = Fill(Returned++, expected);
        if (message.Index != Returned - 1 || !message.Parameters.Span.SequenceEqual(expected.AsSpan(0, length))) Wrong++;
        Bytes += length;
        time = Stopwatch.GetElapsedTime(start);
    }

    /// <summary>The same number always gives the same bytes.</summary>
    static int Fill(int number, Span<byte> buffer) {
        var random = new Random(number);
        int length = 4 + random.Next(LargestBody);
        random.NextBytes(buffer[..length]);
        BitConverter.TryWriteBytes(buffer, number);
        return length;
    }

    public override string ToString() => Wrong == 0
        ? $"{Returned} of {count} messages came back, {Bytes} bytes, all in order and unchanged, in {time.TotalSeconds:0.0} s"
        : $"{Wrong} of {Returned} messages came back out of order or changed";
}
