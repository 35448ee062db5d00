using Engine.Jobs;

namespace Engine.Native;

/// <summary>Values in native memory, each once. A copy of this struct means the same set, and only one of the copies is disposed. Unchanged, it lists them in the same order.</summary>
public struct NativeSet<T> : IDisposable where T : unmanaged, IEquatable<T> {
    NativeMap<T, byte> map;

    /// <summary>An empty set.</summary>
    public NativeSet() : this(0) { }
    /// <summary>An empty set with room for so many values.</summary>
    public NativeSet(int capacity, Lifetime lifetime = Lifetime.Permanent) => map = new(capacity, lifetime);

    /// <summary>False before the constructor and after <see cref="Dispose"/>.</summary>
    public readonly bool IsCreated => map.IsCreated;
    /// <summary>How many values there are.</summary>
    public readonly int Count => map.Count;
    /// <summary>Adds a value; false when it was there.</summary>
    public readonly bool Add(T value) => map.TryAdd(value, 0);
    /// <summary>True when the value is there.</summary>
    public readonly bool Contains(T value) => map.ContainsKey(value);
    /// <summary>Takes a value out; false when it was not there.</summary>
    public readonly bool Remove(T value) => map.Remove(value);
    /// <summary>Takes all values out and keeps the room.</summary>
    public readonly void Clear() => map.Clear();
    /// <summary>Makes room for so many values.</summary>
    public readonly void EnsureCapacity(int capacity) => map.EnsureCapacity(capacity);

    /// <summary>For a loop over the values.</summary>
    public readonly Enumerator GetEnumerator() => new(map.GetEnumerator());
    /// <summary>Goes from value to value.</summary>
    public struct Enumerator {
        NativeMap<T, byte>.Enumerator entries;
        internal Enumerator(NativeMap<T, byte>.Enumerator entries) => this.entries = entries;
        /// <summary>Goes on; false at the end.</summary>
        public bool MoveNext() => entries.MoveNext();
        /// <summary>Where it stands.</summary>
        public readonly T Current => entries.Current.Key;
    }

    /// <summary>Gives the memory back.</summary>
    public void Dispose() => map.Dispose();
    /// <summary>Gives the memory back as soon as the job is done.</summary>
    public JobHandle DisposeAfter(JobHandle job) => map.DisposeAfter(job);
}
