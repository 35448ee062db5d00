using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.Hud;

/// <summary>Two circles on the picture of a map: where it is safe now, and where it will be. Places are those of the picture, from 0 to 1.</summary>
public sealed partial class CP_UIMiniMapPoisonMaskController : Component {
    static readonly ValueName CurrentCenterID = "_CurrentCenter", CurrentRadiusID = "_CurrentRadius",
        NextCenterID = "_NextCenter", NextRadiusID = "_NextRadius",
        NextRingWidthID = "_NextRingWidth", NextRingColor = "_NextRingColor",
        DangerColorColor = "_DangerColor", GlowColor = "_GlowColor", GlowSmooth = "_GlowSmooth";

    Image? m_Image;
    Material? m_OwnedInstance, m_OriginalMaterial;

    /// <summary>Gives the image of its object a material of its own.</summary>
    public void Init() {
        Dispose();
        m_Image = SceneObject.Get<Image>();
        if (m_Image == null) {
            Log.Error("[CP_UIMiniMapPoisonMaskController] Init failed: no Image on " + SceneObject.Name);
            return;
        }
        m_OriginalMaterial = m_Image.Material;
        m_Image.Material = m_OwnedInstance = (m_OriginalMaterial ?? Graphic.DefaultMaterial).Copy();
    }

    /// <summary>Gives the image back the material that it had.</summary>
    public void Dispose() {
        if (m_OwnedInstance != null) {
            if (m_Image.Alive()) m_Image.Material = m_OriginalMaterial;
            m_OwnedInstance.Destroy();
        }
        (m_Image, m_OwnedInstance, m_OriginalMaterial) = (null, null, null);
    }

    protected override void OnDestroyed() => Dispose();

    public void SetCurrentCenter(float u, float v) => Set(m => m.SetVector(CurrentCenterID, new(u, v, 0, 0)));
    public void SetCurrentRadius(float radius) => Set(m => m.SetFloat(CurrentRadiusID, radius));
    public void SetNextCenter(float u, float v) => Set(m => m.SetVector(NextCenterID, new(u, v, 0, 0)));
    public void SetNextRadius(float radius) => Set(m => m.SetFloat(NextRadiusID, radius));
    public void SetNextRingWidth(float width) => Set(m => m.SetFloat(NextRingWidthID, width));
    public void SetDangerColor(Colour colour) => Set(m => m.SetColour(DangerColorColor, colour));
    public void SetNextColor(Colour colour) => Set(m => m.SetColour(NextRingColor, colour));
    public void SetGlowColor(Colour colour) => Set(m => m.SetColour(GlowColor, colour));
    public void SetGlowSmooth(float smooth) => Set(m => m.SetFloat(GlowSmooth, smooth));

    // A mask may draw the image with another one.
    void Set(Action<Material> set) {
        if (!m_Image.Alive() || !m_OwnedInstance.Alive()) return;
        set(m_OwnedInstance);
        if (m_Image.DrawnMaterial is { } drawn && drawn != m_OwnedInstance) set(drawn);
    }
}
