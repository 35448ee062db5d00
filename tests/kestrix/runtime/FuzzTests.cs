/*
 * Feeds randomly damaged input to the KCP code, the handshake checks and the frame parser. Most of
 * it starts as valid data that Spoil then changes, so that it gets past the first checks and
 * reaches deeper code. A test fails on an unexpected exception, on a stale pool byte in what is
 * sent, or on more allocated memory than its bound. Kcp and the channels are driven directly on
 * the test's own thread, which is the one whose allocations are counted.
 */
using System.Buffers;
using System.Buffers.Binary;
using Kestrix.Core;
using Kestrix.Core.Platform;
using Kestrix.Platform;
using Kestrix.Protocol;
using Kestrix.Rpc;

namespace Kestrix.Tests.Runtime;

/// <summary>Everything from the wire is hostile. The seeds are fixed, so a failure comes back.</summary>
public class FuzzTests {
    /// <summary>
    /// Plain fills the payload that the KCP test sends, Stale fills memory whose contents must not
    /// show up anywhere.
    /// </summary>
    const byte Plain = 0x5A, Stale = 0xEE;

    /// <summary>Fills what pools will hand out next, so that a byte that leaks can be told from one that was sent.</summary>
    static void Poison(ArrayPool<byte> pool) {
        // Rents 25 arrays of each of eight sizes, from 16 to 2048 bytes. All are rented before the
        // first goes back; otherwise the pool could hand out the same array again and again.
        byte[][] arrays = [.. Enumerable.Range(0, 200).Select(i => pool.Rent(16 << i % 8))];
        foreach (byte[] array in arrays) {
            array.AsSpan().Fill(Stale);
            pool.Return(array);
        }
    }

    static void Spoil(Random random, Span<byte> bytes) {
        // Makes none to three changes, so some input stays valid.
        for (int changes = random.Next(4); changes > 0 && bytes.Length > 0; changes--) {
            int at = random.Next(bytes.Length);
            if (random.Next(2) == 0 && bytes.Length - at >= 4) {
                // Overwrites four bytes with a likely trouble maker for a length field: -1, the
                // largest int, or a small number that may be near the truth.
                int length = random.Next(3) switch { 0 => -1, 1 => int.MaxValue, _ => random.Next(200) };
                BinaryPrimitives.WriteInt32LittleEndian(bytes[at..], length);
            } else bytes[at] = (byte)random.Next(256);
        }
    }

    [Fact]
    public void Kcp_datagrams() {
        Poison(Kcp.Buffers);
        var random = new Random(1);
        long allocated = GC.GetAllocatedBytesForCurrentThread();
        for (int conversation = 0; conversation < 300; conversation++) {
            var onTheWay = new Queue<(int To, byte[] Datagram)>();
            var ends = new Kcp[2];
            for (int i = 0; i < 2; i++) {
                int to = 1 - i;
                ends[i] = new Kcp(0x80, 996, 64, 64, 10, 2, datagram => {
                    // A datagram may hold several segments, each with a header of 24 bytes and its
                    // payload length at offset 20. With a length of 5 the next segment starts at
                    // byte 29.
                    for (ReadOnlySpan<byte> rest = datagram; !rest.IsEmpty;) {
                        int length = BinaryPrimitives.ReadInt32LittleEndian(rest[20..]);
                        // Any byte other than Plain in a payload would have come from a pooled
                        // array and not from the sender.
                        Assert.Equal(-1, rest.Slice(24, length).IndexOfAnyExcept(Plain));
                        rest = rest[(24 + length)..];
                    }
                    // Beyond 500 waiting datagrams new ones are lost, as on a network, which also
                    // keeps the queue from growing without end.
                    if (onTheWay.Count < 500) onTheWay.Enqueue((to, datagram.ToArray()));
                });
            }
            // The clock starts anywhere in the range of uint, so it may wrap around during a
            // conversation.
            uint now = (uint)random.NextInt64(uint.MaxValue);
            for (int step = 0; step < 100; step++, now += (uint)random.Next(30)) {
                byte[] data = new byte[random.Next(3000)];
                data.AsSpan().Fill(Plain);
                ends[step % 2].Send(data);
                foreach (Kcp end in ends) {
                    // The received buffer comes from the pool and is returned here. Its contents
                    // are not checked, since they may have been spoiled on the way.
                    end.Update(now);
                    while (end.TryReceive(out ArraySegment<byte> received)) Kcp.Buffers.Return(received.Array!);
                }
                // The count is taken once, so datagrams that are added meanwhile wait for the next
                // step.
                for (int i = onTheWay.Count; i > 0; i--) {
                    (int to, byte[] datagram) = onTheWay.Dequeue();
                    // Half of the spoiled datagrams keep their first four bytes, the conversation
                    // number, so the damage lies behind that check.
                    if (random.Next(3) == 0) Spoil(random, datagram.AsSpan(random.Next(2) == 0 ? 4 : 0));
                    // One in ten is cut short, possibly to nothing.
                    ends[to].Input(datagram.AsSpan(0, random.Next(10) == 0 ? random.Next(datagram.Length) : datagram.Length), now);
                }
            }
            foreach (Kcp end in ends) end.Dispose();
        }
        Assert.InRange(GC.GetAllocatedBytesForCurrentThread() - allocated, 0, 1L << 30);
    }

    [Fact]
    public void Handshake_answers() {
        var random = new Random(2);
        for (int i = 0; i < 200_000; i++) {
            // A quarter are zeros of any length from 0 to 129; the others have the form of a real
            // answer with a random status.
            byte[] answer = random.Next(4) == 0
                ? new byte[random.Next(130)]
                : KcpPeer.Sync2(random.Next(3) switch { 0 => 30, 1 => 36, _ => 48 }, (byte)random.Next(256));
            Spoil(random, answer);
            // The stale bytes behind the answer would show up in the reply if its length were
            // judged too long.
            byte[] buffer = [.. answer, .. Enumerable.Repeat(Stale, 130)];
            // Its verdict does not matter here; it only must not throw.
            KcpUtil.JudgeSyncF(answer);
            // The verdict is tested first, so the status byte of an answer that is too short is
            // not read.
            if (KcpUtil.JudgeSync2(answer) != KcpUtil.Verdict.Accepted || answer[1] >> 6 == 3) continue;
            byte[] sync3 = KcpUtil.CreateSync3Message(buffer, RdcMode.Auto);
            Assert.InRange(sync3.Length, 30, answer.Length);
            Assert.Equal(answer[22..sync3.Length], sync3[22..]);
        }
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Frames(bool converted) {
        var random = new Random(3);
        long allocated = GC.GetAllocatedBytesForCurrentThread();
        int dispatched = 0;
        for (int connection = 0; connection < 400; connection++) {
            var channel = new ProtobufChannel(new Gate(() => dispatched++));
            var link = new FakeConnection();
            channel.SetConnection(link);
            Convertor? convertor = null;
            if (converted) {
                channel.EnableConvertor([1, 2, 3], true);
                convertor = new Convertor();
                convertor.SetCompress();
                convertor.SetEncryptKey([1, 2, 3]);
            }
            // Ends early when the channel aborts, since nothing after that can be dispatched.
            for (int i = 0; i < 20 && !link.Aborted; i++) {
                var message = new EntityMessage {
                    EntityId = ByteString.CopyFromUtf8("entity"), Index = i, Parameters = ByteString.CopyFrom(new byte[random.Next(300)]),
                };
                byte[] body = message.ToByteArray();
                byte[] frame = new byte[6 + body.Length];
                BinaryPrimitives.WriteInt32LittleEndian(frame, body.Length + 2);
                // Indexes run from 0 to 22, and Gate refuses 21 and 22, so refusals are mixed in
                // with good calls.
                BinaryPrimitives.WriteUInt16LittleEndian(frame.AsSpan(4), (ushort)random.Next(23));
                body.CopyTo(frame, 6);
                // Damage done here survives conversion and reaches the frame parser; the damage
                // done after conversion hits decryption and inflation.
                if (random.Next(4) == 0) Spoil(random, frame);
                if (convertor != null) {
                    convertor.ConvertOutputData(frame, 0, frame.Length, out byte[] output, out int start, out int count);
                    // The range makes a copy, so the array can go back to the pool on the next
                    // line.
                    frame = output[start..(start + count)];
                    IOManager.ArrayPool.Return(output);
                    if (random.Next(10) == 0) Spoil(random, frame);
                }
                for (int at = 0, size; at < frame.Length; at += size) {
                    size = Math.Min(random.Next(1, 1025), frame.Length - at);
                    try {
                        channel.OnMessage(frame[at..(at + size)], size);
                    } catch (MessageFormatException) {
                        // How a message that cannot be decoded is told to the transport.
                    }
                }
            }
        }
        // At most 400 * 20 = 8000 frames are sent. The lower bound keeps the test from passing
        // merely because hardly anything gets through.
        Assert.InRange(dispatched, 2000, 8000);
        // One frame may claim 16 MB, and gets twice as much.
        Assert.InRange(GC.GetAllocatedBytesForCurrentThread() - allocated, 0, 400 * (33L << 20));
    }

    /// <summary>Decodes as the gate's dispatcher does.</summary>
    sealed class Gate(Action dispatched) : ProtobufHandler {
        public override bool DispatchProtobufRpc(ushort index, byte[] data, int offset, int length) {
            // Counted before decoding, so a message that cannot be decoded counts as well.
            dispatched();
            EntityMessage.Parser.ParseFrom(data, offset, length);
            return index < 21;
        }
    }
}
