using System.Diagnostics.CodeAnalysis;
using System.Runtime.CompilerServices;
using Engine.Jobs;

namespace Engine.Native;

/// <summary>
/// Values by key in native memory. A copy of this struct means the same map, and only one of the copies is disposed. Values keep their address until it
/// grows; unchanged, it lists them in the same order.
/// </summary>
public unsafe struct NativeMap<TKey, TValue> : IDisposable where TKey : unmanaged, IEquatable<TKey> where TValue : unmanaged {
    struct Entry {
        public int Next;                                // in the chain of its bucket, -1 at the end; free ones: below -1
        public TKey Key;
        public TValue Value;
    }
    struct Body {
        public Entry* Entries;                          // followed by the buckets: number of the first entry + 1
        public int* Buckets;
        public int Used, Free, FirstFree, Capacity;     // the capacity is a power of two, with as many buckets
        public Lifetime Lifetime;
    }
    Body* body;

    /// <summary>An empty map.</summary>
    public NativeMap() : this(0) { }
    /// <summary>An empty map with room for so many values.</summary>
    public NativeMap(int capacity, Lifetime lifetime = Lifetime.Permanent) {
        body = (Body*)NativeHeap.Allocate(sizeof(Body), lifetime);
        body->Lifetime = lifetime;
        body->FirstFree = -1;
        Resize(Math.Max(capacity, 8));
    }

    /// <summary>False before the constructor and after <see cref="Dispose"/>.</summary>
    public readonly bool IsCreated => body != null;
    /// <summary>How many values there are.</summary>
    public readonly int Count => body->Used - body->Free;

    /// <summary>The value of a key. Reading throws when there is none; writing adds or replaces it.</summary>
    public readonly TValue this[TKey key] {
        get => TryGetValue(key, out var value) ? value : throw new KeyNotFoundException($"No value for {key}");
        set => GetOrAdd(key, out _) = value;
    }
    /// <summary>True when the key has a value.</summary>
    public readonly bool ContainsKey(TKey key) => Find(key) >= 0;
    /// <summary>Finds the value of a key.</summary>
    public readonly bool TryGetValue(TKey key, [MaybeNullWhen(false)] out TValue value) {
        int at = Find(key);
        value = at >= 0 ? body->Entries[at].Value : default;
        return at >= 0;
    }
    /// <summary>Adds a value; throws when the key has one.</summary>
    public readonly void Add(TKey key, TValue value) {
        if (!TryAdd(key, value)) throw new ArgumentException($"There is a value for {key}", nameof(key));
    }
    /// <summary>Adds a value; false, and nothing changed, when the key has one.</summary>
    public readonly bool TryAdd(TKey key, TValue value) {
        ref var place = ref GetOrAdd(key, out bool existed);
        if (!existed) place = value;
        return !existed;
    }
    /// <summary>The place of a key's value in memory; a new one is zero.</summary>
    public readonly ref TValue GetOrAdd(TKey key, out bool existed) {
        int at = Find(key);
        existed = at >= 0;
        if (existed) return ref body->Entries[at].Value;
        if (body->Free > 0) {
            at = body->FirstFree;
            body->FirstFree = -2 - body->Entries[at].Next - 1;
            body->Free--;
        } else {
            if (body->Used == body->Capacity) Resize(body->Capacity * 2);
            at = body->Used++;
        }
        ref int bucket = ref Bucket(key);
        body->Entries[at] = new() { Next = bucket - 1, Key = key };
        bucket = at + 1;
        return ref body->Entries[at].Value;
    }
    /// <summary>Takes a value out; false when there was none.</summary>
    public readonly bool Remove(TKey key) {
        ref int link = ref Bucket(key);
        int before = -1;
        for (int at = link - 1; at >= 0; before = at, at = body->Entries[at].Next) {
            if (!body->Entries[at].Key.Equals(key)) continue;
            if (before < 0) link = body->Entries[at].Next + 1; else body->Entries[before].Next = body->Entries[at].Next;
            body->Entries[at].Next = -2 - (body->FirstFree + 1);
            body->FirstFree = at;
            body->Free++;
            return true;
        }
        return false;
    }
    /// <summary>Takes all values out and keeps the room.</summary>
    public readonly void Clear() {
        new Span<int>(body->Buckets, body->Capacity).Clear();
        (body->Used, body->Free, body->FirstFree) = (0, 0, -1);
    }
    /// <summary>Makes room for so many values.</summary>
    public readonly void EnsureCapacity(int capacity) { if (capacity > body->Capacity) Resize(capacity); }

    readonly int Find(TKey key) {
        var entries = body->Entries;
        int at = Bucket(key) - 1;
        while (at >= 0 && !entries[at].Key.Equals(key)) at = entries[at].Next;
        return at;
    }

    // Many keys are numbers that count up or hold flags below: the product spreads all their bits into the upper ones.
    readonly ref int Bucket(TKey key) =>
        ref body->Buckets[unchecked((uint)key.GetHashCode() * 0x9E3779B1u) >> 32 - BitOperations.Log2((uint)body->Capacity)];

    readonly void Resize(int capacity) {
        capacity = checked((int)BitOperations.RoundUpToPowerOf2((uint)capacity));
        var old = body->Entries;
        body->Entries = (Entry*)NativeHeap.Allocate(capacity * (nint)(sizeof(Entry) + sizeof(int)), body->Lifetime, clear: false);
        body->Buckets = (int*)(body->Entries + capacity);
        body->Capacity = capacity;
        new Span<int>(body->Buckets, capacity).Clear();
        new Span<Entry>(old, body->Used).CopyTo(new(body->Entries, capacity));
        NativeHeap.Free(old);
        for (int at = 0; at < body->Used; at++) {
            if (body->Entries[at].Next < -1) continue;
            ref int bucket = ref Bucket(body->Entries[at].Key);
            body->Entries[at].Next = bucket - 1;
            bucket = at + 1;
        }
    }

    /// <summary>For a loop over keys and values.</summary>
    public readonly Enumerator GetEnumerator() => new(body);
    /// <summary>Goes from value to value.</summary>
    public struct Enumerator {
        readonly Body* body;
        int at;
        internal Enumerator(void* body) {
            this.body = (Body*)body;
            at = -1;
        }
        /// <summary>Goes on; false at the end.</summary>
        public bool MoveNext() {
            while (++at < body->Used) if (body->Entries[at].Next >= -1) return true;
            return false;
        }
        /// <summary>Where it stands.</summary>
        public readonly KeyValuePair<TKey, TValue> Current => new(body->Entries[at].Key, body->Entries[at].Value);
    }

    /// <summary>Gives the memory back.</summary>
    public void Dispose() {
        if (body == null) return;
        NativeHeap.Free(body->Entries);
        NativeHeap.Free(body);
        body = null;
    }
    /// <summary>Gives the memory back as soon as the job is done.</summary>
    public JobHandle DisposeAfter(JobHandle job) {
        if (body == null) return job;
        var freed = FreeJob.After(job, body->Entries, body);
        body = null;
        return freed;
    }
}
