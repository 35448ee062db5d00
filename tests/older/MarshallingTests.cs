/*
 * Fixes the bytes that OctetsStream writes and the results of the Security classes. Numbers are
 * compared with exact hex as well as read back, because a mistake made alike in writing and
 * reading would survive the way there and back.
 */
using Brenk.Common;
using Brenk.Common.Security;

namespace Client.Tests.Older;

public sealed class MarshallingTests {
    /// <summary>
    /// The top bits of the first byte tell the length: below 0x40 one byte, below 0x4000 two with
    /// 0x80 in front, below 0x20000000 four with 0xC0. Above that, E0 is followed by four bytes,
    /// lowest first.
    /// </summary>
    [Theory]
    [InlineData(0x3Fu, "3F")]
    [InlineData(0x40u, "8040")]
    [InlineData(0x3FFFu, "BFFF")]
    [InlineData(0x4000u, "C0004000")]
    [InlineData(0x20000000u, "E000000020")]
    [InlineData(uint.MaxValue, "E0FFFFFFFF")]
    public void Small_numbers_are_short(uint value, string bytes) {
        var stream = new OctetsStream().compact_uint32(value);
        Assert.Equal(bytes, Convert.ToHexString(stream.getBytes()));
        Assert.Equal(value, stream.uncompact_uint32());
    }

    /// <summary>
    /// A sign bit and the magnitude: -1 is 0x40 | 1, and -0x40 is 0xA000 | 0x40. In the long form
    /// F0 stands for negative and E0 for the rest. int.MinValue has no positive counterpart, so its
    /// four bytes are 0x80000000.
    /// </summary>
    [Theory]
    [InlineData(-1, "41")]
    [InlineData(-0x40, "A040")]
    [InlineData(0x1FFF, "9FFF")]
    [InlineData(-0x1FFF, "BFFF")]
    [InlineData(0x0FFFFFFF, "CFFFFFFF")]
    [InlineData(-0x0FFFFFFF, "DFFFFFFF")]
    [InlineData(int.MinValue, "F000000080")]
    [InlineData(int.MaxValue, "E0FFFFFF7F")]
    public void So_are_those_below_0(int value, string bytes) {
        var stream = new OctetsStream().compact_sint32(value);
        Assert.Equal(bytes, Convert.ToHexString(stream.getBytes()));
        Assert.Equal(value, stream.uncompact_sint32());
    }

    [Fact]
    public void What_is_written_is_read_again_and_nothing_behind_the_end() {
        Assert.Equal("灯笼", new OctetsStream().marshal("灯笼", "GBK").unmarshal_string("GBK"));
        var stream = new OctetsStream().marshal("grüße").marshal(-2L).marshal(1.5f).marshal(new IntVector { 7, -7 });
        // A tuple is evaluated from left to right, so values are read in the order they were
        // written.
        Assert.Equal(("grüße", -2L, 1.5f), (stream.unmarshal_string(), stream.unmarshal_long(), stream.unmarshal_float()));
        var numbers = new IntVector();
        stream.unmarshal(numbers);
        Assert.Equal([7, -7], numbers);
        stream.marshal(uint.MaxValue);                  // a length that nothing follows
        // A read that fails must put the position back to where it began.
        int at = stream.position();
        Assert.Throws<MarshalException>(() => stream.unmarshal_bytes());
        Assert.Equal(at, stream.position());
    }

    [Theory]
    [InlineData(10, 1)]
    [InlineData(100, 0)]                                // equal bytes
    [InlineData(30_000, 40)]
    [InlineData(8192, 256)]
    public void Compressed_bytes_come_back_in_any_pieces(int length, int kinds) {
        // The length is the seed, so each run sees the same data. Next(0) and Next(1) both give
        // only zeros.
        var random = new System.Random(length);
        var key = new Octets("key");
        Security pack = Security.Create("CompressArcFourSecurity"), unpack = Security.Create(6), piecewise = Security.Create(6);
        foreach (var one in (Security[])[pack, unpack, piecewise]) one.SetParameter(key);
        List<byte> sent = [], whole = [], pieces = [];
        // The same objects serve all four rounds, so what they carry from one Update to the next
        // is tested too.
        for (int round = 0; round < 4; round++) {
            var data = Enumerable.Range(0, length).Select(_ => (byte)random.Next(kinds)).ToArray();
            sent.AddRange(data);
            var packed = pack.Update(new Octets(data)).getBytes();
            if (kinds == 0) Assert.True(packed.Length < 10);
            whole.AddRange(unpack.Update(new Octets(packed)).getBytes());
            // Single bytes force the unpacker to keep what is incomplete until the rest comes.
            foreach (byte b in packed) pieces.AddRange(piecewise.Update(new Octets([b])).getBytes());
        }
        Assert.Equal(sent, whole);
        Assert.Equal(sent, pieces);
    }

    [Fact]
    public void Digests_are_those_that_others_give() {
        // 80 bytes are more than MD5's block of 64, so HMAC has to hash the key first.
        Octets key = new(Enumerable.Repeat((byte)0xAA, 80).ToArray()), digest = new();
        var hash = Security.Create("HMAC_MD5HASH");
        hash.SetParameter(key);
        hash.Update(new Octets("Test Using Larger Than Block-Size Key - Hash Key First"));
        Assert.Equal("6B1AB7FE4BD7BF8F0B62E6CE61B9D0CD", Convert.ToHexString(hash.Final(digest).getBytes()));
        Assert.IsType<NullSecurity>(Security.Create("unknown"));
    }
}
