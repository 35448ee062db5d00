using Engine;
using Engine.Graphics;

namespace Client.Stage;

/// <summary>How mirrored pictures are made.</summary>
public enum ReflectionType {
    None,
    /// <summary>The world is drawn once more, upside down.</summary>
    PlanarReflection,
    /// <summary>Out of the picture itself, which costs little and lacks what isn't in it.</summary>
    ScreenSpacePlanarReflection
}

/// <summary>The first way.</summary>
[Stored]
public sealed partial class PlanarReflectionSetting { public bool renderSkybox; }

/// <summary>The second way.</summary>
[Stored]
public sealed partial class ScreenSpacePlanarReflectionSetting {
    /// <summary>How early it fades towards the sides of the picture.</summary>
    public float fadeOutToEdge = 0.3f;
    public bool fillHoles = true;
    public ComputeProgram? computeShader;
}

/// <summary>Gives shaders a mirrored picture of the world, _Global_ReflectionTex; _ReflectionPlane says of which height, and whether there is one.</summary>
[Stored]
public sealed partial class ReflectionRendererFeature : RenderFeature {
    internal static readonly ValueName REFLECTION_TEX_PROP_ID = "_Global_ReflectionTex", REFLECTION_PLANE_PROP_ID = "_ReflectionPlane";
    static readonly int[] s_TextureSizeArray = [256, 512, 1024];

    public ReflectionType m_ReflectionType;
    public ReflectionQuality m_Quality = ReflectionQuality.High;
    public PlanarReflectionSetting m_PlanarReflectionSetting = new();
    public ScreenSpacePlanarReflectionSetting m_ScreenSpacePlanarReflectionSetting = new();

    static Texture2D? nothing;

    PlanarReflectionPass? m_PlanarReflection;
    ScreenSpacePlanarReflectionPass? m_ScreenSpacePlanarReflectionPass;

    protected override void OnDestroyed() {
        m_ScreenSpacePlanarReflectionPass?.Dispose();
        m_ScreenSpacePlanarReflectionPass = null;
    }

    /// <summary>
    /// Nothing is mirrored now. What shaders read then is of the same kind as a mirrored picture: for another kind drivers without a graphics card
    /// translate all programs anew.
    /// </summary>
    internal static void TellOfNone() {
        if (!nothing.Alive()) {
            nothing = new(4, 3, TextureFormat.Rgba16Float) { Name = "Nothing mirrored", Wrap = TextureWrap.Clamp };
            nothing.Upload();
        }
        ShaderValues.Global.SetTexture(REFLECTION_TEX_PROP_ID, nothing);
        ShaderValues.Global.SetVector(REFLECTION_PLANE_PROP_ID, default);
    }

    protected override void AddPasses(RenderView view) {
        if (Gpu.SaveWork) return;
        if (ShaderValues.Global.GetTexture(REFLECTION_TEX_PROP_ID) == null) TellOfNone();
        if (m_ReflectionType == ReflectionType.PlanarReflection) {
            if (ReflectionManager.Instance.Planes.Count > 0) view.Add(m_PlanarReflection ??= new(this));
        } else if (m_ReflectionType == ReflectionType.ScreenSpacePlanarReflection && m_ScreenSpacePlanarReflectionSetting.computeShader.Alive()) {
            view.NeedsDepth = true;
            view.Add(m_ScreenSpacePlanarReflectionPass ??= new(this));
        }
    }

    /// <summary>As long as the quality says, and in the form of the picture.</summary>
    public static (int Width, int Height) GetTextureSize(ReflectionQuality quality, int width, int height) {
        int side = s_TextureSizeArray[(int)quality];
        return width > height ? (side, Short((float)height / width)) : (Short((float)width / height), side);

        int Short(float part) => 8 * (int)MathF.Ceiling(part * 0.125f * side);
    }
}
