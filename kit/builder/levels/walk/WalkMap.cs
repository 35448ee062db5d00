using System.Numerics;
using System.Runtime.InteropServices;
using System.Security.Cryptography;
using Client.Navigation;

namespace Builder;

/// <summary>Where one can walk among some solids: cells of a metre, up to three heights in each, and from which to which there is a way.</summary>
sealed class WalkMap {
    public const int Slots = 4;                         // heights looked at in a cell; the file takes three

    const int Version = 1;                              // rises when the same triangles give other cells
    const int Kept = 3, None = 15, MostBlocks = 509;    // games read heads of up to 8,192 bytes
    const int Smallest = 40;                            // cells of a piece of ground that is worth being walked on
    const int MostLedge = 3;                            // cells from the ground before a ledge to that behind it
    const float Ledge = 1;                              // metres: what is higher divides places for a reason
    const float Climbed = 2;                            // games let figures walk up that much between two cells, whatever is there

    readonly float[] heights;                           // of each slot; no number where there is none
    readonly byte[] ways;                               // the slot in the next cell along x, and along z
    readonly Top[] tops;
    byte[]? back;                                       // the same as ways, from the cells before; when no slot goes any more
    int[] pieces = [];                                  // a slot that stands for all that hang together with this one

    public Vector2 Corner { get; }
    public int Width { get; }
    public int Depth { get; }

    /// <summary>Tells it from maps that differ anywhere.</summary>
    public string Key {
        get {
            using var key = IncrementalHash.CreateHash(HashAlgorithmName.SHA256);
            key.AppendData(MemoryMarshal.AsBytes(heights.AsSpan()));
            key.AppendData(ways);
            key.AppendData(MemoryMarshal.AsBytes(tops.AsSpan()));
            return Convert.ToHexString(key.GetHashAndReset());
        }
    }

    /// <summary>The largest piece of ground, by its number.</summary>
    public int MainPiece { get; private set; }

    /// <summary>The highest surface of a cell where nobody can stand, if there is one.</summary>
    readonly record struct Top(float Height, bool IsThere, bool IsBlocked);

    public WalkMap(Source file, Vector2 from, Vector2 to, float lowest, List<Vector3> triangles, GroundPoints? ground) {
        (Corner, Width, Depth) = (from, (int)(to.X - from.X), (int)(to.Y - from.Y));
        (heights, ways, tops) = (new float[Width * Depth * Slots], new byte[Width * Depth * Slots], new Top[Width * Depth]);
        int tilesX = (Width + WalkTile.Cells - 1) / WalkTile.Cells, tilesZ = (Depth + WalkTile.Cells - 1) / WalkTile.Cells;
        var parts = Spread(triangles, tilesX, tilesZ);
        string[] keys = [.. parts.AsParallel().AsOrdered().Select((part, i) => KeyOf(part, i))];
        byte[][] tiles = file.Pieces("cells", keys, i => Look(i % tilesX * WalkTile.Cells, i / tilesX * WalkTile.Cells, parts[i], triangles, ground, lowest));
        for (int i = 0; i < tiles.Length; i++) Put(i % tilesX * WalkTile.Cells, i / tilesX * WalkTile.Cells, tiles[i]);
        Trim();
        Part();
        Trim();
        back = WaysBack();

        string KeyOf(List<int> part, int tile) {
            var corners = new Vector3[part.Count * 3];
            for (int i = 0; i < corners.Length; i++) corners[i] = triangles[part[i / 3] + i % 3];
            return $"{Version} {from} {to} {lowest} {tile} {ground?.Key} {Convert.ToHexString(SHA256.HashData(MemoryMarshal.AsBytes(corners.AsSpan())))}";
        }
    }

    // The triangles of each tile, and of the edge of the next ones.
    List<int>[] Spread(List<Vector3> triangles, int tilesX, int tilesZ) {
        List<int>[] parts = [.. Enumerable.Range(0, tilesX * tilesZ).Select(static _ => new List<int>())];
        for (int i = 0; i < triangles.Count; i += 3) {
            var (a, b, c) = (triangles[i], triangles[i + 1], triangles[i + 2]);
            var (low, high) = (TileOf(Vector3.Min(a, Vector3.Min(b, c)), -2), TileOf(Vector3.Max(a, Vector3.Max(b, c)), 1));
            for (int z = Math.Max(0, low.Z); z <= Math.Min(tilesZ - 1, high.Z); z++)
                for (int x = Math.Max(0, low.X); x <= Math.Min(tilesX - 1, high.X); x++)
                    parts[z * tilesX + x].Add(i);
        }
        return parts;

        (int X, int Z) TileOf(Vector3 p, int beside) =>
            ((int)MathF.Floor((p.X - Corner.X + beside) / WalkTile.Cells), (int)MathF.Floor((p.Z - Corner.Y + beside) / WalkTile.Cells));
    }

    // All cells of a tile: heights, ways and tops.
    byte[] Look(int left, int low, List<int> part, List<Vector3> triangles, GroundPoints? ground, float lowest) {
        const int cells = WalkTile.Cells * WalkTile.Cells;
        var (stands, leads, highest) = (new float[cells * Slots], new byte[cells * Slots], new Top[cells]);
        Array.Fill(stands, float.NaN);
        var tile = new WalkTile(Corner + new Vector2(left, low));
        foreach (int i in part) tile.Add(triangles[i], triangles[i + 1], triangles[i + 2]);
        if (ground != null) tile.Add(place => ground.At(place).Y);
        tile.Sort(lowest);
        var (here, next) = (new List<float>(), new List<float>());
        for (int z = 0; z < WalkTile.Cells && low + z < Depth; z++)
            for (int x = 0; x < WalkTile.Cells && left + x < Width; x++) {
                int cell = z * WalkTile.Cells + x;
                if (tile.Top(x, z) is var (height, isBlocked)) highest[cell] = new(height, true, isBlocked);
                tile.Layers(x, z, here);
                for (int i = 0; i < Math.Min(Slots, here.Count); i++) {
                    stands[cell * Slots + i] = here[i];
                    leads[cell * Slots + i] = (byte)(Next(true) | Next(false) << 4);

                    int Next(bool alongX) {
                        if (alongX ? left + x + 1 >= Width : low + z + 1 >= Depth) return None;
                        float y = tile.Walk(x, z, here[i], alongX);
                        if (float.IsNaN(y)) return None;
                        tile.Layers(alongX ? x + 1 : x, alongX ? z : z + 1, next);
                        int found = next.FindIndex(other => WalkTile.IsSame(other, y));
                        return found is >= 0 and < Slots ? found : None;
                    }
                }
            }
        return [.. MemoryMarshal.AsBytes(stands.AsSpan()), .. leads, .. MemoryMarshal.AsBytes(highest.AsSpan())];
    }

    void Put(int left, int low, byte[] tile) {
        const int cells = WalkTile.Cells * WalkTile.Cells;
        var stands = MemoryMarshal.Cast<byte, float>(tile.AsSpan(0, cells * Slots * sizeof(float)));
        var leads = tile.AsSpan(cells * Slots * sizeof(float), cells * Slots);
        var highest = MemoryMarshal.Cast<byte, Top>(tile.AsSpan(cells * Slots * (sizeof(float) + 1)));
        int across = Math.Min(WalkTile.Cells, Width - left);
        for (int z = 0; z < WalkTile.Cells && low + z < Depth; z++) {
            int from = z * WalkTile.Cells, to = (low + z) * Width + left;
            stands.Slice(from * Slots, across * Slots).CopyTo(heights.AsSpan(to * Slots));
            leads.Slice(from * Slots, across * Slots).CopyTo(ways.AsSpan(to * Slots));
            highest.Slice(from, across).CopyTo(tops.AsSpan(to));
        }
    }

    // ---- what hangs together ----

    public bool IsThere(int slot) => !float.IsNaN(heights[slot]);
    public float HeightOf(int slot) => heights[slot];
    public int PieceOf(int slot) => pieces[slot];

    /// <summary>The slot that one comes to from another: 0 along x, 1 along z, 2 and 3 back; -1 when there is no way.</summary>
    public int Next(int slot, int direction) {
        int cell = slot / Slots;
        if (direction < 2) {
            int way = direction == 0 ? ways[slot] & 15 : ways[slot] >> 4, to = (cell + (direction == 0 ? 1 : Width)) * Slots + way;
            return way != None && IsThere(to) ? to : -1;
        }
        if (back != null) {
            int way = direction == 2 ? back[slot] & 15 : back[slot] >> 4;
            return way == None ? -1 : (cell - (direction == 2 ? 1 : Width)) * Slots + way;
        }
        if (direction == 2 ? cell % Width == 0 : cell < Width) return -1;
        int from = (cell - (direction == 2 ? 1 : Width)) * Slots;
        for (int i = from; i < from + Slots; i++) if (IsThere(i) && Next(i, direction - 2) == slot) return i;
        return -1;
    }

    byte[] WaysBack() {
        var found = new byte[ways.Length];
        Array.Fill(found, (byte)(None | None << 4));
        for (int slot = ways.Length - 1; slot >= 0; slot--) {
            if (!IsThere(slot)) continue;
            if (Next(slot, 0) is >= 0 and var aside) found[aside] = (byte)(found[aside] & 0xF0 | slot % Slots);
            if (Next(slot, 1) is >= 0 and var ahead) found[ahead] = (byte)(found[ahead] & 15 | slot % Slots << 4);
        }
        return found;
    }

    // Pieces that are too small go: the tops of barrels, the ground behind a fence.
    void Trim() {
        pieces = [.. Enumerable.Range(0, heights.Length)];
        for (int i = 0; i < heights.Length; i++)
            if (IsThere(i))
                for (int d = 0; d < 2; d++)
                    if (Next(i, d) is >= 0 and var to && (Root(i), Root(to)) is var (a, b) && a != b)
                        pieces[Math.Max(a, b)] = Math.Min(a, b);
        var sizes = new Dictionary<int, int>();
        for (int i = 0; i < heights.Length; i++) if (IsThere(i)) sizes[pieces[i] = Root(i)] = sizes.GetValueOrDefault(pieces[i]) + 1;
        for (int i = 0; i < heights.Length; i++) if (IsThere(i) && sizes[pieces[i]] < Smallest) heights[i] = float.NaN;
        if (sizes.Count > 0) MainPiece = sizes.MaxBy(static s => s.Value).Key;

        int Root(int slot) {
            while (pieces[slot] != slot) slot = pieces[slot] = pieces[pieces[slot]];
            return slot;
        }
    }

    // Where a ledge lies between two cells that figures would walk over, one of the two goes: that which fewer ways lead through.
    void Part() {
        for (int slot = 0; slot < heights.Length; slot++)
            for (int d = 0; d < 2 && IsThere(slot); d++) {
                int cell = slot / Slots, beside = d == 0 ? cell + 1 : cell + Width;
                if (d == 0 ? cell % Width == Width - 1 : cell / Width == Depth - 1) continue;
                for (int other = beside * Slots; other < beside * Slots + Slots && IsThere(slot); other++) {
                    if (!IsThere(other) || Math.Abs(heights[other] - heights[slot]) > Climbed || Next(slot, d) == other) continue;
                    var (here, there) = (WaysFrom(slot), WaysFrom(other));
                    heights[here < there || here == there && heights[slot] < heights[other] ? slot : other] = float.NaN;
                }
            }
    }

    /// <summary>
    /// Places a few steps apart with only a ledge between them, such as a bridge that ends above the grass, from which one walks farther than that to
    /// each other. Of those that lie close together it is the first.
    /// </summary>
    public List<(Vector2 From, Vector2 To)> Detours(int farthest) {
        var found = new List<(Vector2 From, Vector2 To)>();
        for (int slot = 0; slot < heights.Length; slot++)
            for (int d = 0; d < 2 && IsThere(slot) && pieces[slot] == MainPiece; d++) {
                if (BeyondLedge(slot, d) is not (>= 0 and var other)) continue;
                var place = PlaceOf(slot);
                if (found.Exists(f => Vector2.Distance(f.From, place) < farthest) || IsNear(slot, other, farthest)) continue;
                found.Add((place, PlaceOf(other)));
            }
        return found;
    }

    Vector2 PlaceOf(int slot) => Corner + new Vector2(slot / Slots % Width + 0.5f, slot / Slots / Width + 0.5f);

    // The ground two or three cells on, nearly as high, where nobody can stand in between and nothing rises there.
    int BeyondLedge(int slot, int direction) {
        if (Next(slot, direction) >= 0) return -1;
        int cell = slot / Slots, step = direction == 0 ? 1 : Width, room = direction == 0 ? Width - 1 - cell % Width : Depth - 1 - cell / Width;
        for (int far = 1; far <= Math.Min(MostLedge, room); far++) {
            int next = cell + far * step;
            for (int other = next * Slots; other < next * Slots + Slots; other++)
                if (far > 1 && IsThere(other) && Math.Abs(heights[other] - heights[slot]) < Ledge) return pieces[other] == MainPiece ? other : -1;
            if (tops[next] is not (var height, true, _) || Math.Abs(height - heights[slot]) > Ledge) return -1;
        }
        return -1;
    }

    bool IsNear(int from, int to, int farthest) {
        var steps = new Dictionary<int, int> { [from] = 0 };
        var open = new Queue<int>([from]);
        while (open.TryDequeue(out int slot)) {
            if (slot == to) return true;
            for (int d = 0; d < 4 && steps[slot] < farthest; d++)
                if (Next(slot, d) is >= 0 and var next && steps.TryAdd(next, steps[slot] + 1)) open.Enqueue(next);
        }
        return false;
    }

    int WaysFrom(int slot) => Enumerable.Range(0, 4).Count(d => Next(slot, d) >= 0);

    /// <summary>The slot at a place of the world whose height is nearest, or any without one; -1 when nobody can stand there.</summary>
    public int SlotAt(Vector2 place, float height = float.NaN) {
        var at = place - Corner;
        if (!(at.X >= 0 && at.Y >= 0 && at.X < Width && at.Y < Depth)) return -1;
        int cell = ((int)at.Y * Width + (int)at.X) * Slots;
        return Enumerable.Range(cell, Slots).Where(IsThere).OrderBy(i => float.IsNaN(height) ? 0 : Math.Abs(heights[i] - height)).FirstOrDefault(-1);
    }

    /// <summary>The number that a slot has among the heights of its cell, the lowest first.</summary>
    public int LayerOf(int slot) => Enumerable.Range(slot / Slots * Slots, Slots).Count(i => heights[i] < heights[slot]);

    // ---- the file ----

    public byte[] ToFile() {
        int block = DynamicMapDataConst.DEFAULT_BLOCK_SIZE;
        while (DynamicMapDataUtil.CalcTotalBlockCount(Width, Depth, block) > MostBlocks) block++;
        var writer = new GridMapWriter(Width, Depth, block) { Corner = ((int)Corner.X, (int)Corner.Y) };
        var layers = new List<GridMapWriter.Layer>();
        for (int cell = 0; cell < Width * Depth; cell++) {
            layers.Clear();
            for (int i = Slots - 1; i >= 0; i--) if (IsThere(cell * Slots + i)) layers.Add(new(heights[cell * Slots + i], true));
            if (layers.Count == 0 && tops[cell] is (var height, true, var isBlocked)) layers.Add(new(Math.Clamp(height, -320, 320), false, isBlocked ? 3 : 0));
            if (layers.Count > 0) writer.Set(cell % Width, cell / Width, CollectionsMarshal.AsSpan(layers)[..Math.Min(Kept, layers.Count)]);
        }
        return writer.Write();
    }
}
