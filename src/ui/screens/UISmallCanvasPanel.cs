using System.Numerics;
using Engine.Scenes;

namespace Client.UI;

/// <summary>Marks a panel that holds <see cref="UISmallCanvasContent"/>.</summary>
public sealed class UISmallCanvasPanel : Component {
    /// <summary>The canvas for which such content is made.</summary>
    public static Vector2 CanvasSize => new(1536, 864);
}
