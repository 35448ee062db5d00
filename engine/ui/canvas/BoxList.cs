using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Runtime.Intrinsics;

namespace Engine.UI;

/// <summary>Flat boxes, and whether another one meets any of them. They lie in blocks of 32, each with the box around them.</summary>
sealed class BoxList {
    const int Block = 32;

    float[] edges = new float[Block * 4];               // block by block: all left edges, all lower ones, and the others with their sign turned
    Vector128<float>[] around = new Vector128<float>[1];
    int count;

    public void Clear() => count = 0;

    public void Add(Vector3 min, Vector3 max) {
        int block = count / Block, at = block * Block * 4 + count++ % Block;
        if (block == around.Length) {
            Array.Resize(ref edges, edges.Length * 2);
            Array.Resize(ref around, block * 2);
        }
        var box = Vector128.Create(min.X, min.Y, -max.X, -max.Y);
        if (at == block * Block * 4) {
            edges.AsSpan(at, Block * 4).Fill(float.NaN);                // meets nothing
            around[block] = box;
        } else around[block] = Vector128.Min(around[block], box);
        (edges[at], edges[at + Block], edges[at + Block * 2], edges[at + Block * 3]) = (box[0], box[1], box[2], box[3]);
    }

    /// <summary>Whether one of them has some area in common with the box. Boxes that only touch don't meet.</summary>
    public bool Meets(Vector3 min, Vector3 max) {
        var box = Vector128.Create(max.X, max.Y, -min.X, -min.Y);
        Vector256<float> x = Vector256.Create(max.X), y = Vector256.Create(max.Y), z = Vector256.Create(-min.X), w = Vector256.Create(-min.Y);
        for (int block = 0; block * Block < count; block++) {
            if (!Vector128.LessThanAll(around[block], box)) continue;
            ref float first = ref edges[block * Block * 4];
            for (nuint i = 0; i < Block; i += 8) {
                var met = Vector256.LessThan(Vector256.LoadUnsafe(ref first, i), x) & Vector256.LessThan(Vector256.LoadUnsafe(ref first, i + Block), y)
                    & Vector256.LessThan(Vector256.LoadUnsafe(ref first, i + Block * 2), z)
                    & Vector256.LessThan(Vector256.LoadUnsafe(ref first, i + Block * 3), w);
                if (met != Vector256<float>.Zero) return true;
            }
        }
        return false;
    }
}
