using Silk.NET.OpenGL;

namespace Engine.Graphics;

/// <summary>The depth buffer of a render texture, for shaders that read it.</summary>
internal sealed class DepthTexture : Texture {
    readonly RenderTexture owner;

    public DepthTexture(RenderTexture owner) : base(owner.Width, owner.Height, 1, TextureFormat.R32Float, false, true) {
        this.owner = owner;
        Name = owner.Name + " depth";
    }

    internal override TextureTarget Target => TextureTarget.Texture2D;
    internal override uint GlId => owner.Alive() ? owner.DepthId : 0;

    /// <summary>Reads then compare, and give how much of a place is at least as near as the depth.</summary>
    public void Compare() {
        if (GlId == 0) return;
        var gl = GlContext.Current!.Gl;
        gl.TextureParameter(GlId, TextureParameterName.TextureCompareMode, (int)TextureCompareMode.CompareRefToTexture);
        gl.TextureParameter(GlId, TextureParameterName.TextureCompareFunc, (int)DepthFunction.Gequal);
        gl.TextureParameter(GlId, TextureParameterName.TextureMinFilter, (int)TextureMinFilter.Linear);
        gl.TextureParameter(GlId, TextureParameterName.TextureMagFilter, (int)TextureMagFilter.Linear);
    }
}
