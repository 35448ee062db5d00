using Engine.Scenes;

namespace Engine.UI;

/// <summary>Clips what lies below to its rectangle.</summary>
public class RectMask : Component {
    internal override void AfterAdd() => UIRect.Of(SceneObject);

    /// <inheritdoc/>
    protected override void OnEnabled() => CanvasTree.Mark(Transform);

    /// <inheritdoc/>
    protected override void OnDisabled() => CanvasTree.Mark(Transform);

    internal UIRect Rect => UIRect.Of(SceneObject);

    /// <summary>The next one above the object of a component. Masks end at a canvas with an order of its own.</summary>
    internal static RectMask? Above(Component from) {
        for (var at = StepUp(from.Transform); at != null; at = StepUp(at))
            foreach (var c in at.SceneObject.Components) if (c is RectMask { EnabledInTree: true } mask) return mask;
        return null;
    }

    static Transform? StepUp(Transform at) {
        foreach (var c in at.SceneObject.Components) if (c is Canvas { Enabled: true, OwnOrder: true }) return null;
        return at.Parent;
    }

    /// <summary>Whether a part of the graphic may lie in its rectangle.</summary>
    internal bool Meets(Graphic graphic) {
        var mesh = graphic.Mesh;
        if (mesh.Vertices.Count == 0) return Meets(graphic.Rect, graphic.Rect.Area);
        return Meets(graphic.Rect, Engine.Maths.Rect.Between(mesh.Min.X, mesh.Min.Y, mesh.Max.X, mesh.Max.Y));
    }

    bool Meets(UIRect of, Maths.Rect area) {
        var box = new Bounds(new(area.Centre, 0), new(area.Size / 2, 0)).Transformed(Rect.WorldToLocal * of.LocalToWorld);
        var own = Rect.Area;
        return box.Max.X > own.X && box.Min.X < own.XMax && box.Max.Y > own.Y && box.Min.Y < own.YMax;
    }
}
