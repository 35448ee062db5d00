/*
 * Keeps a texture of a fixed format and hands out sprites that show its cells. The base class
 * finds the cell and makes the texture, then calls CanTake and DrawTexture here, which both ask
 * DynAtlasDraw.Plan for the path. Sprites are made on demand and cached by cell number; they are
 * destroyed whenever the cells are cleared or the texture is replaced, so callers must ask again
 * after OnRebuild.
 */
using Engine;
using Engine.Graphics;
using Engine.Maths;

namespace Client.UI;

/// <summary>An atlas that gives a sprite for each cell, for images and sprite renderers.</summary>
public abstract class Texture2DAtlasBase : DynamicAtlasBase<Texture2D> {
    readonly Dictionary<int, Sprite> _listSprite = [];  // those that somebody has asked for

    public readonly int pixelsPerUnit;
    public readonly TextureFormat format;

    /// <summary>
    /// The base constructor registers the atlas with the manager before format and pixelsPerUnit
    /// are set here.
    /// </summary>
    protected Texture2DAtlasBase(string name, BOX_PACKER_TYPE packer, TextureFormat format, int pixelsPerUnit) : base(name, packer) {
        (this.format, this.pixelsPerUnit) = (format, pixelsPerUnit);
        DynAtlasDiag.LogInitOnce(format);
    }

    /// <summary>The sprite of a cell, always the same one until the texture changes.</summary>
    public Sprite? GetSprite(int index) {
        if (_listSprite.TryGetValue(index, out var known)) return known;
        // Null isn't cached, so a cell that is added later under this number still gets its
        // sprite.
        if (atlasT is not { } texture || GetCell(index) is not { } cell) return null;
        return _listSprite[index] = new(texture, DynamicAtlasConst.ToRect(cell), default(System.Numerics.Vector2), pixelsPerUnit) { Name = $"{name} {index}" };
    }

    public override void Clear() {
        base.Clear();
        ForgetSprites();
    }

    public override void Dispose() {
        base.Dispose();
        ForgetSprites();
    }

    /// <summary>
    /// Sprites go first, since listeners of OnRebuild may ask for new ones at once and would
    /// otherwise get those of the replaced texture.
    /// </summary>
    protected override void OnBoxRebuilded() {
        ForgetSprites();
        base.OnBoxRebuilded();
    }

    protected override Texture2D Make(int width, int height) => Gpu.IsPresent ? Texture2D.OnGpu(width, height, format) : new(width, height, format);

    protected override bool CanTake(Texture texture) {
        if (!base.CanTake(texture)) return false;
        var plan = DynAtlasDraw.Plan(texture, format, out bool readable);
        // A picture of another format has to be drawn into a texture of the atlas format, so the
        // device must support that format as a target.
        if (plan != DynAtlasPath.Skip && (texture.Format == format || Gpu.Supports(format, asTarget: true))) return true;
        DynAtlasDiag.LogAdd(texture, readable, DynAtlasDiag.PathName(DynAtlasPath.Skip), "fail:atlas-format-not-writable", texture.Width, texture.Height);
        return false;
    }

    protected override bool DrawTexture(Texture texture, RectInt cell) {
        int flags = DynAtlasCopyPolicy.DeviceFlags;
        var plan = DynAtlasDraw.Plan(texture, format, out bool readable);
        // On a desktop card the plan is DirectCopy even for an R8 picture in an Rgba8 atlas, so
        // the formats are compared again here: that picture isn't the same and is blitted first.
        bool isSame = texture.Format == format && texture.IsLinear == _atlas!.IsLinear;
        // Run scales the picture to its cell; the ways below keep its size and cut off what is too
        // large. A 100x50 picture in a 64x64 cell fills 64x50.
        if (!DynAtlasCopyPolicy.IsLegacyPath(plan, flags) && (plan != DynAtlasPath.RtThenCopy || isSame))
            return DynAtlasDraw.Run(plan, readable, texture, _atlas!, cell);
        if (plan == DynAtlasPath.CpuGetPixels) PixelCopy.Draw((Texture2D)texture, _atlas!, cell);
        else if (isSame) CommandList.Now.Copy(texture, Shared(texture, cell), _atlas!, cell.X, cell.Y);
        else {
            // Rented in the atlas format, so that the blit converts the pixels and the copy after
            // it is between equal formats.
            var drawn = RenderTexture.Rent(texture.Width, texture.Height, format);
            try {
                CommandList.Now.Blit(texture, drawn);
                CommandList.Now.Copy(drawn, Shared(texture, cell), _atlas!, cell.X, cell.Y);
            } finally { drawn.Return(); }
        }
        return true;
    }

    // What both have of a picture that has another size than its cell.
    static RectInt Shared(Texture texture, RectInt cell) => new(0, 0, Math.Min(texture.Width, cell.Width), Math.Min(texture.Height, cell.Height));

    void ForgetSprites() {
        foreach (var sprite in _listSprite.Values) sprite.DestroyNow();
        _listSprite.Clear();
    }
}
