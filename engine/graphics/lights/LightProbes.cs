/*
 * Gives the stored light at a place by laying grids over one another, and turns the grids into
 * bytes and back. Write and Read must agree on one layout: mark, version, number of grids, then
 * for each grid three floats, three ints and its arrays. Read takes the numbers through Next,
 * which cuts what it has read off the front of the span, so the order of the calls is the format.
 */
using System.Runtime.InteropServices;
using Engine.Assets;

namespace Engine.Graphics;

/// <summary>The stored light of a world for what moves through it. It counts while <see cref="SceneEnvironment.Probes"/> has it.</summary>
public sealed class LightProbes(IReadOnlyList<ProbeGrid> grids) : Asset {
    /// <summary>
    /// Keeps lengths within an int: 16,777,216 points with 12 lamp numbers each make 201,326,592.
    /// </summary>
    const int Version = 1, MostPoints = 1 << 24;

    /// <summary>The coarse ones first: a later one counts where it lies.</summary>
    public IReadOnlyList<ProbeGrid> Grids => grids;

    /// <summary>The light at a place, between the points round it.</summary>
    public ProbeLight At(Vector3 place) {
        var light = ProbeLight.Open;
        // A grid that doesn't reach the place leaves the light as it is, so outside all of them
        // the open sky remains.
        for (int i = 0; i < grids.Count; i++) grids[i].Cover(place, ref light);
        return light;
    }

    /// <summary>As bundles hold it.</summary>
    public static byte[] Write(IReadOnlyList<ProbeGrid> grids) {
        var file = new MemoryStream();
        using var to = new BinaryWriter(file);
        to.Write("EPRB"u8);
        to.Write(Version);
        to.Write(grids.Count);
        foreach (var grid in grids) {
            foreach (float number in (ReadOnlySpan<float>)[grid.Corner.X, grid.Corner.Y, grid.Step]) to.Write(number);
            // Array lengths aren't written: Read takes them from width times depth, and the last
            // number says whether lamps follow.
            foreach (int number in (ReadOnlySpan<int>)[grid.Width, grid.Depth, grid.Lamps.Length > 0 ? 1 : 0]) to.Write(number);
            to.Write(MemoryMarshal.AsBytes<Half>(grid.Heights));
            to.Write(grid.Sky);
            to.Write(MemoryMarshal.AsBytes<Half>(grid.Lamps));
        }
        return file.ToArray();
    }

    /// <summary>On any thread; throws <see cref="InvalidDataException"/>.</summary>
    internal static List<ProbeGrid> Read(ReadOnlySpan<byte> data) {
        if (!data.StartsWith("EPRB"u8)) throw new InvalidDataException("these are no light probes");
        data = data[4..];
        if (Next<int>(ref data, 1)[0] is var version && version != Version)
            throw new InvalidDataException($"light probes of version {version}, known is {Version}");
        var grids = new List<ProbeGrid>();
        for (int left = Next<int>(ref data, 1)[0]; left > 0; left--) {
            var (place, form) = (Next<float>(ref data, 3), Next<int>(ref data, 3));
            // As a long, since the product of two ints from the data could overflow and slip past
            // the limit.
            long points = (long)form[0] * form[1];
            // Written as a negation so that NaN is refused too.
            if (form[0] < 2 || form[1] < 2 || points > MostPoints || !(place[2] > 0))
                throw new InvalidDataException($"a grid of {form[0]} x {form[1]} points, {place[2]} metres apart");
            grids.Add(new() {
                Corner = new(place[0], place[1]), Step = place[2], Width = form[0], Depth = form[1],
                Heights = Next<Half>(ref data, (int)points),
                Sky = Next<byte>(ref data, (int)points),
                Lamps = Next<Half>(ref data, form[2] == 0 ? 0 : (int)points * ProbeGrid.LampNumbers)
            });
        }
        return grids;
    }

    static unsafe T[] Next<T>(ref ReadOnlySpan<byte> data, int count) where T : unmanaged {
        long bytes = (long)count * sizeof(T);
        // Checked before the array is made, so a wrong count throws instead of claiming memory.
        if (bytes > data.Length) throw new InvalidDataException("the light probes end too early");
        var next = new T[count];
        data[..(int)bytes].CopyTo(MemoryMarshal.AsBytes(next.AsSpan()));
        data = data[(int)bytes..];
        return next;
    }
}
