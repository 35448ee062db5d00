using System.Numerics;
using Engine;
using Engine.Graphics;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>
/// The whole ground as it looks, in one picture, and which piece of it is baked next. Of up to twelve levels the last one has all of the land, each one before
/// it half as much, twice as fine, round a place that it follows. Where a piece is still missing, the next coarser level is seen.
/// </summary>
sealed class WholeBake : IDisposable {
    const int Row = 4, Rows = 3, Pieces = 8, Side = 1280;       // levels in a row of the picture; pieces and pixels along the side of a level
    const float LeastWidth = 6, Reach = Pieces / 2 - 0.5f, Growth = 0.35f;     // metres of a level; pieces surely there, and how many more are shown a frame
    const int AtOnce = 5, AtOnceFromAfar = 16;          // pieces in a frame, the second after a jump
    const int AtlasRow = 4;
    const string Keyword = "_ALL_BAKED";
    static readonly ValueName
        picture = "_BakedGround", middle = "_BakedMiddle", last = "_BakedLast", reach = "_BakedReach", atlas = "_SplatAtlas", apart = "_SplatLayers",
        splatCount = "_SplatCount";

    readonly record struct Piece(int Level, int X, int Z, float Away);

    readonly Material material;
    readonly TextureArray? layers;
    readonly float land;                                // metres, the longer side
    readonly int count = 1;
    readonly (int, int)?[] baked;                       // which piece lies at each place of the picture
    readonly bool[] old;                                // it is seen as it was before a change, until it is baked again
    bool hasOld;
    readonly float[] reached = new float[Row * Rows];   // metres from the middle
    readonly Vector4[] shown = new Vector4[Rows];
    Vector2 centre;
    int left;

    public RenderTexture Picture { get; } = new(Side * Row, Side * Rows, linear: true) { Name = "Baked ground" };

    public WholeBake(Material material, Vector3 size) {
        (this.material, land) = (material, Math.Max(size.X, size.Z));
        while (count < Row * Rows && Width(0) >= LeastWidth * 2) count++;
        (baked, old) = (new (int, int)?[count * Pieces * Pieces], new bool[count * Pieces * Pieces]);
        material.SetKeyword(Keyword, true);
        material.SetTexture(picture, Picture);
        material.SetFloat(last, count - 1);
        if (material.GetTexture(atlas) is { } together) material.SetTexture(apart, layers = Apart(together, material.GetInt(splatCount)));
    }

    /// <summary>Each frame: where the ground is wanted as fine as it comes, in metres on the terrain.</summary>
    public void Follow(Vector2 place) {
        (centre, left) = (place, AtOnce);
        float coarser = float.PositiveInfinity;
        for (int level = count - 2; level >= 0; level--) {
            float piece = Width(level) / Pieces, ready = Nearest(level).Away;
            if (ready < 1) left = AtOnceFromAfar;
            coarser = reached[level] = Math.Min(Math.Min(Math.Min(ready, Reach) * piece, reached[level] + Growth * piece), coarser);
            shown[level / Row][level % Row] = 10 / Math.Max(coarser, 1e-6f);
        }
        material.SetVector(middle, new(centre, Width(0), Side));
        material.SetVectors(reach, shown);
    }

    /// <summary>The ground looks otherwise now: all of it is baked again, piece by piece.</summary>
    public void Refresh() {
        Array.Fill(old, true);
        hasOld = true;
    }

    /// <summary>
    /// What to bake now: its corner and its width, then from where to where the land would fill the picture. All of the coarsest level comes first, since
    /// it stands in for the others, then the nearest.
    /// </summary>
    public (Vector2 Corner, float Width, Vector4 Shown)? Next() {
        if (left-- <= 0) return null;
        var next = Next(isOld: false);
        if (next.Away == float.PositiveInfinity && hasOld) next = Next(isOld: true);
        if (next.Away == float.PositiveInfinity) {
            ForgetOld();
            return null;
        }
        int place = PlaceOf(next.Level, next.X, next.Z);
        (baked[place], old[place]) = ((next.X, next.Z), false);
        float width = Width(next.Level) / Pieces;
        var corner = new Vector2(next.X, next.Z) * width;
        var slot = new Vector2(next.Level % Row * Pieces + next.X % Pieces, next.Level / Row * Pieces + next.Z % Pieces);
        Vector2 from = corner - slot * width, to = from + new Vector2(Row, Rows) * Pieces * width;
        return (corner, width, new(from, to.X, to.Y));
    }

    // Only those are left that lie beyond what is wanted now. They are missing when they come near.
    void ForgetOld() {
        if (!hasOld) return;
        hasOld = false;
        for (int i = 0; i < old.Length; i++) if (old[i]) (baked[i], old[i]) = (null, false);
    }

    public void Dispose() {
        if (material.Alive()) material.SetKeyword(Keyword, false);
        Picture.DestroyNow();
        layers.DestroyNow();
    }

    float Width(int level) => land / (1 << count - 1 - level);

    static int PlaceOf(int level, int x, int z) => (level * Pieces + z % Pieces) * Pieces + x % Pieces;

    Piece Next(bool isOld) {
        var next = Nearest(count - 1, isOld);
        if (next.Away < float.PositiveInfinity) return next;
        for (int level = count - 2; level >= 0; level--) if (Nearest(level, isOld) is var other && other.Away < next.Away) next = other;
        return next;
    }

    // The missing piece that is nearest, or the old one, and how many pieces lie between. Beyond the land none is missing.
    Piece Nearest(int level, bool isOld = false) {
        var nearest = new Piece(level, 0, 0, float.PositiveInfinity);
        int all = Pieces << count - 1 - level;
        Vector2 at = centre / Width(level) * Pieces;
        var (fromX, fromZ) = level == count - 1 ? (0, 0) : ((int)MathF.Round(at.X) - Pieces / 2, (int)MathF.Round(at.Y) - Pieces / 2);
        for (int z = Math.Max(fromZ, 0); z < Math.Min(fromZ + Pieces, all); z++)
            for (int x = Math.Max(fromX, 0); x < Math.Min(fromX + Pieces, all); x++) {
                int place = PlaceOf(level, x, z);
                if (baked[place] == (x, z) ? !isOld || !old[place] : isOld) continue;
                float away = Math.Max(0, Math.Max(MathF.Abs(at.X - x - 0.5f), MathF.Abs(at.Y - z - 0.5f)) - 0.5f);
                if (away < nearest.Away) nearest = new(level, x, z, away);
            }
        return nearest;
    }

    // The layers of an atlas, each alone: so they repeat by themselves, and take one look.
    static TextureArray Apart(Texture whole, int count) {
        var layers = new TextureArray(whole.Width / AtlasRow, whole.Height / AtlasRow, count, whole.Format, mips: true, linear: true) {
            Name = "Ground apart", Filter = TextureFilter.Trilinear, Wrap = TextureWrap.Repeat
        };
        for (int mip = 0; mip < Math.Min(layers.MipCount, whole.MipCount); mip++) {
            int side = Math.Max(1, layers.Width >> mip);
            for (int i = 0; i < count; i++)
                CommandList.Now.Copy(whole, new(i % AtlasRow * side, i / AtlasRow * side, side, side), layers, 0, 0, mip, targetMip: mip, targetLayer: i);
        }
        return layers;
    }
}
