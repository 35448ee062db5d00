using System.Numerics;
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.Showcase;

/// <summary>The panels of a page stand side by side. On a screen that is taller than wide they go one below the other, large enough to be read.</summary>
public sealed class Panels : Component {
    const float Edge = 32, Gap = 24, MostWidth = 1100;
    const float LeastPart = 0.7f;                       // of the width: smaller things, such as titles, keep their size

    readonly List<(UIRect Rect, Vector2 Place)> panels = [];
    Canvas canvas = null!;
    Vector2 page;
    bool isTall;

    protected override void OnCreated() {
        canvas = SceneObject.GetAbove<Canvas>()!;
        page = canvas.ReferenceSize;
        for (int i = 0; i < Transform.ChildCount; i++) {
            if (Transform.Child(i) is UIRect panel && panel.AnchorMin == panel.AnchorMax) panels.Add((panel, panel.AnchoredPosition));
        }
        Follow();
    }

    protected override void OnUpdate() => Follow();

    void Follow() {
        if (Screen.Height > Screen.Width == isTall) return;
        isTall = !isTall;
        if (isTall) Stack();
        else {
            canvas.ReferenceSize = page;
            foreach (var (panel, place) in panels) (panel.LocalScale, panel.AnchoredPosition) = (Vector3.One, place);
        }
    }

    void Stack() {
        float width = panels.Select(static p => p.Rect.Size.X).Where(static w => w <= MostWidth).Max(), height = -Gap;
        foreach (var (panel, _) in panels) {
            panel.LocalScale = new Vector3(panel.Size.X > width * LeastPart ? width / panel.Size.X : 1);
            height += panel.Size.Y * panel.LocalScale.X + Gap;
        }
        canvas.ReferenceSize = new Vector2(width, height) + new Vector2(2 * Edge);
        var corner = ((UIRect)Transform).Area.Centre + new Vector2(-width, height) / 2;
        foreach (var (panel, _) in panels) {
            var size = panel.Size * panel.LocalScale.X;
            panel.LocalPosition = new(corner + (panel.Pivot - Vector2.UnitY) * size, 0);
            corner.Y -= size.Y + Gap;
        }
    }
}
