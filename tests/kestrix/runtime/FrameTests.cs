/*
 * Checks how a ProtobufChannel cuts a byte stream into frames, and how a Convertor compresses and
 * encrypts that stream. Frame builds the wire form, Receive feeds it to a channel in blocks, Calls
 * notes what is dispatched, and FakeConnection keeps what is sent and whether the channel aborted.
 * Compression and cipher state run on from one frame to the next, so converted pieces have to be
 * read in order, from the first one, by a channel that has seen nothing else. Tests that send
 * through a channel need a RunningRuntime and poll it until the frames have come out.
 */
using System.Buffers.Binary;
using System.Security.Cryptography;
using Kestrix.Core;
using Kestrix.Logging;
using Kestrix.Net;
using Kestrix.Protocol;
using Kestrix.Rpc;

namespace Kestrix.Tests.Runtime;

public class FrameTests {
    static readonly byte[] key = "session key"u8.ToArray();

    /// <summary>Index 99 is refused, 66 cannot be decoded.</summary>
    sealed class Calls : ProtobufHandler {
        /// <summary>
        /// One entry for each dispatched frame, as the index, a colon and the payload in hex, such
        /// as "4:0102".
        /// </summary>
        public List<string> Received { get; } = [];

        public override bool DispatchProtobufRpc(ushort index, byte[] data, int offset, int length) {
            if (index == 66) throw new InvalidDataException("66");
            // Noted before the refusal, so a frame of index 99 appears in the list, while one of
            // index 66 has already thrown and does not.
            Received.Add($"{index}:{Convert.ToHexString(data, offset, length)}");
            return index != 99;
        }
    }

    /// <summary>
    /// The little-endian length counts the two index bytes and the message but not itself. Frame(4,
    /// 1, 2) is therefore 04 00 00 00, 04 00, 01 02.
    /// </summary>
    static byte[] Frame(int index, params byte[] message) {
        var frame = new byte[6 + message.Length];
        BinaryPrimitives.WriteInt32LittleEndian(frame, message.Length + 2);
        BinaryPrimitives.WriteUInt16LittleEndian(frame.AsSpan(4), (ushort)index);
        message.CopyTo(frame, 6);
        return frame;
    }

    static bool Receive(RpcChannel channel, ReadOnlySpan<byte> stream, int blockSize = 1024) {
        bool good = true;
        // One array serves all blocks and keeps old bytes behind count, so a channel that read
        // past count, or kept the array in place of a copy, would see wrong data. A blockSize
        // above 1024 does not fit.
        var block = new byte[1024];
        for (; !stream.IsEmpty; stream = stream[Math.Min(blockSize, stream.Length)..]) {
            int count = Math.Min(blockSize, stream.Length);
            stream[..count].CopyTo(block);
            // Goes on after a refusal, so the later blocks are still delivered; one false makes
            // the whole result false.
            good &= channel.OnMessage(block, count);
        }
        return good;
    }

    [Theory]
    [InlineData(1)]
    [InlineData(7)]
    [InlineData(1024)]
    public void Frames_are_found_wherever_blocks_end(int blockSize) {
        var calls = new Calls();
        // With 3000 bytes this frame crosses block ends even at 1024. Around it stand a frame
        // without payload and one whose index, 300 or 0x012C, needs both index bytes.
        byte[] large = new byte[3000];
        Array.Fill(large, (byte)9);
        Assert.True(Receive(new ProtobufChannel(calls), [.. Frame(2), .. Frame(4, 1, 2), .. Frame(5, large), .. Frame(300, 3)], blockSize));
        Assert.Equal(["2:", "4:0102", "5:" + Convert.ToHexString(large), "300:03"], calls.Received);
    }

    [Fact]
    public void A_bad_frame_costs_only_itself() {
        var log = new LogCapture();
        Log.SetLogger(log);
        var calls = new Calls();
        var channel = new ProtobufChannel(calls);
        var connection = new FakeConnection();
        channel.SetConnection(connection);
        // The last frame goes on in the next block, so a parser that lost its place would read payload as lengths.
        byte[] tail = Frame(7, [.. Enumerable.Repeat((byte)0xEE, 100)]);
        // In turn: a refused index, a length of 1 that leaves no room for an index, a good frame,
        // and the first 50 of the tail's 106 bytes.
        Assert.False(Receive(channel, [.. Frame(99, 1), .. (byte[])[1, 0, 0, 0, 5], .. Frame(3), .. tail[..50]]));
        Assert.True(Receive(channel, tail[50..]));
        // The decoding error reaches the caller, yet frame 4 and the half tail from the same block
        // must not be lost.
        Assert.Throws<InvalidDataException>(() => Receive(channel, [.. Frame(66), .. Frame(4), .. tail[..50]]));
        Assert.True(Receive(channel, tail[50..]));
        Log.SetLogger(null);

        // Index 66 is missing because its handler threw before noting it.
        Assert.Equal(["99", "3", "7", "4", "7"], calls.Received.Select(call => call.Split(':')[0]));
        Assert.Equal([
            "dispatch protobuf rpc fail for method of index 99", "handle rpc frame data error",
            "bad protobuf method index", "handle rpc frame data error",
        ], log.Lines.Select(line => line.Text));
        Assert.False(connection.Aborted);
    }

    [Fact]
    public void After_a_reset_nothing_reaches_the_handler_any_more() {
        var calls = new Calls();
        var channel = new ProtobufChannel(calls);
        var connection = new FakeConnection();
        channel.SetConnection(connection);
        Assert.True(Receive(channel, Frame(1)));
        channel.ResetChannelHandler();
        // Each block after the reset is refused, however many come, and none of them reaches the
        // handler.
        for (int i = 0; i < 200; i++) Assert.False(Receive(channel, Frame(2)));
        Assert.Equal(["1:"], calls.Received);
        Assert.False(connection.Aborted);               // what was sent before may still be on its way
    }

    /// <summary>
    /// 16,777,216 is 16 * 1024 * 1024, the largest length accepted. One more, or a negative length,
    /// aborts the connection.
    /// </summary>
    [Theory]
    [InlineData(16_777_216, true)]
    [InlineData(16_777_217, false)]
    [InlineData(-1, false)]
    public void An_impossible_length_ends_the_connection(int length, bool accepted) {
        var calls = new Calls();
        var channel = new ProtobufChannel(calls);
        var connection = new FakeConnection();
        channel.SetConnection(connection);
        var head = new byte[4];
        BinaryPrimitives.WriteInt32LittleEndian(head, length);
        // Only the four length bytes arrive, so an accepted length just waits for its frame and
        // nothing is dispatched in either case.
        Assert.Equal(accepted, Receive(channel, head));
        Assert.Equal(!accepted, connection.Aborted);
        if (!accepted) Assert.False(Receive(channel, Frame(1)));
        Assert.Empty(calls.Received);
    }

    [Fact]
    public void Sending_converts_from_the_second_frame_on_and_the_peer_understands() {
        using var runtime = new RunningRuntime();
        var connection = new FakeConnection();
        var client = new ProtobufChannel(null);
        client.SetConnection(connection);
        var seen = new List<string>();
        NetworkHooks.FrameEncoded = (index, frame, offset, length) => seen.Add($"{index}:{Convert.ToHexString(frame, offset, length)}");

        // Enabled before anything is sent, yet the first frame must still go out plain; conversion
        // starts with the second.
        client.EnableConvertor(key, true);
        var message = new EntityMessage { Parameters = ByteString.CopyFrom([.. Enumerable.Repeat((byte)7, 500)]) };
        client.CallRpcMethod(2, new EntityMessage { Index = 1 });
        for (int i = 0; i < 3; i++) client.CallRpcMethod(4, message);
        EntityMessage pooled = EntityMessage.PoolNew();
        pooled.Index = 3;
        client.CallRpcMethod(4, pooled, IOManager.ArrayPool.Rent(10));
        // The cleared Index shows that the channel has finished with the pooled message and reset
        // it.
        runtime.PollUntil(() => connection.Sent.Count == 5 && !pooled.HasIndex);
        // Of the five calls only the one that brings its own buffer is reported to the hook. 0x18
        // is the tag of Index and 03 its value.
        Assert.Equal(["4:1803"], seen);

        byte[][] sent = [.. connection.Sent];
        Assert.Equal(Frame(2, 0x18, 1), sent[0]);
        // A message with 500 equal bytes leaves in at most 40, which shows that compression is on.
        Assert.InRange(sent[2].Length, 1, 40);
        // Each piece can be inflated when it arrives, at whatever byte the blocks are cut.
        foreach (int blockSize in (int[])[1, 3, 1024]) {
            // Every block size needs a new gate, because the converted stream can be read only
            // once and from its start. It begins with sent[1], since sent[0] is plain.
            var calls = new Calls();
            var gate = new ProtobufChannel(calls);
            gate.EnableConvertor(key, true);
            for (int i = 1; i < 5; i++) {
                Assert.True(Receive(gate, sent[i], blockSize));
                // Each frame must be dispatched as soon as its own bytes are in, without waiting
                // for the next one.
                Assert.Equal(i, calls.Received.Count);
            }
            Assert.Equal("4:" + Convert.ToHexString(message.ToByteArray()), calls.Received[0]);
        }
    }

    [Fact]
    public void The_frame_that_tells_the_gate_is_plain_however_fast_the_one_before_was_answered() {
        using var runtime = new RunningRuntime();
        var connection = new FakeConnection();
        var client = new ProtobufChannel(null);
        client.SetConnection(connection);
        // Runs inside the first SendAsync, so conversion is enabled before that send has returned.
        // It clears itself first in order to run only once.
        connection.Answered = () => {
            connection.Answered = null;
            client.EnableConvertor(key, true);
        };
        for (int i = 1; i < 4; i++) client.CallRpcMethod(2, new EntityMessage { Index = i });
        runtime.PollUntil(() => connection.Sent.Count == 3);
        byte[][] sent = [.. connection.Sent];
        // The second frame stays plain although the convertor was already enabled when the first
        // send returned; only the third is converted.
        Assert.Equal([Frame(2, 0x18, 1), Frame(2, 0x18, 2)], sent[..2]);
        Assert.NotEqual(Frame(2, 0x18, 3), sent[2]);
    }

    [Fact]
    public void The_converted_stream_has_its_agreed_form() {
        var plain = new Convertor();
        plain.SetCompress();
        // The same word twice: the second result is shorter because the zlib header is written
        // once and the word can refer back to its first appearance.
        byte[] first = Convert(plain, "hello"u8), second = Convert(plain, "hello"u8);
        Assert.Equal([0x78, 0x9C], first[..2]);
        // These four bytes end a zlib sync flush, which lets the receiver inflate all that was
        // sent so far.
        Assert.Equal([0, 0, 0xFF, 0xFF], first[^4..]);
        Assert.Equal([0, 0, 0xFF, 0xFF], second[^4..]);
        Assert.True(second.Length < first.Length);

        // The published vector of the key "Key", cut anywhere.
        var encrypted = new Convertor();
        // The text is cut after four letters, so the result matches only if the key stream goes on
        // from one call to the next.
        encrypted.SetEncryptKey("Key"u8.ToArray());
        Assert.Equal("BBF316E8D940AF0AD3", System.Convert.ToHexString([.. Convert(encrypted, "Plai"u8), .. Convert(encrypted, "ntext"u8)]));

        static byte[] Convert(Convertor convertor, ReadOnlySpan<byte> data) {
            Assert.True(convertor.ConvertOutputData(data.ToArray(), 0, data.Length, out byte[] output, out int start, out int count));
            return output[start..(start + count)];
        }
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_broken_or_ended_compressed_stream_ends_the_connection(bool ended) {
        var channel = new ProtobufChannel(new Calls());
        var connection = new FakeConnection();
        channel.SetConnection(connection);
        channel.EnableConvertor(null, true);
        // The broken stream has a valid zlib header, but 0xFF then announces a deflate block of
        // the reserved type 3.
        byte[] stream = ended ? Ended() : [0x78, 0x9C, 0xFF, 0xFF, 0xFF];
        Assert.False(Receive(channel, stream));
        Assert.True(connection.Aborted);

        static byte[] Ended() {
            var bytes = new MemoryStream();
            // Disposing the ZLibStream writes the final block and the checksum. The frame inside
            // is good, and yet a stream that has ended counts as an error.
            using (var zlib = new System.IO.Compression.ZLibStream(bytes, System.IO.Compression.CompressionLevel.Optimal)) zlib.Write(Frame(1));
            return bytes.ToArray();
        }
    }

    [Fact]
    public void A_block_that_inflates_a_thousandfold_arrives_whole() {
        var calls = new Calls();
        var gate = new ProtobufChannel(calls);
        gate.EnableConvertor(null, true);
        var sender = new Convertor();
        sender.SetCompress();
        byte[] frame = Frame(4, new byte[500_000]);
        Assert.True(sender.ConvertOutputData(frame, 0, frame.Length, out byte[] output, out int start, out int count));
        // The compressed frame must fit into one block of 1024 bytes, so that a single OnMessage
        // call has to inflate all of it.
        Assert.InRange(count, 100, 1024);
        Assert.True(Receive(gate, output.AsSpan(start, count)));
        // Two characters for "4:" and two hex digits for each of the 500,000 bytes.
        Assert.Equal(2 + 1_000_000, Assert.Single(calls.Received).Length);
    }

    [Fact]
    public void A_line_that_has_little_to_say_takes_little_memory_and_is_read_like_any_other() {
        var calls = new Calls();
        var client = new ProtobufChannel(calls);
        client.EnableConvertor(null, true);
        var gate = new Convertor();
        gate.SetCompress(spares: true);
        // The size before anything was said, to which the convertor must come back after each
        // round.
        int calm = gate.Size, number = 0;
        // Sends one numbered frame through the gate's convertor into the same client. That
        // client's inflater sees one unbroken stream, so a change of size inside the gate must not
        // show in it.
        void Say(int length) {
            byte[] frame = Frame(++number, new byte[length]);
            Assert.True(gate.ConvertOutputData(frame, 0, frame.Length, out byte[] output, out int start, out int count));
            Assert.Equal([0, 0, 0xFF, 0xFF], output[(start + count - 4)..(start + count)]);
            Assert.True(Receive(client, output.AsSpan(start, count)));
        }
        for (int i = 0; i < 3; i++) {
            Say(10);
            Say(20);
            // Frames of 10 and 20 bytes leave the size as it was; the 5000 bytes that follow raise
            // it more than fivefold.
            Assert.Equal(calm, gate.Size);
            Say(5000);
            Say(10);
            Assert.True(gate.Size > 5 * calm);
            gate.Rest();                                // it has just had much to say
            Say(10);
            Assert.True(gate.Size > 5 * calm);
            // Only little was said since the last Rest, so this one gives the memory back. The
            // check at the start of the next round proves it.
            gate.Rest();
        }
        // Three rounds of five frames each, all read and in order.
        Assert.Equal(Enumerable.Range(1, 15), calls.Received.Select(static call => int.Parse(call.Split(':')[0])));
    }

    [Fact]
    public void A_public_key_comes_from_its_pem_text() {
        using var key = RSA.Create(1024);
        using RSA read = TLSUtils.ImportPublicKey(key.ExportRSAPublicKeyPem());
        // The exported bytes are compared, since two RSA objects with the same key are not equal
        // as objects.
        Assert.Equal(key.ExportRSAPublicKey(), read.ExportRSAPublicKey());
        Assert.ThrowsAny<ArgumentException>(() => TLSUtils.ImportPublicKey("no key"));
    }
}
