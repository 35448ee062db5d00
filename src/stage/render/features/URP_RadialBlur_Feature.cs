using Engine;
using Engine.Graphics;

namespace Client.Stage;

/// <summary>How the picture is blurred away from a point.</summary>
[Stored]
public sealed partial class RadialBlurSettings {
    public Material? m_kMaterial;
    public float m_fBlurRange;
    /// <summary>Pictures that are laid over each other.</summary>
    public int m_iLoopCount = 2;
    /// <summary>The point, in parts of the picture.</summary>
    public float m_fX = 0.5f, m_fY = 0.5f;
    /// <summary>How much smaller the picture is while it is blurred.</summary>
    public float m_fDownSample = 2;
}

/// <summary>Blurs the picture away from a point, as for speed or a blow.</summary>
[Stored]
public sealed partial class URP_RadialBlur_Feature : RenderFeature {
    static readonly ValueName range = "_BlurRange", loops = "_LoopCount", x = "_X", y = "_Y";

    public RadialBlurSettings m_kRadialSettings = new();

    Material? material;

    public URP_RadialBlur_Feature() => (Name, Position) = (URP_RenderFeatureControl.RadialBlurFeatureName, PassPosition.AfterTransparent);

    protected override void OnCreated() =>
        material = m_kRadialSettings.m_kMaterial.Alive() ? new(m_kRadialSettings.m_kMaterial.Shader) { Name = "RadialBlur" } : null;

    protected override void OnDestroyed() => material?.DestroyNow();

    protected override void Draw(RenderView view, CommandList commands) {
        if (!material.Alive()) return;
        var settings = m_kRadialSettings;
        material.SetFloat(range, settings.m_fBlurRange);
        material.SetInt(loops, settings.m_iLoopCount);
        material.SetFloat(x, settings.m_fX);
        material.SetFloat(y, settings.m_fY);
        var picture = view.Picture;
        float smaller = Math.Max(1, settings.m_fDownSample);
        var small = RenderTexture.Rent(Math.Max(1, (int)(picture.Width / smaller)), Math.Max(1, (int)(picture.Height / smaller)));
        commands.Blit(picture, small);
        commands.Blit(small, picture, material);
        commands.Run();
        small.Return();
    }
}
