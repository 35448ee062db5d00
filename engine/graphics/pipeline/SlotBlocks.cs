/*
 * Keeps one bounding box per block of 64 slots, as centre and half size in separate native arrays,
 * worked out from the slots' own boxes in Drawables. SetRoom sizes the arrays and marks all blocks
 * as changed, and Note marks the block of one slot. Refresh then fits only marked blocks again, so
 * it has to run after the notes and before the boxes are read.
 */
using System.Runtime.InteropServices;
using System.Runtime.Intrinsics;

namespace Engine.Graphics;

/// <summary>A box around each 64 slots: a view passes over most of what it doesn't see without a look at every one.</summary>
internal static unsafe class SlotBlocks {
    public const int Size = 64;

    const int AtOnce = 8;
    static bool* changed;
    static bool isAnyChanged;
    static int count;

    public static float* CentreX, CentreY, CentreZ, ExtentX, ExtentY, ExtentZ;

    /// <summary>For so many slots.</summary>
    public static void SetRoom(int slots) {
        // Never below eight, so a load of eight floats from the start stays inside the arrays: 256
        // slots would give 4 boxes, and get 8.
        count = Math.Max(AtOnce, slots / Size);
        CentreX = Room(CentreX); CentreY = Room(CentreY); CentreZ = Room(CentreZ);
        ExtentX = Room(ExtentX); ExtentY = Room(ExtentY); ExtentZ = Room(ExtentZ);
        changed = (bool*)NativeMemory.Realloc(changed, (nuint)count);
        // Reallocated memory holds no usable boxes, so each block counts as empty until Refresh
        // has fitted it.
        new Span<float>(ExtentX, count).Fill(Drawables.Absent);
        new Span<bool>(changed, count).Fill(true);
        isAnyChanged = true;
    }

    static float* Room(float* array) => (float*)NativeMemory.AlignedRealloc(array, (nuint)(count * sizeof(float)), 64);

    /// <summary>The box of a slot is another one.</summary>
    public static void Note(int slot) => changed[slot / Size] = isAnyChanged = true;

    /// <summary>Before a view looks.</summary>
    public static void Refresh() {
        if (!isAnyChanged) return;
        isAnyChanged = false;
        // Blocks past the slots in use are passed over and keep their mark.
        for (int b = 0; b * Size < Drawables.Count; b++) {
            if (!changed[b]) continue;
            changed[b] = false;
            Fit(b);
        }
    }

    static void Fit(int block) {
        var (lowX, lowY, lowZ) = (Vector256.Create(float.MaxValue), Vector256.Create(float.MaxValue), Vector256.Create(float.MaxValue));
        var (highX, highY, highZ) = (-lowX, -lowY, -lowZ);
        for (int s = block * Size; s < (block + 1) * Size; s += AtOnce) {
            var half = Vector256.Load(Drawables.ExtentX + s);
            // The X extent alone tells whether a slot is there; a negative one keeps it out on all
            // three axes.
            var isThere = Vector256.GreaterThanOrEqual(half, Vector256<float>.Zero);
            Reach(Drawables.CentreX + s, half, isThere, ref lowX, ref highX);
            Reach(Drawables.CentreY + s, Vector256.Load(Drawables.ExtentY + s), isThere, ref lowY, ref highY);
            Reach(Drawables.CentreZ + s, Vector256.Load(Drawables.ExtentZ + s), isThere, ref lowZ, ref highZ);
        }
        (CentreX[block], ExtentX[block]) = Between(lowX, highX);
        (CentreY[block], ExtentY[block]) = Between(lowY, highY);
        (CentreZ[block], ExtentZ[block]) = Between(lowZ, highZ);
    }

    static void Reach(float* centre, Vector256<float> half, Vector256<float> isThere, ref Vector256<float> low, ref Vector256<float> high) {
        var at = Vector256.Load(centre);
        low = Vector256.ConditionalSelect(isThere, Vector256.Min(low, at - half), low);
        high = Vector256.ConditionalSelect(isThere, Vector256.Max(high, at + half), high);
    }

    static (float Centre, float Extent) Between(Vector256<float> lows, Vector256<float> highs) {
        float low = float.MaxValue, high = float.MinValue;
        for (int i = 0; i < AtOnce; i++) (low, high) = (Math.Min(low, lows[i]), Math.Max(high, highs[i]));
        // Still crossed, as Fit set them out: no slot of the block was there.
        if (low > high) return (0, Drawables.Absent);
        // Halved before adding, so large bounds don't overflow. From 2 to 6 gives centre 4 and
        // extent 2.000008.
        float centre = low / 2 + high / 2;
        return (centre, Math.Max(high - centre, centre - low) + 1e-6f * (Math.Abs(low) + Math.Abs(high)));     // rounding leaves nobody outside
    }
}
