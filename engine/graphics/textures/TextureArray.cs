using Silk.NET.OpenGL;

namespace Engine.Graphics;

/// <summary>Pictures of one size in layers. They are filled by copies.</summary>
public sealed class TextureArray : Texture {
    /// <summary>Empty layers of this size.</summary>
    public TextureArray(int width, int height, int layers, TextureFormat format = TextureFormat.Rgba8, bool mips = false, bool linear = false)
        : base(width, height, layers, format, mips, linear) {
        if (layers > Gpu.Limit(GpuLimit.TextureLayers)) throw new ArgumentException($"{layers} layers: {Gpu.Limit(GpuLimit.TextureLayers)} are possible");
    }

    internal override TextureTarget Target => TextureTarget.Texture2DArray;

    /// <summary>Makes room for more layers. Those that are there stay as they are, and so does whatever shows them.</summary>
    public void Grow(int layers) {
        if (layers <= LayerCount) return;
        if (layers > Gpu.Limit(GpuLimit.TextureLayers)) throw new ArgumentException($"{layers} layers: {Gpu.Limit(GpuLimit.TextureLayers)} are possible");
        int mips = MipCount;
        var old = new TextureArray(Width, Height, LayerCount, Format, mips > 1, IsLinear);
        old.SetMipCount(mips);
        if (IsOnGpu) ExchangeGl(old);
        SetShape(Width, Height, layers, Format, mips > 1, IsLinear);
        SetMipCount(mips);
        if (old.IsOnGpu) for (int layer = 0; layer < old.LayerCount; layer++) for (int mip = 0; mip < mips; mip++)
            CommandList.Now.Copy(old, new(0, 0, MipWidth(mip), MipHeight(mip)), this, 0, 0, mip, layer, mip, layer);
        old.DestroyNow();
    }

    /// <summary>One layer for each picture; they have one size and format. Of no pictures: an array without layers.</summary>
    public static TextureArray Of(IReadOnlyList<Texture2D> images) {
        if (images.Count == 0) return new(1, 1, 0);
        var first = images[0];
        var array = new TextureArray(first.Width, first.Height, images.Count, first.Format, first.MipCount > 1, first.IsLinear);
        array.SetMipCount(first.MipCount);
        array.TakeSampling(first.Filter, first.WrapU, first.WrapV, first.Anisotropy, first.MipBias);
        for (int i = 0; i < images.Count; i++)
            for (int mip = 0; mip < array.MipCount; mip++)
                CommandList.Now.Copy(images[i], new(0, 0, array.MipWidth(mip), array.MipHeight(mip)), array, 0, 0, mip, 0, mip, i);
        return array;
    }
}
