using Engine.Scenes;

namespace Engine.Graphics;

/// <summary>Occlusion culling: takes out of a view what lies in the shadows that occluders would cast if the eye were a lamp.</summary>
internal static unsafe class Occlusion {
    const int Most = 16, MostPlanes = 9;
    const float Smallest = 0.05f;                       // half its size by its distance: what is smaller hides next to nothing

    static readonly Vector4[] planes = new Vector4[Most * MostPlanes];
    static readonly int[] counts = new int[Most], layers = new int[Most];

    /// <summary>Keeps the slots that may be seen from there, and gives their number.</summary>
    public static int Hide(Vector3 eye, int* seen, int count) {
        int blocks = 0;
        foreach (var one in Occluder.All) {
            if (blocks == Most) break;
            int sides = Shadow(one, eye, planes.AsSpan(blocks * MostPlanes, MostPlanes));
            if (sides <= 0) continue;
            counts[blocks] = sides;
            layers[blocks++] = one.Hides.Bits;
        }
        if (blocks == 0) return count;
        int left = 0;
        for (int i = 0; i < count; i++) if (!IsHidden(seen[i], blocks)) seen[left++] = seen[i];
        return left;
    }

    static bool IsHidden(int slot, int blocks) {
        int layer = 1 << Drawables.Traits[slot].Layer;
        var centre = new Vector3(Drawables.CentreX[slot], Drawables.CentreY[slot], Drawables.CentreZ[slot]);
        var extent = new Vector3(Drawables.ExtentX[slot], Drawables.ExtentY[slot], Drawables.ExtentZ[slot]);
        for (int b = 0; b < blocks; b++) if ((layers[b] & layer) != 0 && IsInside(planes.AsSpan(b * MostPlanes, counts[b]), centre, extent)) return true;
        return false;
    }

    static bool IsInside(ReadOnlySpan<Vector4> shadow, Vector3 centre, Vector3 extent) {
        foreach (var plane in shadow) if (Vector4.Dot(plane, new(centre, 1)) < Vector3.Dot(Vector3.Abs(plane.AsVector3()), extent)) return false;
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
