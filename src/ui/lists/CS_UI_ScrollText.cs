using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>A text that runs to the left once, until it has left its own width behind; then its object is switched off.</summary>
public partial class CS_UI_ScrollText : Component {
    /// <summary>Units a second.</summary>
    [Stored] public float speed = 50;

    float firstPlace = float.NaN;
    bool isThrough;

    /// <inheritdoc/>
    protected override void OnEnabled() {
        var rect = (UIRect)Transform;
        if (float.IsNaN(firstPlace)) firstPlace = rect.AnchoredPosition.X;
        else if (isThrough || rect.AnchoredPosition.X <= -rect.Size.X) rect.AnchoredPosition = rect.AnchoredPosition with { X = firstPlace };
        isThrough = false;
    }

    /// <inheritdoc/>
    protected override void OnUpdate() {
        var rect = (UIRect)Transform;
        float at = rect.AnchoredPosition.X - speed * Time.Delta;
        rect.AnchoredPosition = rect.AnchoredPosition with { X = at };
        if (at > -rect.Size.X) return;
        isThrough = true;
        SceneObject.Active = false;
    }
}
