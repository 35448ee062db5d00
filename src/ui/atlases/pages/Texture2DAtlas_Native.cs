/*
 * An atlas that is filled only by packing a whole list of 2D textures. Bare sizes, additions and
 * removals are refused with a logged error and change nothing, while drawing into a packed cell
 * works as in the base class.
 */
using Engine;
using Engine.Graphics;
using Engine.Maths;

namespace Client.UI;

/// <summary>Is packed as a whole, by the engine; nothing can be added.</summary>
public class Texture2DAtlas_Native(string name, TextureFormat format, int pixelsPerUnit)
    : Texture2DAtlasBase(name, BOX_PACKER_TYPE.Engine, format, pixelsPerUnit) {
    public override bool Pack(IReadOnlyList<Texture> textures) {
        // One null or other texture refuses the whole list before the packer is asked, so the old
        // cells stay.
        if (textures.All(static t => t is Texture2D)) return base.Pack(textures);
        Log.Warning($"DynamicAtlas \"{name}\" only takes 2D textures");
        return false;
    }

    public override bool Pack(IReadOnlyList<Vector2Int> subRectsSize) {
        Log.Error($"DynamicAtlas \"{name}\" can't be packed with bare sizes");
        return false;
    }

    public override int Add(Vector2Int subRectSize) => Refuse();
    public override int Add(Texture texture) => Refuse();
    /// <summary>
    /// Refuse gives -1, so this logs the error and returns false.
    /// </summary>
    public override bool Remove(int index) => Refuse() >= 0;

    static int Refuse() {
        Log.Error("not support");
        return -1;
    }
}
