using Kestrix.Core;
using Kestrix.Protocol;
using Kestrix.Rpc;

namespace Kestrix.Tests.Protocol;

public class MessagePoolTests {
    static readonly ObjectPool<ByteString> strings = ObjectPoolManager.Instance.GetObjectPool<ByteString>();

    [Fact]
    public void A_returned_message_comes_back_with_every_field_absent() {
        EntityMessage message = EntityMessage.PoolNew();
        ByteString shell = ByteString.AttachPooledBytes(strings.Get(), new byte[] { 1, 2, 3 });
        message.EntityId = shell;
        message.Index = 5;
        message.ReturnPool();
        Assert.Equal(0, shell.Length);

        EntityMessage again = EntityMessage.PoolNew();
        Assert.Same(message, again);
        Assert.Equal((false, false, 0, 0), (again.HasEntityId, again.HasIndex, again.Index, again.CalculateSize()));
    }

    [Fact]
    public void Only_the_senders_own_byte_strings_go_back() {
        ByteString entity = ByteString.AttachPooledBytes(strings.Get(), "e"u8.ToArray()), session = ByteString.CopyFromUtf8("s");
        ChannelEntityInfo info = ChannelEntityInfo.PoolNew();
        info.EntityId = entity;
        info.SessionId = session;
        info.ReturnPool();
        Assert.Equal((0, "s"), (entity.Length, session.ToStringUtf8()));
    }

    [Fact]
    public void Slices_stay_with_their_message_and_never_reach_another() {
        EntityMessage message = EntityMessage.PoolNew();
        message.AttachSlices("id"u8.ToArray(), default, "p"u8.ToArray());
        ByteString view = message.Parameters;
        Assert.Equal(("id", false, "p"), (message.EntityId.ToStringUtf8(), message.HasMethodName, view.ToStringUtf8()));
        message.ReturnPool();
        ByteString taken = strings.Get();
        Assert.Equal((0, false), (view.Length, ReferenceEquals(taken, view)));
        EntityMessage again = EntityMessage.PoolNew();
        Assert.Same(message, again);
        Assert.Equal(0, again.CalculateSize());
        again.AttachSlices(default, default, "q"u8.ToArray());
        Assert.Equal((view, "q", false), (again.Parameters, again.Parameters.ToStringUtf8(), again.HasEntityId));
    }

    [Fact]
    public void The_shared_empty_byte_string_never_enters_the_pool() {
        EntityMessage message = EntityMessage.PoolNew();
        message.EntityId = new EntityMessage().EntityId; // the default value that all messages share
        message.ReturnPool();
        ByteString shell = strings.Get();
        Assert.NotSame(ByteString.Empty, shell);
        ByteString.AttachPooledBytes(shell, "x"u8.ToArray());
        Assert.Equal(0, new EntityMessage().EntityId.Length);
        Assert.Throws<ArgumentException>(() => ByteString.AttachPooledBytes(ByteString.Empty, "x"u8.ToArray()));
    }

    [Fact]
    public void Lists_and_parts_of_a_pooled_message_stay_and_are_emptied() {
        MsRequest request = MsRequest.PoolNew();
        request.Metadata = new MsMetadata { Hint = "h" };
        request.ReturnPool();
        Assert.Equal("4A00", Convert.ToHexString(MsRequest.PoolNew().ToByteArray()));

        var queue = new ReliableQueue { SndBuf = { new ReliableQueue.Segment { Sn = 1 } }, SndNxt = 3 };
        var list = queue.SndBuf;
        queue.TryReset();
        Assert.Same(list, queue.SndBuf);
        Assert.Equal((0, false, 0u), (list.Count, queue.HasSndNxt, queue.SndNxt));
    }

    [Theory]
    [InlineData(1, 1024, true)]
    [InlineData(1024, 1024, true)]
    [InlineData(1025, 8192, true)]
    [InlineData(8193, 8193, false)]
    public void Datagrams_have_two_sizes_and_larger_ones_are_not_kept(int asked, int given, bool kept) {
        var pool = new Platform.DatagramPool();
        byte[] array = pool.Rent(asked);
        array[0] = 1;
        pool.Return(array, clearArray: true);
        byte[] next = pool.Rent(asked);
        Assert.Equal((given, 0, kept), (next.Length, next[0], next == array));
    }

    sealed class Worn : IResettable {
        public int Uses;
        public bool TryReset() => ++Uses < 2;
    }

    [Fact]
    public void A_pool_keeps_all_that_can_be_used_again() {
        ObjectPool<Worn> pool = ObjectPoolManager.Instance.GetObjectPool<Worn>();
        Worn[] used = [.. Enumerable.Range(0, 100).Select(_ => pool.Get())];
        foreach (Worn worn in used) pool.Return(worn);
        Worn[] again = [.. used.Select(_ => pool.Get())];
        Assert.Equal(used.ToHashSet(), again.ToHashSet());
        foreach (Worn worn in again) pool.Return(worn); // worn out now
        Assert.DoesNotContain(pool.Get(), used);
    }

    [Fact]
    public void A_warm_send_allocates_nothing() {
        var buffer = new byte[64];
        var frame = new byte[128];
        void Send() {
            EntityMessage message = EntityMessage.PoolNew();
            message.EntityId = ByteString.AttachPooledBytes(strings.Get(), new ArraySegment<byte>(buffer, 0, 24));
            message.MethodName = ByteString.AttachPooledBytes(strings.Get(), new ArraySegment<byte>(buffer, 24, 8));
            message.Parameters = ByteString.AttachPooledBytes(strings.Get(), new ArraySegment<byte>(buffer, 32, 32));
            IRpcMessage written = message;
            written.WriteTo(frame.AsSpan(0, written.CalculateSize()));
            message.ReturnPool();
        }
        Assert.Equal(0, LeastAllocated(() => {
            for (int i = 0; i < 1000; i++) Send();
        }));
    }

    [Fact]
    public void A_property_refuses_no_value_and_keeps_the_old_one() {
        var message = new MsMetadata { Hint = "h" };
        Assert.Equal("value", Assert.Throws<ArgumentNullException>(() => message.Hint = null!).ParamName);
        Assert.Equal("h", message.Hint);
    }
}
