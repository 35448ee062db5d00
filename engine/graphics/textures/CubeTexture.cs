using Silk.NET.OpenGL;

namespace Engine.Graphics;

/// <summary>Six square pictures around a point: right, left, up, down, ahead, behind. It comes out of a content file.</summary>
public sealed class CubeTexture : Texture {
    internal CubeTexture(int size, TextureFormat format, bool mips, bool linear) : base(size, size, 6, format, mips, linear) { }

    internal static CubeTexture Of(IReadOnlyList<Texture2D> sides) {
        var first = sides[0];
        var cube = new CubeTexture(first.Width, first.Format, first.MipCount > 1, first.IsLinear);
        for (int i = 0; i < 6; i++)
            for (int mip = 0; mip < cube.MipCount; mip++)
                CommandList.Now.Copy(sides[i], new(0, 0, cube.MipWidth(mip), cube.MipHeight(mip)), cube, 0, 0, mip, 0, mip, i);
        return cube;
    }

    internal override TextureTarget Target => TextureTarget.TextureCubeMap;
}
