/*
 * Tells whether light from a direction reaches a place, and how high the ground is. The
 * constructor notes the highest ground in each square, then adds the pieces, which raises top and
 * feeds the key, and last takes the highest of all. IsOpen walks a ray from square to square and
 * uses these heights to skip what it passes above. The fields are filled during construction
 * alone, so threads can ask without locks.
 */
using System.Numerics;
using System.Runtime.InteropServices;
using System.Security.Cryptography;
using Engine;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Maths;

namespace Builder;

/// <summary>
/// What stands in the way of light: a ground and the meshes on it, sorted into the squares of a grid. Any number of threads may ask.
/// </summary>
sealed class LightRays {
    const float Square = 16, Smallest = 1.5f;           // metres: what is lower casts no shadow that one would see

    readonly record struct Thing(Surface Surface, Matrix4 ToLocal, Vector3 Low, Vector3 High);

    readonly GroundField field;
    readonly Vector3 corner, size;
    readonly int side;
    readonly float[] groundTop, top;                    // of each square
    readonly List<Thing>?[] things;
    readonly float highest;
    readonly IncrementalHash key = IncrementalHash.CreateHash(HashAlgorithmName.SHA256);

    /// <summary>Changes with whatever casts a shadow.</summary>
    public string Key { get; }

    public LightRays(GroundField field, Bounds whole, IEnumerable<ScenePiece> pieces, Func<ContentNode, (Surface? Surface, byte[] Key)> surfaceOf) {
        (this.field, corner, size) = (field, whole.Min, whole.Size);
        side = (int)MathF.Ceiling(Math.Max(size.X, size.Z) / Square);
        (groundTop, things) = (new float[side * side], new List<Thing>?[side * side]);
        Parallel.For(0, side, z => {
            for (int x = 0; x < side; x++) groundTop[z * side + x] = HighestIn(x, z);
        });
        // A copy, since Add raises top while groundTop must stay that of the bare ground.
        top = [.. groundTop];
        foreach (var piece in pieces) Add(piece, surfaceOf(piece.Mesh));
        highest = top.Max();
        key.AppendData(MemoryMarshal.AsBytes(field.Heights.AsSpan()));
        key.AppendData(MemoryMarshal.AsBytes([corner, size]));
        Key = Convert.ToHexString(key.GetHashAndReset());
    }

    float HighestIn(int x, int z) {
        // One point past the square counts too, since Ground reads between points: with 1 m
        // between them, square 1 takes 16 to 33. The step along x serves for z as well, so the
        // ground must be as deep as it is wide.
        float step = size.X / (field.Side - 1);
        int last = field.Side - 1, most = 0;
        for (int k = (int)(z * Square / step); k <= Math.Min(last, (int)((z + 1) * Square / step) + 1); k++)
            for (int i = (int)(x * Square / step); i <= Math.Min(last, (int)((x + 1) * Square / step) + 1); i++)
                most = Math.Max(most, field.Heights[k * field.Side + i]);
        return Tall(most);
    }

    void Add(ScenePiece piece, (Surface? Surface, byte[] Key) mesh) {
        if (mesh.Surface is not { } surface) return;
        var place = Matrix4.Pose(piece.Position, piece.Rotation, piece.Scale);
        var box = surface.Bounds.Transformed(place);
        // Left out before the key is fed, so a change to such a low piece leaves Key as it is.
        if (box.Size.Y < Smallest) return;
        key.AppendData(mesh.Key);
        key.AppendData(MemoryMarshal.AsBytes([place]));
        var thing = new Thing(surface, place.Inverse, box.Min, box.Max);
        for (int z = Math.Max(0, SquareOf(box.Min.Z - corner.Z)); z <= Math.Min(side - 1, SquareOf(box.Max.Z - corner.Z)); z++)
            for (int x = Math.Max(0, SquareOf(box.Min.X - corner.X)); x <= Math.Min(side - 1, SquareOf(box.Max.X - corner.X)); x++) {
                (things[z * side + x] ??= []).Add(thing);
                top[z * side + x] = Math.Max(top[z * side + x], box.Max.Y);
            }
    }

    /// <summary>
    /// Floor, not a cast, so that -1 m lies in square -1 and not in 0.
    /// </summary>
    static int SquareOf(float metres) => (int)MathF.Floor(metres / Square);

    float Tall(float height) => corner.Y + height / 65535 * size.Y;

    public float Ground(float x, float z) =>
        Tall(Grid.Between(field.Heights, field.Side, field.Side, (x - corner.X) / size.X * (field.Side - 1), (z - corner.Z) / size.Z * (field.Side - 1)));

    /// <summary>Whether light from a direction, which leads up, reaches a place.</summary>
    public bool IsOpen(Vector3 from, Vector3 way) {
        var lane = new Lane(from, way);
        // About 2 m over the ground: a way whose level part is 0.5 long gets steps of 4. The 0.05
        // keeps a steep way from dividing by zero and holds the step to 40.
        float step = 2 / Math.Max(0.05f, new Vector2(way.X, way.Z).Length()), at = 0;
        int x = SquareOf(from.X - corner.X), z = SquareOf(from.Z - corner.Z), alongX = way.X < 0 ? -1 : 1, alongZ = way.Z < 0 ? -1 : 1;
        float nextX = ToLine(from.X - corner.X, x, way.X), acrossX = Square / Math.Max(1e-6f, Math.Abs(way.X));
        float nextZ = ToLine(from.Z - corner.Z, z, way.Z), acrossZ = Square / Math.Max(1e-6f, Math.Abs(way.Z));
        // As uint a negative index becomes huge, so one test covers both ends; a ray that leaves
        // the grid is open.
        while ((uint)x < (uint)side && (uint)z < (uint)side) {
            // The height at which the ray enters the square is its lowest there, because the way
            // leads up; so one comparison with top can rule out the whole square.
            float end = Math.Min(nextX, nextZ), low = from.Y + way.Y * at;
            if (low > highest) return true;
            int square = z * side + x;
            if (low < top[square]) {
                if (low < groundTop[square])
                    for (float t = Math.Max(at, step); t < end; t += step)
                        if (from.Y + way.Y * t < Ground(from.X + way.X * t, from.Z + way.Z * t)) return false;
                // The box is tried before the mesh. A hit counts wherever along the ray it lies,
                // even in a later square.
                foreach (var thing in things[square] ?? [])
                    if (lane.To(thing.Low, thing.High, float.MaxValue) < float.MaxValue) {
                        float distance = float.MaxValue;
                        if (thing.Surface.Meets(thing.ToLocal.Point(from), thing.ToLocal.Direction(way), ref distance, out _)) return false;
                    }
            }
            at = end;
            if (nextX < nextZ) (x, nextX) = (x + alongX, nextX + acrossX); else (z, nextZ) = (z + alongZ, nextZ + acrossZ);
        }
        return true;
    }

    /// <summary>
    /// From 20 m, in square 1, a way of 0.5 reaches the line at 32 after 24, and one of -0.5 that
    /// at 16 after 8. A way of almost zero gets 1e9, so that the other axis is crossed first.
    /// </summary>
    static float ToLine(float from, int square, float way) => Math.Abs(way) < 1e-6f ? 1e9f : ((square + (way > 0 ? 1 : 0)) * Square - from) / way;
}
