using System.Numerics;
using System.Runtime.CompilerServices;

/// <summary>
/// Finds records of one length by a key inside them, without an object for any: keys are read where they lie.
/// They are hashes already, so their low bits choose the slot.
/// </summary>
sealed unsafe class RecordPositions(byte* records, int count, int stride, int keyOffset) {
    readonly int[] slots = new int[(int)BitOperations.RoundUpToPowerOf2((uint)count * 2 + 1)];     // number of the record + 1; 0 is free
    Dictionary<ulong, List<int>>? more;                 // the second and later ones of a key

    /// <summary>Also keeps all other records of the same key.</summary>
    public void AddAll() {
        for (int i = 0; i < count; i++) {
            ulong key = KeyOf(i);
            ref int slot = ref Slot(key);
            if (slot == 0) slot = i + 1;
            else if ((more ??= []).TryGetValue(key, out var others)) others.Add(i);
            else more.Add(key, [i]);
        }
    }

    /// <summary>The last record of a key replaces the others.</summary>
    public void AddLast() { for (int i = 0; i < count; i++) Slot(KeyOf(i)) = i + 1; }

    /// <summary>The record of a key, and those behind it; -1 when there is none.</summary>
    public int Find(ulong key, out List<int>? others) {
        others = null;
        int first = Slot(key) - 1;
        if (first >= 0) more?.TryGetValue(key, out others);
        return first;
    }

    public int Find(ulong key) => Slot(key) - 1;

    ref int Slot(ulong key) {
        int mask = slots.Length - 1;
        for (int at = (int)key & mask; ; at = at + 1 & mask) {
            ref int slot = ref slots[at];
            if (slot == 0 || KeyOf(slot - 1) == key) return ref slot;
        }
    }

    ulong KeyOf(int record) => Unsafe.ReadUnaligned<ulong>(records + (long)record * stride + keyOffset);
}
