using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>A text that runs to the left once, until it has left its own width behind; then its object is switched off.</summary>
public partial class CS_UI_ScrollText : Component {
    /// <summary>Units a second.</summary>
    [Stored] public float speed = 50;

    float width, firstPlace = float.NaN;

    /// <inheritdoc/>
    protected override void OnEnabled() {
        var rect = (UIRect)Transform;
        width = rect.Size.X;
        if (float.IsNaN(firstPlace)) firstPlace = rect.AnchoredPosition.X;
        else if (rect.AnchoredPosition.X <= -width) rect.AnchoredPosition = rect.AnchoredPosition with { X = firstPlace };
    }

    /// <inheritdoc/>
    protected override void OnUpdate() {
        var rect = (UIRect)Transform;
        float at = rect.AnchoredPosition.X - speed * Time.Delta;
        rect.AnchoredPosition = rect.AnchoredPosition with { X = at };
        if (at <= -width) SceneObject.Active = false;
    }
}
