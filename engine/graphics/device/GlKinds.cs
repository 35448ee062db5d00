using Silk.NET.OpenGL;

namespace Engine.Graphics;

/// <summary>What is drawn into, as far as the translation of a program depends on it. A format is 0 where there is nothing.</summary>
internal readonly record struct TargetKind(SizedInternalFormat Colour, SizedInternalFormat Depth) {
    /// <summary>A framebuffer of that kind, with hardly a pixel.</summary>
    public uint Make(GL gl) {
        uint id = gl.CreateFramebuffer();
        if (Colour == 0) gl.NamedFramebufferDrawBuffer(id, ColorBuffer.None); else Attach(gl, id, FramebufferAttachment.ColorAttachment0, Colour);
        if (Depth == SizedInternalFormat.Depth32fStencil8) Attach(gl, id, FramebufferAttachment.DepthStencilAttachment, Depth);
        else if (Depth != 0) Attach(gl, id, FramebufferAttachment.DepthAttachment, Depth);
        return id;
    }

    static void Attach(GL gl, uint framebuffer, FramebufferAttachment point, SizedInternalFormat format) {
        uint texture = gl.CreateTexture(TextureTarget.Texture2D);
        gl.TextureStorage2D(texture, 1, format, 4, 4);
        gl.NamedFramebufferTexture(framebuffer, point, texture, 0);
        gl.DeleteTexture(texture);                      // it goes with the framebuffer
    }
}

/// <summary>A texture, as far as the translation of a program depends on it.</summary>
internal readonly unsafe record struct TextureKind(
    TextureTarget Target, SizedInternalFormat Format, bool HasEvenWidth, bool HasEvenHeight, bool HasMips,
    int Smaller, int Larger, int WrapU, int WrapV, int CompareMode, int CompareTest, bool IsSlanted) {
    const GLEnum Levels = (GLEnum)0x82DF;               // GL_TEXTURE_IMMUTABLE_LEVELS

    /// <summary>What OpenGL says of the one in a unit.</summary>
    public static TextureKind Of(GL gl, int unit, uint texture) {
        var format = (SizedInternalFormat)Size(GLEnum.TextureInternalFormat);
        if (unit >= BufferTexels.FirstUnit) return new(TextureTarget.TextureBuffer, format, false, false, BufferTexels.HasMiddleBits(Size(GLEnum.TextureBufferSize)), 0, 0, 0, 0, 0, 0, false);
        return new((TextureTarget)Parameter(GLEnum.TextureTarget), format, BitOperations.IsPow2(Size(GLEnum.TextureWidth)), BitOperations.IsPow2(Size(GLEnum.TextureHeight)), Parameter(Levels) > 1,
            Parameter(GLEnum.TextureMinFilter), Parameter(GLEnum.TextureMagFilter), Parameter(GLEnum.TextureWrapS), Parameter(GLEnum.TextureWrapT),
            Parameter(GLEnum.TextureCompareMode), Parameter(GLEnum.TextureCompareFunc), Parameter(GLEnum.TextureMaxAnisotropy) > 1);

        int Parameter(GLEnum name) { int value = 0; gl.GetTextureParameter(texture, name, &value); return value; }
        int Size(GLEnum name) { int value = 0; gl.GetTextureLevelParameter(texture, 0, name, &value); return value; }
    }

    /// <summary>One of that kind, with hardly a pixel.</summary>
    public uint Make(GL gl) {
        uint id = gl.CreateTexture(Target);
        if (Target == TextureTarget.TextureBuffer) {
            uint buffer = gl.CreateBuffer();
            gl.NamedBufferStorage(buffer, BufferTexels.Room(1), null, BufferStorageMask.None);
            if (HasMips) gl.TextureBuffer(id, Format, buffer); else gl.TextureBufferRange(id, Format, buffer, 0, 16);
            gl.DeleteBuffer(buffer);                    // it goes with the texture
            return id;
        }
        uint width = HasEvenWidth ? 4u : 3, height = HasEvenHeight ? 4u : 3, levels = HasMips ? 2u : 1;
        if (Target is TextureTarget.Texture2D or TextureTarget.TextureCubeMap) gl.TextureStorage2D(id, levels, Format, width, height);
        else gl.TextureStorage3D(id, levels, Format, width, height, 1);
        gl.TextureParameter(id, TextureParameterName.TextureMinFilter, Smaller);
        gl.TextureParameter(id, TextureParameterName.TextureMagFilter, Larger);
        gl.TextureParameter(id, TextureParameterName.TextureWrapS, WrapU);
        gl.TextureParameter(id, TextureParameterName.TextureWrapT, WrapV);
        gl.TextureParameter(id, TextureParameterName.TextureCompareMode, CompareMode);
        gl.TextureParameter(id, TextureParameterName.TextureCompareFunc, CompareTest);
        if (IsSlanted) gl.TextureParameter(id, (TextureParameterName)GLEnum.TextureMaxAnisotropy, 2f);
        return id;
    }
}
