/*
 * Makes a mirrored picture out of the finished one with a chain of compute kernels, without
 * drawing the world again. Draw rents the textures, binds them and dispatches the kernels in a
 * fixed order, then publishes the picture with its plane. The working textures go back at the end
 * of Draw, the picture only in Finish, and the buffer of places lives until Dispose.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;

namespace Client.Stage;

/// <summary>Mirrors the finished picture at a level plane: each of its points is sent to where it is mirrored, and the nearest one stays there.</summary>
sealed class ScreenSpacePlanarReflectionPass : RenderPass, IDisposable {
    const int THREAD_GROUP_BITS = 3, Largest = 1024;
    /// <summary>
    /// World height of the mirror. The kernels and the shaders that read the picture both get it as
    /// (0, 1, 0, -6), so the two must stay the same.
    /// </summary>
    const float Height = 6;

    static readonly ValueName FADE_OUT_TO_EDGE_PROP_ID = "_FadeOutToEdge",
        COLOR_TEXTURE_SIZE_PROP_ID = "_ColorTextureSize", VP_MATRIX_PROP_ID = "_VPMatrix",
        CAMERA_COLOR_TEXTURE_PROP_ID = "_CameraColorTexture",
        REFLECT_MAPPING_TEXTURE_PROP_ID = "_ReflectMappingTexture",
        RW_REFLECT_MAPPING_TEXTURE_PROP_ID = "_RWReflectMappingTexture",
        REFLECT_TEXTURE_PROP_ID = "_ReflectionTexture",
        REFLECT_HASH_TEXTURE_PROP_ID = "_ReflectHashTexture", RW_REFLECT_HASH_TEXTURE_PROP_ID = "_RWReflectHashTexture",
        RW_REFLECT_TEXTURE_PROP_ID = "_RWReflectionTexture", REFLECT_DISTANCE_BUFFER_PROP_ID = "_RWReflectDistanceBuffer";

    readonly ReflectionRendererFeature owner;
    /// <summary>
    /// Has room for one value per pixel at the highest quality, 1024 x 1024, so a change of quality
    /// needs no new buffer.
    /// </summary>
    readonly GpuBuffer m_ReflectDistanceBuffer = new(Largest * Largest, 4, "Reflected places");
    RenderTexture? picture;

    public ScreenSpacePlanarReflectionPass(ReflectionRendererFeature owner) {
        (this.owner, Position) = (owner, PassPosition.BeforeTransparent);
        var nobody = new uint[Largest * Largest];
        Array.Fill(nobody, uint.MaxValue);
        // Draw doesn't fill the buffer again, so what the kernels leave in it is there for the
        // next frame.
        CommandList.Now.Write<uint>(m_ReflectDistanceBuffer, nobody);
    }

    public void Dispose() => m_ReflectDistanceBuffer.DestroyNow();

    protected override void Draw(RenderView view, CommandList commands) {
        var settings = owner.m_ScreenSpacePlanarReflectionSetting;
        if (!settings.computeShader.Alive()) return;
        var program = settings.computeShader;
        // At High, 1920 x 1080 gives 1024 x 576; the short side is rounded up to a multiple of 8.
        var (width, height) = ReflectionRendererFeature.GetTextureSize(owner.m_Quality, view.Picture.Width, view.Picture.Height);
        var mapping = RenderTexture.Rent(width, height, TextureFormat.Rgba16Float);
        var hash = RenderTexture.Rent(width, height, TextureFormat.Rgba8);             // for programs that have no use for the buffer
        var holed = settings.fillHoles ? RenderTexture.Rent(width, height, TextureFormat.Rgba16Float) : null;
        picture = RenderTexture.Rent(width, height, TextureFormat.Rgba16Float);
        program.SetVector(COLOR_TEXTURE_SIZE_PROP_ID, new(width, height, 1f / width, 1f / height));
        program.SetVector(ReflectionRendererFeature.REFLECTION_PLANE_PROP_ID, new(0, 1, 0, -Height));
        program.SetFloat(FADE_OUT_TO_EDGE_PROP_ID, settings.fadeOutToEdge);
        program.SetMatrix(VP_MATRIX_PROP_ID, view.Projection * view.WorldToView);
        program.SetBuffer(REFLECT_DISTANCE_BUFFER_PROP_ID, m_ReflectDistanceBuffer);
        program.SetTexture(RW_REFLECT_MAPPING_TEXTURE_PROP_ID, mapping);
        program.SetTexture(REFLECT_MAPPING_TEXTURE_PROP_ID, mapping);
        program.SetTexture(RW_REFLECT_HASH_TEXTURE_PROP_ID, hash);
        program.SetTexture(REFLECT_HASH_TEXTURE_PROP_ID, hash);
        program.SetTexture(CAMERA_COLOR_TEXTURE_PROP_ID, view.Picture);
        Run("RenderReflectHash");
        Run("RenderReflectMapping");
        // Without hole filling this kernel writes the final picture. Otherwise it writes holed,
        // which FillHoles gets as its source, so that it has a separate target.
        program.SetTexture(RW_REFLECT_TEXTURE_PROP_ID, holed ?? picture);
        Run("RenderReflectionTexture");
        if (holed != null) {
            program.SetTexture(REFLECT_TEXTURE_PROP_ID, holed);
            program.SetTexture(RW_REFLECT_TEXTURE_PROP_ID, picture);
            Run("FillHoles");
        }
        ShaderValues.Global.SetTexture(ReflectionRendererFeature.REFLECTION_TEX_PROP_ID, picture);
        ShaderValues.Global.SetVector(ReflectionRendererFeature.REFLECTION_PLANE_PROP_ID, new(0, 1, 0, -Height));
        // The commands must run before the working textures go back, since they still use them.
        commands.Run();
        mapping.Return();
        hash.Return();
        holed?.Return();

        // Each group stands for 8 x 8 pixels. Both sides are multiples of 8, so the shift loses
        // nothing: 1024 x 576 takes 128 x 72 groups.
        void Run(string kernel) => commands.Dispatch(program, program.FindKernel(kernel), width >> THREAD_GROUP_BITS, height >> THREAD_GROUP_BITS);
    }

    protected override void Finish(RenderView view) {
        if (picture == null) return;
        ReflectionRendererFeature.TellOfNone();
        picture.Return();
        picture = null;
    }
}
