/*
 * Makes the stored image a node, passing its sprite, if there is one, through SetImage before the
 * node and its children are entered.
 */
using Engine;

namespace HUDUber;

/// <summary>A picture of a panel.</summary>
public sealed partial class HUDPrefabScriptImage : HUDPrefabBaseScript {
    [Stored] public Image m_kImage { get; private set; } = new();

    public override Graphic Build(Panel? panel) {
        if (m_kImage.MainSprite.m_kSprite is { } sprite) m_kImage.SetImage(sprite, sprite.Name);
        return Enter(m_kImage, panel);
    }
}
