using System.Numerics;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Runtime.Intrinsics.X86;

namespace Client.Content;

/// <summary>
/// Finds records of one length by a key inside them, without an object for any: keys are read where they lie.
/// They are hashes already, so their low bits choose the slot.
/// </summary>
sealed unsafe class RecordPositions : IDisposable {
    const int LookAhead = 8;                            // records

    readonly byte* records;
    readonly int count, stride, keyOffset, mask;
    int* slot;                                          // number of the record + 1; 0 is free
    Dictionary<ulong, List<int>>? more;                 // the second and later ones of a key

    public RecordPositions(byte* records, int count, int stride, int keyOffset) {
        (this.count, this.stride, this.keyOffset) = (count, stride, keyOffset);
        this.records = records;
        uint slots = BitOperations.RoundUpToPowerOf2((uint)count * 2 + 1);
        slot = (int*)NativeMemory.AllocZeroed(slots, sizeof(int));
        mask = (int)slots - 1;
    }

    public void Dispose() {
        NativeMemory.Free(slot);
        slot = null;
    }

    /// <summary>Also keeps all other records of the same key.</summary>
    public void AddAll() {
        for (int i = 0; i < count; i++) {
            Prepare(i);
            ulong key = KeyOf(i);
            int at = Slot(key);
            if (slot[at] == 0) slot[at] = i + 1;
            else if ((more ??= []).TryGetValue(key, out var others)) others.Add(i);
            else more.Add(key, [i]);
        }
    }

    /// <summary>The last record of a key replaces the others.</summary>
    public void AddLast() {
        for (int i = 0; i < count; i++) {
            Prepare(i);
            slot[Slot(KeyOf(i))] = i + 1;
        }
    }

    /// <summary>The record of a key, and those behind it; -1 when there is none.</summary>
    public int Find(ulong key, out List<int>? others) {
        others = null;
        int first = Find(key);
        if (first >= 0) more?.TryGetValue(key, out others);
        return first;
    }

    public int Find(ulong key) => slot[Slot(key)] - 1;

    // Memory is slow: the slots of later records are on their way, and then the records that these slots name.
    void Prepare(int record) {
        if (!Sse.IsSupported || record + LookAhead * 2 >= count) return;
        Sse.Prefetch0(slot + ((int)KeyOf(record + LookAhead * 2) & mask));
        if (slot[(int)KeyOf(record + LookAhead) & mask] is > 0 and int taken) Sse.Prefetch0(records + (long)(taken - 1) * stride + keyOffset);
    }

    int Slot(ulong key) {
        int at = (int)key & mask;
        while (slot[at] != 0 && KeyOf(slot[at] - 1) != key) at = at + 1 & mask;
        return at;
    }

    ulong KeyOf(int record) => Unsafe.ReadUnaligned<ulong>(records + (long)record * stride + keyOffset);
}
