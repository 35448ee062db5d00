using System.Globalization;
using System.Runtime.CompilerServices;
using System.Text;
using static TQ5.ClientTiming.HeartbeatFields;

namespace TQ5.ClientTiming;

/// <summary>
/// Measures how long the server takes to answer heartbeats. Each carries a tag that comes back; time counts from where the
/// message was encoded, and what the answer waited for the main thread doesn't count. Any thread.
/// </summary>
public sealed class HeartbeatCore(IMonotonicClock clock) {
    internal const int Heartbeat = 1, Batch = 2, EntityMessage = 4;
    const int MaxPacketBytes = 65536, MaxDebugBytes = 1024, PerOwnerLimit = 32;
    const int MaxReplyBytes = MaxPacketBytes + 2 * MaxDebugBytes, MaxGateBytes = MaxPacketBytes + 4 * MaxDebugBytes;
    const double ExpiryMs = 60000;

    readonly Lock gate = new();
    readonly ConditionalWeakTable<object, OwnerState> owners = [];
    readonly Pending?[] pending = new Pending?[128];
    readonly List<ReadOnlyMemory<byte>> replies = [];
    long sequence;

    sealed class OwnerState { public long Accepted; }

    sealed class Pending(object owner, OwnerState state, byte[] tag, long sequence, long prepared) {
        public readonly WeakReference<object> Owner = new(owner);
        public readonly OwnerState State = state;
        public readonly byte[] Tag = tag;
        public readonly long Sequence = sequence, Prepared = prepared;
        public long Sent;
        public bool HasHandoff;

        public bool IsOf(object owner) => Owner.TryGetTarget(out object? mine) && mine == owner;
    }

    /// <summary>Gives a heartbeat its tag; everything else stays as it is.</summary>
    public ReadOnlyMemory<byte> Prepare(object? owner, uint id, ReadOnlyMemory<byte> body) {
        if (owner == null || id != Heartbeat || body.Length > MaxPacketBytes) return body;
        if (!TryFind(body.Span, 1, Side.Request, out var earlier) || earlier.Length > MaxDebugBytes) return body;
        lock (gate) {
            long now = clock.Ticks;
            Prune(now);
            if (now < 0 || clock.Frequency < 1 || sequence == long.MaxValue) return body;
            string mark = string.Create(CultureInfo.InvariantCulture, $"tq5pt:{++sequence:x16}");
            byte[] tag = [.. Encoding.ASCII.GetBytes(mark), .. earlier.IsEmpty ? [] : "|"u8, .. earlier];
            byte[] stamped = Stamp(body.Span, tag);
            pending[FreeSlot(owner)] = new(owner, owners.GetOrCreateValue(owner), tag, sequence, now);
            return stamped;
        }
    }

    /// <summary>An encoded gate message that is sent now.</summary>
    public void HandoffEncoded(uint methodIndex, byte[]? buffer, int offset, int count) {
        if ((methodIndex & 0xFFFF) != EntityMessage || buffer == null || offset < 0 || count is < 0 or > MaxGateBytes || offset > buffer.Length - count) return;
        Handoff(ParametersOf(buffer.AsSpan(offset, count)));
    }

    /// <summary>The same for what it carries to an entity: the kind of the message, then its body.</summary>
    public void Handoff(ReadOnlySpan<byte> parameters) {
        if (parameters.Length is < 4 or > MaxReplyBytes || !parameters.StartsWith((ReadOnlySpan<byte>)[Heartbeat, 0, 0, 0])) return;
        if (!TryFind(parameters[4..], 1, Side.Request, out var tag) || tag.IsEmpty) return;
        lock (gate) {
            long now = clock.Ticks;
            Prune(now);
            int slot = Find(tag, null);
            if (slot < 0) return;
            var one = pending[slot]!;
            if (one.HasHandoff || now < one.Prepared) pending[slot] = null;
            else (one.Sent, one.HasHandoff) = (now, true);
        }
    }

    /// <summary>True when the message answers a heartbeat, alone or among others, that could be measured.</summary>
    public bool Receive(object? owner, uint id, ReadOnlyMemory<byte> body, double queueWaitMs, out float milliseconds) {
        milliseconds = 0;
        if (owner == null || id is not (Heartbeat or Batch)) return false;
        long arrival = clock.Ticks;
        lock (gate) {
            replies.Clear();
            if (id == Heartbeat) replies.Add(body); else if (!TrySplit(body, replies)) return false;
            foreach (var reply in replies) if (reply.Length > MaxReplyBytes || !TryFind(reply.Span, 2, Side.Reply, out _)) return false;
            if (replies.Count == 0) return false;
            Prune(clock.Ticks);
            OwnerState? state = null;
            long best = 0;
            foreach (var reply in replies) {
                TryFind(reply.Span, 2, Side.Reply, out var tag);
                int slot = tag.IsEmpty ? -1 : Find(tag, owner);
                if (slot < 0) continue;
                var one = pending[slot]!;
                pending[slot] = null;
                if (one.Sequence <= Math.Max(one.State.Accepted, best) || !TryMeasure(one, arrival, queueWaitMs, out double ms)) continue;
                (best, milliseconds, state) = (one.Sequence, (float)ms, one.State);
            }
            if (state == null) return false;
            state.Accepted = best;
            return true;
        }
    }

    /// <summary>What this owner has sent is forgotten.</summary>
    public void Reset(object? owner) {
        lock (gate) {
            Prune(clock.Ticks);
            if (owner == null) return;
            for (int i = 0; i < pending.Length; i++) if (pending[i]?.IsOf(owner) == true) pending[i] = null;
            owners.Remove(owner);
        }
    }

    bool TryMeasure(Pending one, long arrival, double queueWaitMs, out double ms) {
        ms = (arrival - one.Sent) * 1000.0 / clock.Frequency - queueWaitMs;
        return one.HasHandoff && one.Sent <= arrival && one.Sent >= one.Prepared && clock.Frequency >= 1 && queueWaitMs >= 0 && ms is >= 0 and <= ExpiryMs;
    }

    int Find(ReadOnlySpan<byte> tag, object? owner) {
        for (int i = 0; i < pending.Length; i++)
            if (pending[i] is { } one && one.Tag.AsSpan().SequenceEqual(tag) && (owner == null || one.IsOf(owner))) return i;
        return -1;
    }

    // The oldest one goes when this owner has too many, or when all places are taken.
    int FreeSlot(object owner) {
        int free = -1, oldest = -1, oldestOwn = -1, own = 0;
        for (int i = 0; i < pending.Length; i++) {
            if (pending[i] is not { } one) { if (free < 0) free = i; continue; }
            if (oldest < 0 || one.Sequence < pending[oldest]!.Sequence) oldest = i;
            if (!one.IsOf(owner)) continue;
            own++;
            if (oldestOwn < 0 || one.Sequence < pending[oldestOwn]!.Sequence) oldestOwn = i;
        }
        return own >= PerOwnerLimit ? oldestOwn : free >= 0 ? free : oldest;
    }

    void Prune(long now) {
        for (int i = 0; i < pending.Length; i++)
            if (pending[i] is { } one && IsOver(one, now)) pending[i] = null;
    }

    bool IsOver(Pending one, long now) {
        if (clock.Frequency < 1 || one.Prepared > now || !one.Owner.TryGetTarget(out _)) return true;
        return (now - one.Prepared) * 1000.0 / clock.Frequency > ExpiryMs;
    }
}
