using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>
/// Covers everything but a hole round what a guide speaks of. Scripts say which presses the cover takes. Its material is drawn by "UI/GuideMask"; who
/// shares it has the same hole.
/// </summary>
public sealed partial class GuideMaskRaycastFilter : Component, IPointerFilter, IPointerClick {
    static readonly ValueName centreName = "_Center", radiusName = "_Silder", halfWidthName = "_SliderX", halfHeightName = "_SliderY";

    /// <summary>Whether the cover takes a point of the screen. None: it takes nothing.</summary>
    public Func<Vector2, Camera?, bool>? m_kRaycastLocationValidEvent;
    /// <summary>The cover was clicked.</summary>
    public Action<PointerEvent>? m_kPointerClickEvent;
    /// <summary>The canvas that it covers.</summary>
    [Stored] public UIRect? canvasRect;

    Material? m_kMaskMaterial;

    /// <inheritdoc/>
    public bool Takes(Vector2 screenPoint, Camera? camera) {
        try { return m_kRaycastLocationValidEvent is { } asks && asks(screenPoint, camera); }
        catch (Exception e) { Log.Exception(e, this); return false; }               // else no pointer would meet anything any more
    }

    /// <summary>Whether a point of the screen lies in an element.</summary>
    public bool IsRectangleContainsScreenPoint(UIRect rect, Vector2 screenPoint, Camera? camera) => rect.Contains(screenPoint, camera);

    /// <summary>Makes the hole as large as an element and a bit more: that on each side together, or the radius for a round one.</summary>
    public void InitGuideView(UIRect? rect, float offsetWidth, float offsetHeight, float radius, bool useCircle) {
        if (Material is not { } material || !rect.Alive()) return;
        var size = rect.Size;
        material.SetFloat(radiusName, Math.Max(size.X, size.Y) / 2 + radius);
        material.SetFloat(halfWidthName, (size.X + offsetWidth) / 2);
        material.SetFloat(halfHeightName, (size.Y + offsetHeight) / 2);
        material.SetKeyword("USE_CIRCLE_MASK", useCircle);
    }

    /// <summary>Puts the hole over an element.</summary>
    public void RefreshGuideView(UIRect? rect) {
        if (Material is not { } material || !rect.Alive() || !canvasRect.Alive()) return;
        var at = canvasRect.ToLocal(rect.ToWorld(new(rect.Area.Centre, 0)));
        material.SetVector(centreName, new(new Vector2(at.X, at.Y) - canvasRect.Area.Centre, 0, 0));
    }

    /// <summary>Closes the hole.</summary>
    public void ResetGuideView() {
        if (Material is not { } material) return;
        material.SetVector(centreName, default);
        material.SetFloat(radiusName, 0);
        material.SetFloat(halfWidthName, 0);
        material.SetFloat(halfHeightName, 0);
    }

    /// <inheritdoc/>
    public void OnPointerClick(PointerEvent e) => m_kPointerClickEvent.Tell(e, this);

    /// <summary>The cover takes nothing any more.</summary>
    public void Clear() => m_kRaycastLocationValidEvent = null;

    Material? Material => m_kMaskMaterial.Alive() ? m_kMaskMaterial : m_kMaskMaterial = SceneObject.Get<Graphic>()?.Material;
}
