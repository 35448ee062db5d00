using System.Runtime.InteropServices;
using Engine.Scenes;

namespace Engine.Graphics;

/// <summary>Occlusion culling: what lies in the shadows that occluders would cast if the eye were a lamp. Jobs may ask it until the frame ends.</summary>
internal readonly unsafe struct Occlusion {
    const int Most = 16, MostPlanes = 9;
    const float Smallest = 0.05f;                       // half its size by its distance: what is smaller hides next to nothing

    struct Block { public fixed float Planes[MostPlanes * 4]; public int Sides, Layers; }

    readonly Block* blocks;
    readonly int count;

    /// <summary>Of the occluders that hide something from there.</summary>
    public Occlusion(Vector3 eye) {
        if (Occluder.All.Count == 0) return;
        blocks = (Block*)NativeHeap.Allocate(Most * sizeof(Block), Lifetime.Frame);
        var all = new HashCode();
        foreach (var one in Occluder.All) {
            if (count == Most) break;
            ref var block = ref blocks[count];
            block.Sides = Shadow(one, eye, PlanesOf(ref block));
            block.Layers = one.Hides.Bits;
            if (block.Sides <= 0) continue;
            all.AddBytes(MemoryMarshal.AsBytes(PlanesOf(ref block)[..block.Sides]));
            all.Add(block.Layers);
            count++;
        }
        if (count > 0) Mark = all.ToHashCode();
    }

    static Span<Vector4> PlanesOf(ref Block block) => MemoryMarshal.Cast<float, Vector4>(MemoryMarshal.CreateSpan(ref block.Planes[0], MostPlanes * 4));

    /// <summary>Another number when they are others, or stand elsewhere.</summary>
    public int Mark { get; }

    /// <summary>Keeps the slots that may be seen, and gives their number.</summary>
    public int Hide(int* seen, int found) {
        if (count == 0) return found;
        int left = 0;
        for (int i = 0; i < found; i++) {
            int slot = seen[i];
            var centre = new Vector3(Drawables.CentreX[slot], Drawables.CentreY[slot], Drawables.CentreZ[slot]);
            var extents = new Vector3(Drawables.ExtentX[slot], Drawables.ExtentY[slot], Drawables.ExtentZ[slot]);
            if (!Hides(centre, extents, 1 << Drawables.Traits[slot].Layer)) seen[left++] = slot;
        }
        return left;
    }

    /// <summary>Whether a box on these layers lies wholly behind one of them.</summary>
    public bool Hides(Vector3 centre, Vector3 extents, int layers) {
        for (int b = 0; b < count; b++) {
            ref var block = ref blocks[b];
            if ((layers & ~block.Layers) == 0 && IsInside(PlanesOf(ref block)[..block.Sides], centre, extents)) return true;
        }
        return false;
    }

    static bool IsInside(ReadOnlySpan<Vector4> shadow, Vector3 centre, Vector3 extents) {
        foreach (var plane in shadow) if (Vector4.Dot(plane, new(centre, 1)) < Vector3.Dot(Vector3.Abs(plane.AsVector3()), extents)) return false;
        return true;
    }

    // Behind the faces that look at the eye, and within the outline that it sees. 0: it stands in the block, or far off.
    static int Shadow(Occluder block, Vector3 eye, Span<Vector4> into) {
        var transform = block.Transform;
        var centre = transform.ToWorld(block.Centre);
        Span<Vector3> half = [
            transform.ToWorld(block.Centre + new Vector3(block.Size.X / 2, 0, 0)) - centre,
            transform.ToWorld(block.Centre + new Vector3(0, block.Size.Y / 2, 0)) - centre,
            transform.ToWorld(block.Centre + new Vector3(0, 0, block.Size.Z / 2)) - centre,
        ];
        var way = eye - centre;
        if (half[0].Length() + half[1].Length() + half[2].Length() < Smallest * way.Length()) return 0;

        Span<int> front = stackalloc int[3];            // the face of each axis that the eye sees: -1, 1, or 0 for neither
        int sides = 0;
        for (int i = 0; i < 3; i++) {
            float length = half[i].Length(), at = length > 0 ? Vector3.Dot(way, half[i]) / length : 0;
            if (length == 0) return 0;
            if (MathF.Abs(at) <= length) continue;
            front[i] = MathF.Sign(at);
            var normal = half[i] * (-front[i] / length);
            into[sides++] = new(normal, length - Vector3.Dot(normal, centre));
        }
        if (sides == 0) return 0;
        for (int along = 0; along < 3; along++) {
            int a = (along + 1) % 3, b = (along + 2) % 3;
            for (int corner = 0; corner < 4; corner++) {
                int signA = (corner & 1) * 2 - 1, signB = (corner & 2) - 1;
                if (front[a] == signA == (front[b] == signB)) continue;     // both faces are seen, or none: not on the outline
                var edge = half[a] * signA + half[b] * signB - way;         // from the eye to the middle of the edge
                var normal = Vector3.Normalize(Vector3.Cross(edge, half[along]));
                if (Vector3.Dot(normal, way) > 0) normal = -normal;         // the block is inside
                into[sides++] = new(normal, -Vector3.Dot(normal, eye));
            }
        }
        return sides;
    }
}
