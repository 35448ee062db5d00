using Engine.Assets;
using Engine.Graphics;
using Engine.UI;

namespace Client.UI;

/// <summary>An image shows sprites.</summary>
public sealed class DynamicAtlasHandlerImage(Image image) : DynamicAtlasHandler(image) {
    static Sprite? clear;

    protected override object? Shown => image.Sprite;
    protected override void Show(IDynamicAtlas? atlas, int index) => image.Sprite = (atlas as Texture2DAtlasBase)?.GetSprite(index);

    // Without a sprite it would be a white plate.
    protected override void ShowNothing() => image.Sprite = clear is { Texture: not null } ? clear : clear = new(Asset.BuiltIn<Texture>("Clear")!);
}
