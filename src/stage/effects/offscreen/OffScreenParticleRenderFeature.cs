using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;

namespace Vexmoor.OffScreenParticle;

/// <summary>How particles are drawn smaller than the picture.</summary>
[Stored]
public sealed partial class OffScreenParticleSettings {
    /// <summary>Pass 0 copies depth into a colour, pass 1 into the depth of its target.</summary>
    public Material? copyDeptyMat;
    /// <summary>Lays the particles over the picture.</summary>
    public Material? particleMergeMat;
    /// <summary>By how much width and height are divided.</summary>
    public int scalingLevel = 2;
    /// <summary>Edges of what stands before the particles stay sharp.</summary>
    public bool depthResolve;
    public float depthThreshold;
    /// <summary>Particles are drawn so much darker, and brightened again, so that bright ones keep their colours.</summary>
    public float colorScale = 4;
}

/// <summary>Draws particles whose shaders say so into a smaller picture, and lays that over the large one: thick smoke then costs a fraction.</summary>
[Stored]
public sealed partial class OffScreenParticleRenderFeature : RenderFeature {
    static readonly ValueName offScreen = "_OffScreen", cameraDepth = "_CameraDepthTexture", lowDepth = "_CameraDepthLowRes";
    static readonly ValueName intensity = "_OSPIntensity", pixelSize = "_LowResPixelSize", threshold = "_Threshold", recover = "_OSPIntensityRecover";
    static readonly List<string> tags = ["OffScreenForward"];

    const int FirstTransparent = 2501;

    static int renderCycleCount = 1;

    readonly ObjectFilter particles = new() { Tags = tags, MinQueue = FirstTransparent, BackToFront = true };

    public OffScreenParticleSettings setting = new();

    public OffScreenParticleRenderFeature() => (Name, Position) = ("OffScreenParticle", PassPosition.AfterTransparent);

    /// <summary>How often the particles are drawn in a picture, for measuring.</summary>
    public static int RenderCycleCount => renderCycleCount;

    public static void SetRenderCycleCount(int value) => renderCycleCount = Math.Max(value, 1);

    protected override void AddPasses(RenderView view) {
        if (!setting.copyDeptyMat.Alive() || !setting.particleMergeMat.Alive()) return;
        view.NeedsDepth = true;
        ShaderValues.Global.SetFloat(offScreen, 1);
        view.Add(this);
    }

    protected override void Finish(RenderView view) => ShaderValues.Global.SetFloat(offScreen, 0);

    protected override void Draw(RenderView view, CommandList commands) {
        var picture = view.Picture;
        int scale = Math.Clamp(setting.scalingLevel, 1, 16), width = Math.Max(1, picture.Width / scale), height = Math.Max(1, picture.Height / scale);
        var small = RenderTexture.Rent(width, height, TextureFormat.Rgba8, depth: true);
        var fullDepth = ShaderValues.Global.GetTexture(cameraDepth);
        var smallDepth = setting.depthResolve ? Reduce(commands, fullDepth, width, height) : null;

        commands.SetTarget(small);
        commands.ClearTarget(Colour.Clear);
        commands.Blit(fullDepth, small, setting.copyDeptyMat, 1);
        ShaderValues.Global.SetFloat(intensity, 1 / Math.Max(setting.colorScale, 0.01f));
        for (int i = 0; i < renderCycleCount; i++) commands.Draw(view.Visible, particles);
        commands.Run();
        ShaderValues.Global.SetFloat(intensity, 0);
        if (smallDepth != null) ShaderValues.Global.SetTexture(cameraDepth, fullDepth);

        Merge(commands, small, picture, scale);
        small.Return();
        smallDepth?.Return();
    }

    // What particles read as the depth of the picture is as small as theirs.
    RenderTexture Reduce(CommandList commands, Texture? fullDepth, int width, int height) {
        var reduced = RenderTexture.Rent(width, height, TextureFormat.R16);
        commands.Blit(fullDepth, reduced, setting.copyDeptyMat);
        commands.Run();
        ShaderValues.Global.SetTexture(cameraDepth, reduced);
        ShaderValues.Global.SetTexture(lowDepth, reduced);
        return reduced;
    }

    void Merge(CommandList commands, RenderTexture small, RenderTexture picture, int scale) {
        var merge = setting.particleMergeMat!;
        merge.SetKeyword("DEPTH_RESOLVE", setting.depthResolve);
        merge.SetVector(pixelSize, new((float)scale / picture.Width, (float)scale / picture.Height, 0, 0));
        merge.SetFloat(threshold, setting.depthThreshold);
        merge.SetFloat(recover, setting.colorScale);
        commands.Blit(small, picture, merge);
        commands.Run();
    }
}
