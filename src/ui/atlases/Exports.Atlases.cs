using Client.Scripts;
using Engine.Graphics;
using HotSwap;

namespace Client.UI;

// Atlases that are made while the game runs.
[Export(typeof(DynamicAtlasManager), typeof(BOX_PACKER_TYPE), typeof(ATLAS_SIZE), typeof(LC_DynamicAtlasUtils), typeof(LC_PlayAllAtlas))]
[Export(typeof(DynamicKeyAtlas<string>), Name = "DynamicKeyAtlas")]
[Export(typeof(Texture2DKeyAtlas<string>), Name = "Texture2DKeyAtlas")]
[Export(typeof(RenderTextureKeyAtlas<string>), Name = "RenderTextureKeyAtlas")]
[Export(typeof(DynamicAtlasBase<Texture2D>), Name = "SpriteSheet")]
[Export(typeof(DynamicAtlasBase<RenderTexture>), Name = "PictureSheet")]
[Export(typeof(PackingForScripts), Into = typeof(DynamicKeyAtlas<string>))]
[Export(typeof(UI_HotSwapAtlasAgent), typeof(HotSwap_Res_Enum))]
static partial class Exports;

/// <summary>A table can't say which of the forms of Pack it is for.</summary>
static class PackingForScripts {
    /// <summary>Exchanges everything in the atlas for these pictures by name, and makes it as small as they allow. False: they don't fit.</summary>
    public static bool Pack(DynamicKeyAtlas<string> atlas, Dictionary<string, Texture> pictures) => atlas.Pack(pictures);
}
