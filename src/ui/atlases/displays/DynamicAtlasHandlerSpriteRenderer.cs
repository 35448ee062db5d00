/*
 * Lets a sprite renderer in the world follow one cell of an atlas through the sprite of that cell.
 */
using Engine.Graphics;

namespace Client.UI;

/// <summary>A sprite in the world.</summary>
public sealed class DynamicAtlasHandlerSpriteRenderer(SpriteRenderer sprite) : DynamicAtlasHandler(sprite) {
    protected override object? Shown => sprite.Sprite;
    /// <summary>
    /// An atlas that is no Texture2DAtlasBase leaves the renderer without a sprite.
    /// </summary>
    protected override void Show(IDynamicAtlas? atlas, int index) => sprite.Sprite = (atlas as Texture2DAtlasBase)?.GetSprite(index);
    protected override void ShowNothing() => sprite.Sprite = null;
}
