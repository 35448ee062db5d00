using System.Runtime.InteropServices;
using Kestrix.Core;
using Kestrix.Property.Client;
using MessagePack;

namespace Kestrix.Property.Common;

/// <summary>Sets replicated fields, and tells those who must know. Written setters call it, and the containers of servers.</summary>
public static class PropertyChanges {
    const byte Whole = (byte)RetrievePropertiesFlags.BOTH;

    public static void Set<T>(IPropertyContainer holder, ref T field, T value, string name, uint flag) {
        T old = field;
        if (IsSame(old, value)) return;
        Join(holder, name, value, flag);
        field = value;
        (old as ICustomTypeServer)?.Leave();
        Publish(holder, PropertyOp.SET, flag, new ChangeData<string, T>(name, value, true, true));
    }

    /// <summary>Bytes may have changed inside, so their array is never the same.</summary>
    internal static bool IsSame<T>(T old, T value) => typeof(T) != typeof(byte[]) && EqualityComparer<T>.Default.Equals(old, value);

    /// <summary>Gives a container its place and its id. In an entity that is still being set up it gets them with all others.</summary>
    internal static void Join<T>(IPropertyContainer holder, string name, T value, uint flag) {
        if (value is not ICustomTypeServer || PublisherOf(holder)?.LivePropertyOwner is not { } owner) return;
        var container = (TCustomTypeServer)value;
        container.SetupMetaInfo(owner, flag, true);
        container.SetupPropertyTree(holder, name, true);
    }

    internal static void Publish<TKey, TValue>(IPropertyContainer holder, byte opType, uint flag, in ChangeData<TKey, TValue> data) {
        if (PublisherOf(holder) is not { PublishesPropertyChanges: true } publisher) return;
        uint target = holder is ICustomTypeServer container ? container.FieldTarget : publisher.FieldTarget;
        if (holder is ICustomTypeServer { Audience: var audience }) flag &= audience;
        Span<PropertyChange> changes = [default, default, default];
        int count = 0;
        if (data.Value is not ICustomTypeServer) {
            changes[count++] = Write(publisher, target, opType, flag, data);
        } else {
            // Each may see other parts of a container: the player, those around him, the store.
            uint own = flag & PropertyFlag.OWN_CLIENT, others = flag & PropertyFlag.OTHER_CLIENTS, rest = flag - own - others;
            if (rest != 0) changes[count++] = Write(publisher, target, opType, rest, data);
            if (own != 0) changes[count++] = Write(publisher, target, opType, own, data);
            if (others != 0) changes[count++] = Write(publisher, target, opType, others, data);
        }
        changes = changes[..count];
        try {
            foreach (ref readonly PropertyChange change in changes) publisher.PublishPropertyChange(change);
            foreach (ref readonly PropertyChange change in changes) publisher.OnPropertyChangePublished(change);
        } finally {
            foreach (ref readonly PropertyChange change in changes)
                if (MemoryMarshal.TryGetArray(change.WritePayload, out ArraySegment<byte> payload)) IOManager.ArrayPool.Return(payload.Array!);
        }
    }

    static PropertyChange Write<TKey, TValue>(IPropertyChangePublisher publisher, uint target, byte opType, uint flag, in ChangeData<TKey, TValue> data) {
        IPropertyOwner? owner = publisher.LivePropertyOwner;
        if (owner != null) PropertyContainer.TellProfiler(owner, static (profiler, owner) => profiler.BeforePropertyChangeSerialization(owner));
        MessagePackWriter writer = GlobalMessagePackWriter.BuildGlobalMessagePackWriter();
        if (data.HasKey) PropertyAccess<TKey>.Write(ref writer, data.Key, flag, Whole);
        if (data.HasValue) PropertyAccess<TValue>.Write(ref writer, data.Value, flag, Whole);
        ReadOnlySpan<byte> written = GlobalMessagePackWriter.GetGlobalMessagePackWriterSpan(ref writer);
        // Whoever hears of the change may write something himself, and that overwrites these bytes.
        byte[] payload = IOManager.ArrayPool.Rent(written.Length);
        written.CopyTo(payload);
        int length = written.Length;
        if (owner != null) PropertyContainer.TellProfiler(owner, static (profiler, owner) => profiler.AfterPropertyChangeSerialization(owner));
        return new PropertyChange(0, opType, target, flag, payload.AsMemory(0, length), default);
    }

    static IPropertyChangePublisher? PublisherOf(IPropertyContainer holder) =>
        (holder as IPropertyChangePublisher) ?? holder.GetRootContainer() as IPropertyChangePublisher;
}

/// <summary>What a change says besides its place: a name, key or index, a value, both or nothing.</summary>
readonly record struct ChangeData<TKey, TValue>(TKey Key, TValue Value, bool HasKey, bool HasValue);
