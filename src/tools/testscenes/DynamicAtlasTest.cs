/*
 * Packs textures into one atlas at run time and lets pictures draw from it by key. OnStart
 * collects the textures of the first two pictures and packs them; Test1 then points those pictures
 * at the atlas. Test2 detaches them and packs a new set with the third picture alone. The
 * dictionary is the shared input of both packings.
 */
using Client.UI;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;

namespace Client.Tools;

/// <summary>Puts pictures into an atlas that is made while the game runs, and others in their place.</summary>
public sealed partial class DynamicAtlasTest : Component {
    const string AtlasName = "MyAtlas";

    [Stored] public RawImage? RawImage1, RawImage2, RawImage3;

    readonly Dictionary<int, Texture> buildInfosDic = [];
    RenderTextureKeyAtlas<int>? _renderTextureKeyAtlas;

    protected override void OnStart() {
        DynamicAtlasManager.Instance.Init();
        _renderTextureKeyAtlas = new(AtlasName, BOX_PACKER_TYPE.GreedyCol);
        var atlas = _renderTextureKeyAtlas.atlas;
        (atlas.padding, atlas.minSize, atlas.maxSize) = (2, ATLAS_SIZE.SIZE_1024, ATLAS_SIZE.SIZE_2048);
        Add(1, RawImage1);
        Add(2, RawImage2);
        _renderTextureKeyAtlas.Pack(buildInfosDic);
    }

    /// <summary>
    /// A missing picture, or a texture that is no Texture2D, leaves its key out.
    /// </summary>
    void Add(int key, RawImage? image) { if (image?.Texture is Texture2D texture) buildInfosDic[key] = texture; }

    public void Test1() {
        if (RawImage1.Alive()) DynamicAtlasConst.SetTextureAtlas(RawImage1, AtlasName, 1);
        if (RawImage2.Alive()) DynamicAtlasConst.SetTextureAtlas(RawImage2, AtlasName, 2);
    }

    public void Test2() {
        foreach (var image in (RawImage?[])[RawImage1, RawImage2]) {
            if (!image.Alive()) continue;
            DynamicAtlasConst.ClearTextureAtlas(image);
            (image.Texture, image.Enabled) = (null, false);     // without a texture it would be a white plate
        }
        // The same dictionary is used again: without this, keys 1 and 2 would be handed to Pack
        // along with 3.
        buildInfosDic.Clear();
        Add(3, RawImage3);
        _renderTextureKeyAtlas?.Pack(buildInfosDic);
        if (RawImage3.Alive()) DynamicAtlasConst.SetTextureAtlas(RawImage3, AtlasName, 3);
    }

    protected override void OnDestroyed() => _renderTextureKeyAtlas?.Dispose();
}
