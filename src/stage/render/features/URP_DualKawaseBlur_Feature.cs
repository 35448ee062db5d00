using Engine;
using Engine.Graphics;

namespace Client.Stage;

/// <summary>How the whole picture is blurred.</summary>
[Stored]
public sealed partial class DualKawaseBlurSettings {
    public bool m_bRenderDualKawaseBlur = true;
    /// <summary>Pass 0 makes the picture smaller, pass 1 larger.</summary>
    public Material? m_kMaterial;
    /// <summary>1 to 6.</summary>
    public int m_iBlurPasses = 3;
    /// <summary>1 to 10.</summary>
    public float m_fBlurRadius = 1.5f;
    /// <summary>How much smaller each picture is than the one before, 1 to 8.</summary>
    public int m_iScale = 4;
}

/// <summary>Blurs the picture softly and widely: down through smaller and smaller pictures, and up again.</summary>
[Stored]
public sealed partial class URP_DualKawaseBlur_Feature : RenderFeature {
    const int MostPasses = 6;

    static readonly ValueName offset = "_Offset";

    public DualKawaseBlurSettings m_kDualKawaseBlurSettings = new();

    readonly RenderTexture[] kDownSampleRT = new RenderTexture[MostPasses];

    public URP_DualKawaseBlur_Feature() => (Name, Position) = (URP_RenderFeatureControl.DualKawaseBlurFeatureName, PassPosition.AfterTransparent);

    protected override void Draw(RenderView view, CommandList commands) {
        var settings = m_kDualKawaseBlurSettings;
        if (!settings.m_bRenderDualKawaseBlur || settings.m_kMaterial is not { } material || !material.Alive()) return;
        material.SetFloat(offset, settings.m_fBlurRadius);
        int passes = Math.Clamp(settings.m_iBlurPasses, 1, MostPasses), scale = Math.Max(1, settings.m_iScale);
        var (source, width, height) = (view.Picture, view.Picture.Width, view.Picture.Height);
        for (int i = 0; i < passes; i++, width = Math.Max(width / scale, 1), height = Math.Max(height / scale, 1)) {
            kDownSampleRT[i] = RenderTexture.Rent(width, height);
            commands.Blit(source, kDownSampleRT[i], material);
            source = kDownSampleRT[i];
        }
        for (int i = passes - 2; i > 0; i--) {          // what lies there has been read by now
            commands.Blit(source, kDownSampleRT[i], material, 1);
            source = kDownSampleRT[i];
        }
        commands.Blit(source, view.Picture, passes > 1 ? material : null, passes > 1 ? 1 : 0);      // the largest is the picture itself
        commands.Run();
        for (int i = 0; i < passes; i++) kDownSampleRT[i].Return();
    }
}
