using System.Numerics;
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>Lets a background cover the whole screen again, though its panel keeps clear of the notch.</summary>
public sealed class UIFullScreen : Component {
    UISafeArea? area;

    protected override void OnEnabled() {
        area = SceneObject.GetAbove<UISafeArea>();
        if (area == null) return;
        area.Applied += Cover;
        Cover();
    }

    protected override void OnDisabled() => area?.Applied -= Cover;

    void Cover() {
        if (Transform is not UIRect rect) return;
        rect.CornerMin = -new Vector2(area!.safeX, area.safeBottom);
        rect.CornerMax = new Vector2(area.safeX, area.safeBottom);
    }
}
