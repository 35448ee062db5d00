using System.Runtime.CompilerServices;
using System.Runtime.Intrinsics;
using Engine.Native;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>
/// The level that is drawn at each of the finest nodes. Levels count from a number that grows with each choice, so that what an earlier one
/// has left lies below them all, and the map is cleared once in a while only. A border without levels saves asking for the terrain's edge.
/// </summary>
unsafe struct LodMap(int width, int height) : IDisposable {
    NativeArray<byte> places = new((height + 2) * (width + 1));
    readonly int row = width + 1;
    int zero = 1;

    /// <summary>Forgets all levels. Those that follow lie below the given number.</summary>
    public void Clear(int levels) {
        zero += levels;
        if (zero + levels <= byte.MaxValue + 1) return;
        places.Span.Clear();
        zero = 1;
    }

    /// <summary>The level at the first corner of a node; below 0 where nothing is drawn.</summary>
    public readonly int this[uint x, uint y, uint lod] => *Place(x, y, lod) - zero;

    /// <summary>How many levels coarser it is beyond the edges at -x, -z, +x and +z. Not above 0 where it isn't coarser.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public readonly Vector128<int> Coarser(uint x, uint y, uint lod) {
        byte* place = Place(x, y, lod);
        return Vector128.Create(place[-1], place[-row], place[1 << (int)lod], place[row << (int)lod]) - Vector128.Create(zero + (int)lod);
    }

    /// <summary>Writes a node's level to all of its places.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public readonly void Mark(uint x, uint y, uint lod) {
        byte* place = Place(x, y, lod);
        byte value = (byte)(zero + (int)lod);
        if (lod == 0) *place = value;
        else MarkLarge(place, lod, value);
    }

    readonly void MarkLarge(byte* place, uint lod, byte value) {
        int side = 1 << (int)lod;
        for (int i = 0; i < side; i++, place += row)
            if (side == 2) Unsafe.WriteUnaligned(place, (ushort)(value * 0x0101));
            else if (side == 4) Unsafe.WriteUnaligned(place, value * 0x01010101u);
            else if (side == 8) Unsafe.WriteUnaligned(place, value * 0x0101010101010101ul);
            else for (int at = 0; at < side; at += 16) Vector128.Create(value).Store(place + at);
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    readonly byte* Place(uint x, uint y, uint lod) => places.Pointer + row + (int)(y << (int)lod) * row + (int)(x << (int)lod);

    public void Dispose() => places.Dispose();
}
