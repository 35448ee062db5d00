using System.Runtime.CompilerServices;
using Engine.Jobs;

namespace Engine.Graphics;

public sealed unsafe partial class Mesh {
    int frame = -1;                                     // the only one in which its vertices count; -1: always

    /// <summary>
    /// Gives the mesh other vertices for the coming picture alone, in which it keeps its triangles: for what is written anew in each frame.
    /// Jobs bring them to the GPU, and nobody can read them any more. After <see cref="Clear"/> it is a mesh like others.
    /// </summary>
    public void SetForFrame<TUv>(ReadOnlySpan<Vector3> positions, ReadOnlySpan<Colour> colours, ReadOnlySpan<TUv> uv) where TUv : unmanaged {
        MainThread.Check();
        int count = positions.Length, uvSize = Unsafe.SizeOf<TUv>();
        if (colours.Length != count || uv.Length != count || uvSize is not (8 or 12 or 16))
            throw new ArgumentException($"Mesh \"{Name}\" needs a colour and a place in the texture for each of {count} vertices");
        if (count == 0 || GlContext.Current is not { } context) return;
        StandAlone();
        hasData = true;
        Prepare();                                      // its triangles
        (hasData, frame, layoutHash) = (false, Time.Frame, 0);

        var place = CommandList.Stream(context).Take(count * (28 + uvSize), 16, out byte* to);
        fixed (Vector3* position = positions)
        fixed (Colour* colour = colours)
        fixed (TUv* texture = uv) {
            var carrier = new Carrier(position, colour, (byte*)texture, uvSize, count, to);
            Job.Each(carrier, (count + Carrier.Batch - 1) / Carrier.Batch, 1).Wait();
        }

        for (uint i = 0; i < Kinds; i++)
            if (i is not ((int)VertexData.Position or (int)VertexData.Colour or (int)VertexData.Uv0))
                own!.Read(i, default);
        own!.Read((int)VertexData.Colour, new(16, 4, false), place.Buffer, place.Offset);
        own.Read((int)VertexData.Position, new(12, 3, false), place.Buffer, place.Offset + count * 16);
        own.Read((int)VertexData.Uv0, new(uvSize, uvSize / 4, false), place.Buffer, place.Offset + count * 28);
    }

    readonly struct Carrier(Vector3* positions, Colour* colours, byte* uv, int uvSize, int count, byte* to) : IItemJob {
        public const int Batch = 4096;

        public void Run(int index) {
            int first = index * Batch, size = Math.Min(Batch, count - first);
            ToLinear(new(colours + first, size), new((Colour*)to + first, size));
            new Span<Vector3>(positions + first, size).CopyTo(new((Vector3*)(to + count * 16) + first, size));
            new Span<byte>(uv + first * uvSize, size * uvSize).CopyTo(new(to + count * 28 + first * uvSize, size * uvSize));
        }
    }
}
