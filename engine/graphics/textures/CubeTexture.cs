using Silk.NET.OpenGL;

namespace Engine.Graphics;

/// <summary>Six square pictures around a point: right, left, up, down, ahead, behind. It comes out of a content file.</summary>
public sealed class CubeTexture : Texture {
    internal CubeTexture(int size, TextureFormat format, bool mips, bool linear) : base(size, size, 6, format, mips, linear) { }

    internal override TextureTarget Target => TextureTarget.TextureCubeMap;
}
