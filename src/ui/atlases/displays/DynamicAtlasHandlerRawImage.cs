using Engine.Assets;
using Engine.Graphics;
using Engine.UI;

namespace Client.UI;

/// <summary>A raw image shows a part of the texture.</summary>
public sealed class DynamicAtlasHandlerRawImage(RawImage rawImage) : DynamicAtlasHandler(rawImage) {
    protected override object? Shown => rawImage.Texture;

    protected override void Show(IDynamicAtlas? atlas, int index) {
        if (atlas is not RenderTextureAtlas drawn) rawImage.Texture = null;
        else if (drawn.GetUvRect(index) is { } uv) (rawImage.Texture, rawImage.UV) = (drawn.atlas, uv);
    }

    // Without a texture it would be a white plate.
    protected override void ShowNothing() => (rawImage.Texture, rawImage.UV) = (Asset.BuiltIn<Texture>("Clear"), new(0, 0, 1, 1));
}
