using Engine;
using Engine.Graphics;
using Engine.Maths;

namespace Client.UI;

/// <summary>An atlas whose pictures stay compressed: their blocks are copied as they are.</summary>
public class CompressedTextureAtlas : DynamicAtlasBase<Texture2D> {
    const int Block = 4;

    readonly TextureFormat m_eFormat = DynamicAtlasFormatConfig.GetRuntimeFormat();

    public CompressedTextureAtlas(string name, BOX_PACKER_TYPE boxPackerType) : base(name, boxPackerType) =>
        Log.Info($"[CompressedTextureAtlas] {name} created with format: {m_eFormat}");

    /// <summary>Where a cell lies in the texture, 0 to 1; none for an unknown cell.</summary>
    public Rect? GetUvRect(int index) => AtlasPlaces.Uv(GetCell(index), width, height);

    protected override Texture2D Make(int width, int height) {
        Log.Info($"[CompressedTextureAtlas] Created {width}x{height} atlas, format: {m_eFormat}");
        return Texture2D.OnGpu(width, height, m_eFormat);
    }

    // With its padding a cell has whole blocks, so the next one begins at one too.
    protected override Vector2Int Room(Vector2Int size) => new(Whole(size.X + padding) - padding, Whole(size.Y + padding) - padding);

    protected override bool CanTake(Texture texture) {
        if (!base.CanTake(texture)) return false;
        if (texture is not Texture2D || texture.Format == m_eFormat) return true;
        Log.Warning($"[CompressedTextureAtlas] Format mismatch: source={texture.Format}, atlas={m_eFormat}, texture={texture.Name}. "
            + "This usually happens in Editor with platform-specific texture settings.");
        return false;
    }

    protected override bool DrawTexture(Texture texture, RectInt cell) {
        CommandList.Now.Copy(texture, new(0, 0, cell.Width, cell.Height), _atlas!, cell.X, cell.Y);
        return true;
    }

    static int Whole(int pixels) => (pixels + Block - 1) / Block * Block;
}
