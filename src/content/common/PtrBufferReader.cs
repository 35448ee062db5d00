using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Text;
using Engine;
using Vexmoor.Base;

namespace ZkAsset;

/// <summary>
/// Reads a little-endian file in native memory from front to back. A read past the end logs a line, consumes nothing and gives 0.
/// Names recur all over such files, so equal ones are decoded once and given out as one string.
/// </summary>
public sealed unsafe class PtrBufferReader : IDisposable {
    const int BytesOfName = 40, FewNames = 128, ManyNames = 65_535;

    delegate string? KnownName(ReadOnlySpan<byte> bytes);

    readonly UnmanagedDataView m_unmanagedData;
    Dictionary<Name, string>? _stringCache;             // from the first text on
    KnownName? named;                                   // finds those that became keys of a table
    readonly Lock ReadLock = new();                     // takes longer than a number, so composite reads enter it once
    int offset;

    public PtrBufferReader(UnmanagedDataView data) {
        if (data.pointer == 0 || data.length < 1) throw new ArgumentException("UnmanagedDataView is null or invalid.");
        m_unmanagedData = data;
    }

    /// <summary>Something was asked for that lay past the end, so what was read is not all of it.</summary>
    public bool HasRunOut { get; private set; }

    public int Capacity => m_unmanagedData.length;
    byte* Cursor => (byte*)m_unmanagedData.pointer + offset;

    public byte ReadByte() => Read<byte>();
    public ushort ReadUInt16() => Read<ushort>();
    public uint ReadUInt32() => Read<uint>();
    public ulong ReadUInt64() => Read<ulong>();
    public bool ReadBool() => ReadByte() == 1;

    public string ReadAscii() {
        lock (ReadLock) return TakeAscii();
    }

    /// <summary>
    /// Reads so many names, each with its value behind it, into a table that compares with <see cref="StoredNames"/>. Of equal names the last one counts.
    /// </summary>
    public void ReadNamed<T>(int count, Dictionary<string, T> into) where T : unmanaged {
        var names = into.GetAlternateLookup<ReadOnlySpan<byte>>();
        lock (ReadLock) {
            for (int i = 0; i < count; i++) {
                int length = Take<ushort>();
                if (!CheckReadIndex(length)) return;
                ref var value = ref CollectionsMarshal.GetValueRefOrAddDefault(names, new ReadOnlySpan<byte>(Cursor, length), out _);
                offset += length;
                value = Take<T>();
            }
            named = bytes => names.TryGetValue(bytes, out string? name, out _) ? name : null;
        }
    }

    public string[] ReadAsciiArray() {
        lock (ReadLock) {
            uint count = Take<uint>();
            if (count > Capacity / sizeof(ushort)) {    // even empty texts take their length
                Log.Error($"Text count out of range, offset: {offset}, count: {count}, capacity: {Capacity}");
                return [];
            }
            var texts = new string[count];
            for (int i = 0; i < texts.Length; i++) texts[i] = TakeAscii();
            return texts;
        }
    }

    public ushort[] ReadUInt16Array() {
        lock (ReadLock) {
            var values = new ushort[Take<ushort>()];
            for (int i = 0; i < values.Length; i++) values[i] = Take<ushort>();
            return values;
        }
    }

    /// <summary>Goes to a place counted from the start of the block, forwards or backwards.</summary>
    public void MoveForwardOffset(int startOffset) {
        lock (ReadLock) {
            if ((uint)startOffset > (uint)Capacity) throw new ArgumentOutOfRangeException(nameof(startOffset), "Start offset is out of range.");
            offset = startOffset;
        }
    }

    public int GetPtrOffset() => offset;

    public void Dispose() {
        lock (ReadLock) {
            offset = 0;
            (_stringCache, named) = (null, null);
        }
    }

    T Read<T>() where T : unmanaged {
        lock (ReadLock) return Take<T>();
    }

    // Both only within the lock.
    string TakeAscii() {
        int length = Take<ushort>();
        if (length == 0 || !CheckReadIndex(length)) return "";
        string text = GetCachedString(new Name(Cursor, length));
        offset += length;
        return text;
    }

    T Take<T>() where T : unmanaged {
        if (!CheckReadIndex(sizeof(T))) return default;
        var value = Unsafe.ReadUnaligned<T>(Cursor);
        offset += sizeof(T);
        return value;
    }

    bool CheckReadIndex(int count) {
        if (count <= Capacity - offset) return true;
        HasRunOut = true;
        Log.Error($"Check rad index out of range, offset: {offset}, count: {count}, capacity: {Capacity}");
        return false;
    }

    string GetCachedString(Name name) {
        _stringCache ??= new(Math.Clamp((Capacity - offset) / BytesOfName, FewNames, ManyNames));
        return CollectionsMarshal.GetValueRefOrAddDefault(_stringCache, name, out _) ??= (named == null ? null : named(name.Bytes))
            ?? Encoding.ASCII.GetString(name.Bytes);
    }

    // Points into the block, which has to be there for every read anyway.
    readonly struct Name(byte* start, int length) : IEquatable<Name> {
        readonly int hash = StoredNames.Hash(new(start, length));

        public ReadOnlySpan<byte> Bytes => new(start, length);
        public bool Equals(Name other) => hash == other.hash && Bytes.SequenceEqual(other.Bytes);
        public override bool Equals(object? other) => other is Name name && Equals(name);
        public override int GetHashCode() => hash;
    }
}
