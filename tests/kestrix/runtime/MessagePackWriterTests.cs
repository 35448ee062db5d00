using Kestrix.Core;
using MessagePack;

namespace Kestrix.Tests.Runtime;

public class MessagePackWriterTests {
    [Theory]
    [InlineData(3)]
    [InlineData(1_048_571)]
    [InlineData(1_048_572)]
    [InlineData(5_000_000)]
    public void Whatever_the_size_it_is_all_there(int size) {
        var bytes = new byte[size];
        new Random(size).NextBytes(bytes);
        for (int round = 0; round < 2; round++) {
            MessagePackWriter writer = GlobalMessagePackWriter.BuildGlobalMessagePackWriter();
            writer.Write(round);
            writer.Write(bytes);
            writer.Write("end");
            var reader = new MessagePackReader(GlobalMessagePackWriter.GetGlobalMessagePackWriterSpan(ref writer).ToArray());
            Assert.Equal(round, reader.ReadInt32());
            Assert.Equal(bytes, reader.ReadBytes()!.Value.First.ToArray());
            Assert.Equal("end", reader.ReadString());
            Assert.True(reader.End);
        }
    }

    [Theory]
    [InlineData(5, true)]
    [InlineData(2_000_000, false)]
    public void Small_results_are_lent_and_large_ones_copied(int size, bool isLent) {
        MessagePackWriter writer = GlobalMessagePackWriter.BuildGlobalMessagePackWriter();
        writer.WriteRaw(new byte[size]);
        Assert.Equal(size, writer.FlushAndGetLength());
        var copy = new byte[size + 1];
        Array.Fill(copy, (byte)1);
        writer.PeekArray(copy, 1);
        Assert.Equal((1, 0), (copy[0], copy[1..].Max()));
        Assert.Equal(isLent, writer.GetUncommittedSpan(out ReadOnlySpan<byte> span));
        Assert.Equal(isLent ? size : 0, span.Length);
        if (!isLent) {
            Assert.Equal(size, writer.GetFlushedArray().Length);
            return;
        }
        try {
            writer.GetFlushedArray();
            Assert.Fail("Nothing has outgrown the array.");
        } catch (NotSupportedException) { }
    }

    [Fact]
    public void Small_values_allocate_nothing() {
        Assert.Equal(0, LeastAllocated(() => {
            for (int i = 0; i < 1000; i++) Write();
        }));

        static void Write() {
            MessagePackWriter writer = GlobalMessagePackWriter.BuildGlobalMessagePackWriter();
            writer.Write(12345);
            writer.Write("name");
            // Assert.Equal allocates itself.
            if (GlobalMessagePackWriter.GetGlobalMessagePackWriterSpan(ref writer).Length != 8) Assert.Fail("wrong length");
        }
    }
}
