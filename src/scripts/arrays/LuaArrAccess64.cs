using System.Numerics;
using System.Runtime.CompilerServices;
using Client.Scripts;

namespace Client.Scripts;

/// <summary>
/// Reads and writes the array part of a Lua 5.4 table in place, in a 64-bit process. Only numbers and plain addresses
/// are written: Lua's collector doesn't look at those. The table's own address never changes, that of its array may at
/// any time, so it is read anew in every call.
/// </summary>
public sealed unsafe class LuaArrAccess64 : LuaArrAccess {
    const int nil = 0, empty = 0x10, address = 2, integer = 3, floating = 0x13;

    Lua.TableParts* m_kTableRawPtr;
    LuaTable? held;

    public override string ToString() => $"LuaTablePin64 {(long)m_kTableRawPtr}";

    public override void OnPin(nint address) => m_kTableRawPtr = (Lua.TableParts*)address;

    /// <summary>Pins a table and keeps it alive until <see cref="OnGC"/>, or until its scripts end.</summary>
    internal void Pin(nint raw, LuaTable table) {
        OnGC();
        held = table;
        table.Env.Pinned.Add(this);
        OnPin(raw);
    }

    public override void OnGC() {
        m_kTableRawPtr = null;
        held?.Dispose();
        held = null;
    }

    public override bool IsValid() => m_kTableRawPtr != null;

    /// <summary>After "#" Lua may have stored a hint in place of the size, which is then the next power of two.</summary>
    public override uint GetArrayCapacity() {
        if (m_kTableRawPtr == null) return 0;
        uint size = m_kTableRawPtr->Length;
        return (m_kTableRawPtr->Flags & Lua.TableParts.HasHint) != 0 ? BitOperations.RoundUpToPowerOf2(size) : size;
    }

    public override int GetInt(int index) => (int)GetLong(index);

    public override void SetInt(int index, int value) => SetLong(index, value);

    public override double GetDouble(int index) {
        long* slot = Slot(index);
        if (slot == null) return 0;
        double value = KindOf(slot) == floating ? *(double*)slot : Whole(slot, index);
        return !double.IsNaN(value) ? value : throw new LuaAdapterException($"element {index} is nan (0/0)");
    }

    static long KindOf(long* slot) => slot[1] & 0x3F;

    // What is nil has any value: it counts as 0.
    static long Whole(long* slot, int index) => KindOf(slot) switch {
        integer or address => *slot,
        nil or empty => 0,
        _ => throw new LuaAdapterException($"element {index} is no number")
    };

    public override void SetDouble(int index, double value) => Set(index, BitConverter.DoubleToInt64Bits(value), floating);

    public override long GetLightUserData(int index) => GetLong(index);

    public override void SetLightUserData(int index, long value) => Set(index, value, address);

    /// <summary>Numbers with a fraction lose it, as in calls: in scripts 6 / 2 is 3.0.</summary>
    public override long GetLong(int index) {
        long* slot = Slot(index);
        return slot == null ? 0 : KindOf(slot) == floating ? (long)GetDouble(index) : Whole(slot, index);
    }

    public override void SetLong(int index, long value) => Set(index, value, integer);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    void Set(int index, long value, int tag) {
        long* slot = Slot(index);
        if (slot == null) return;
        *slot = value;
        *(int*)(slot + 1) = tag;
    }

    /// <summary>None when nothing is pinned; throws for an index outside.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    long* Slot(int index) {
        var table = m_kTableRawPtr;
        if (table != null && (uint)index - 1 < table->Length) return (long*)(table->List + (index - 1));
        return Rare(index);
    }

    long* Rare(int index) {
        uint capacity = GetArrayCapacity();
        if ((uint)index - 1 < capacity) return (long*)(m_kTableRawPtr->List + (index - 1));
        LuaAdapterException.ThrowIfNeeded(m_kTableRawPtr == null, index, capacity);
        return null;
    }
}
