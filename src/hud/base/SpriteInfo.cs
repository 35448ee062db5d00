using Engine;
using Engine.Graphics;

namespace Client.Hud;

/// <summary>A sprite in a content file.</summary>
[Stored]
public sealed partial class SpriteInfo {
    public Sprite? _sprite;
    public Sprite? sprite => _sprite;
}
