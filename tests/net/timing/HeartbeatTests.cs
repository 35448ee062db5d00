/*
 * Checks how HeartbeatCore measures round trips, with a clock that moves only when a test moves
 * it, so the expected times are exact. A heartbeat goes through Prepare, which puts a tag into it,
 * then through Send, which starts the measuring, and its Reply goes to Receive, all with one
 * owner.
 */
using System.Buffers.Binary;
using System.Text;
using TQ5.ClientTiming;

namespace Client.Tests.Net;

public sealed class HeartbeatTests {
    sealed class Clock : IMonotonicClock {
        public long Ticks { get; set; } = 1;
        public long Frequency => 1000;                  // a tick is a millisecond
    }

    readonly Clock clock = new();
    readonly HeartbeatCore core;
    readonly object owner = new();

    public HeartbeatTests() => core = new(clock);

    /// <summary>
    /// A length-delimited protobuf field: 2 with b gives 12 01 62 in hex. Field and length get one
    /// byte each, so fields end at 15 and contents at 127 bytes.
    /// </summary>
    static byte[] Bytes(int field, ReadOnlySpan<byte> content) => [(byte)(field << 3 | 2), (byte)content.Length, .. content];

    byte[] Prepare(params byte[] body) => core.Prepare(owner, 1, body).ToArray();

    // The tag is all that a prepared empty heartbeat has; the server sends it back as its second field.
    static byte[] Reply(byte[] heartbeat) => Bytes(2, heartbeat.AsSpan(2, 22));

    void Send(byte[] heartbeat) {
        byte[] message = Bytes(4, [1, 0, 0, 0, .. heartbeat]);
        // A byte stands before the message, so the offset of 1 has to be heeded.
        core.HandoffEncoded(4, [0, .. message], 1, message.Length);
    }

    bool Receive(byte[] reply, out float ms, double waited = 0) => core.Receive(owner, 1, reply, waited, out ms);

    [Fact]
    public void Time_counts_from_the_encoder_and_without_the_wait_for_the_main_thread() {
        byte[] heartbeat = Prepare();
        Assert.Equal("tq5pt:0000000000000001", Encoding.ASCII.GetString(heartbeat.AsSpan(2)));
        clock.Ticks += 100;
        Send(heartbeat);
        // The 100 ms before Send do not count; 50 after it less 20 of waiting leave 30.
        clock.Ticks += 50;
        Assert.True(Receive(Reply(heartbeat), out float ms, 20));
        Assert.Equal(30, ms);
        Assert.False(Receive(Reply(heartbeat), out _));  // once
    }

    [Fact]
    public void What_stood_in_the_first_field_stays_behind_the_tag() {
        // Of two first fields the last one counts: abc moves to the end behind the tag, and old is
        // dropped.
        byte[] stamped = Prepare([.. Bytes(1, "old"u8), .. Bytes(2, "b"u8), .. Bytes(1, "abc"u8)]);
        Assert.Equal([.. Bytes(2, "b"u8), .. Bytes(1, "tq5pt:0000000000000001|abc"u8)], stamped);
        // A second field that is a varint, and a first field that promises 9 bytes but has 1: both
        // come back untouched.
        byte[] number = [2 << 3, 7], cut = [10, 9, 1];
        Assert.Equal(number, Prepare(number));
        Assert.Equal(cut, Prepare(cut));
    }

    [Theory]
    [InlineData(false, 0, 0, false)]                    // it was never sent
    [InlineData(true, 0, double.NaN, false)]            // nobody knows how long it waited
    [InlineData(true, 10, 20, false)]
    [InlineData(true, 59_000, 0, true)]
    [InlineData(true, 61_000, 0, false)]
    public void Only_what_can_be_true_is_measured(bool isSent, int milliseconds, double waited, bool isMeasured) {
        byte[] heartbeat = Prepare();
        if (isSent) Send(heartbeat);
        clock.Ticks += milliseconds;
        Assert.Equal(isMeasured, Receive(Reply(heartbeat), out _, waited));
    }

    [Fact]
    public void The_newest_of_a_bundle_counts() {
        byte[][] sent = [Prepare(), Prepare(), Prepare()];
        for (int i = 0; i < 3; i++) { Send(sent[i]); clock.Ticks += 10; }
        // They were sent at 1, 11 and 21, and it is now 31: the second gives 20, while the first
        // would give 30 although it comes last.
        byte[] bundle = [.. Entry(Reply(sent[1])), .. Entry(Reply(sent[0]))];
        Assert.False(core.Receive(owner, 2, bundle.AsMemory(1), 0, out _));
        Assert.True(core.Receive(owner, 2, bundle, 0, out float ms));
        Assert.Equal(20, ms);
        core.Reset(owner);
        Assert.False(Receive(Reply(sent[2]), out _));

        static byte[] Entry(byte[] body) {
            var entry = new byte[8 + body.Length];
            BinaryPrimitives.WriteInt32BigEndian(entry, body.Length);
            entry[7] = 1;
            body.CopyTo(entry, 8);
            return entry;
        }
    }

    [Fact]
    public void Nobody_keeps_more_than_32_open() {
        // The oldest gives way to the 33rd.
        var sent = Enumerable.Range(0, 33).Select(_ => Prepare()).ToArray();
        foreach (var one in sent) Send(one);
        Assert.False(Receive(Reply(sent[0]), out _));
        Assert.True(Receive(Reply(sent[1]), out _));
        Assert.True(Receive(Reply(sent[32]), out _));
    }
}
