using Silk.NET.OpenGL;

namespace Engine.Graphics;

/// <summary>What is drawn into, as far as the translation of a program depends on it. A format is 0 where there is nothing.</summary>
internal readonly record struct TargetKind(SizedInternalFormat Colour, SizedInternalFormat Depth) {
    /// <summary>A framebuffer of that kind, with hardly a pixel.</summary>
    public uint Make(GL gl) {
        uint id = gl.CreateFramebuffer();
        // Without a colour format the draw buffer is set to none, as there is no attachment to
        // draw to.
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
internal unsafe record struct TextureKind {
    const GLEnum Levels = (GLEnum)0x82DF;               // GL_TEXTURE_IMMUTABLE_LEVELS

    TextureTarget target;
    SizedInternalFormat format;
    /// <summary>
    /// "Even" here means a power of two: 256 counts, 6 does not.
    /// </summary>
    bool hasEvenWidth, hasEvenHeight, hasMips, isSlanted, isBiased;
    int smaller, larger, wrapU, wrapV, compareMode, compareTest;
    bool hasMiddleBits;                                 // the size of a buffer

    /// <summary>What OpenGL says of the one in a unit.</summary>
    public static TextureKind Of(GL gl, int unit, uint texture) {
        // Asked before the branch, as a texture over a buffer has an internal format too.
        var found = (SizedInternalFormat)Size(GLEnum.TextureInternalFormat);
        // The unit alone decides that this is a buffer's texture. Such textures have no filter,
        // wrap or compare settings to ask for, so those fields stay 0 and don't disturb
        // comparisons.
        if (unit >= BufferTexels.FirstUnit)
            return new() { target = TextureTarget.TextureBuffer, format = found, hasMiddleBits = BufferTexels.HasMiddleBits(Size(GLEnum.TextureBufferSize)) };
        // Read as a float, because an integer query would round a bias of 0.25 to 0.
        float bias = 0;
        gl.GetTextureParameter(texture, GLEnum.TextureLodBias, &bias);
        return new() {
            target = (TextureTarget)Number(GLEnum.TextureTarget), format = found, hasMips = Number(Levels) > 1,
            hasEvenWidth = BitOperations.IsPow2(Size(GLEnum.TextureWidth)), hasEvenHeight = BitOperations.IsPow2(Size(GLEnum.TextureHeight)),
            isSlanted = Number(GLEnum.TextureMaxAnisotropy) > 1, isBiased = bias != 0,
            smaller = Number(GLEnum.TextureMinFilter), larger = Number(GLEnum.TextureMagFilter),
            wrapU = Number(GLEnum.TextureWrapS), wrapV = Number(GLEnum.TextureWrapT),
            compareMode = Number(GLEnum.TextureCompareMode), compareTest = Number(GLEnum.TextureCompareFunc),
        };

        // The value starts at 0, which is also the answer when OpenGL refuses the query and writes
        // nothing.
        int Number(GLEnum name) { int value = 0; gl.GetTextureParameter(texture, name, &value); return value; }
        int Size(GLEnum name) { int value = 0; gl.GetTextureLevelParameter(texture, 0, name, &value); return value; }
    }

    /// <summary>One of that kind, with hardly a pixel.</summary>
    public readonly uint Make(GL gl) {
        uint id = gl.CreateTexture(target);
        if (target == TextureTarget.TextureBuffer) {
            uint buffer = gl.CreateBuffer();
            gl.NamedBufferStorage(buffer, BufferTexels.Room(1), null, BufferStorageMask.None);
            // The two calls differ in the size that OpenGL reports for the texture: the whole
            // buffer, or just 16 bytes of it.
            if (hasMiddleBits) gl.TextureBuffer(id, format, buffer); else gl.TextureBufferRange(id, format, buffer, 0, 16);
            gl.DeleteBuffer(buffer);                    // it goes with the texture
            return id;
        }
        // These sizes give the same flags when read back: 4 is a power of two, 3 is not, and both
        // have room for a second level.
        uint width = hasEvenWidth ? 4u : 3, height = hasEvenHeight ? 4u : 3, levels = hasMips ? 2u : 1;
        if (target is TextureTarget.Texture2D or TextureTarget.TextureCubeMap) gl.TextureStorage2D(id, levels, format, width, height);
        else gl.TextureStorage3D(id, levels, format, width, height, 1);
        Set(GLEnum.TextureMinFilter, smaller);
        Set(GLEnum.TextureMagFilter, larger);
        Set(GLEnum.TextureWrapS, wrapU);
        Set(GLEnum.TextureWrapT, wrapV);
        Set(GLEnum.TextureCompareMode, compareMode);
        Set(GLEnum.TextureCompareFunc, compareTest);
        // 2 and 1 are merely values that Of recognises again, as above 1 and as not 0.
        if (isSlanted) Set(GLEnum.TextureMaxAnisotropy, 2);
        if (isBiased) Set(GLEnum.TextureLodBias, 1);
        return id;

        void Set(GLEnum name, int value) => gl.TextureParameter(id, (TextureParameterName)name, value);
    }
}
