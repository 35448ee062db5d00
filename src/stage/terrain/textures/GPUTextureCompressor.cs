using System.Numerics;
using Engine;
using Engine.Graphics;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>Packs what was drawn into the blocks of a compressed texture, without leaving the graphics card.</summary>
public sealed class GPUTextureCompressor : IDisposable {
    static readonly ValueName
        source = "_CompressSourceTexture", sourceMip = "_CompressSourceTexture_MipLevel",
        quints = "integer_from_quints", colours = "color_quant_table";

    readonly Material m_CompressMaterial = new(Shader.Find("AstcEncoder/GPUTextureCompress"));
    readonly Mesh m_FullScreenMesh = new() { Name = "Whole screen", Positions = [new(-1, -1, 0), new(-1, 3, 0), new(3, -1, 0)], Indices = [0, 1, 2] };
    int astcBlockSize;
    RenderTexture? m_IntermediateTexture;               // a pixel for each block

    /// <summary>Whether it can pack blocks of so many texels a side, and shaders read them here.</summary>
    public static bool Supports(int blockSize) => blockSize is >= 4 and <= 6 && Gpu.Supports(FormatOf(blockSize));

    public static TextureFormat FormatOf(int blockSize) => blockSize switch {
        4 => TextureFormat.Astc4x4,
        5 => TextureFormat.Astc5x5,
        _ => TextureFormat.Astc6x6,
    };

    /// <summary>Texels a side of a block: 4, 5 or 6.</summary>
    public void Init(int blocksize) {
        if (blocksize == astcBlockSize) return;
        astcBlockSize = blocksize;
        m_CompressMaterial.SetKeyword("_COMPRESS_ASTC4x4", blocksize == 4);
        m_CompressMaterial.SetKeyword("_COMPRESS_ASTC5x5", blocksize == 5);
        m_CompressMaterial.SetKeyword("_COMPRESS_ASTC6x6", blocksize is not (4 or 5));
        m_CompressMaterial.SetFloats(quints, Quints());
        m_CompressMaterial.SetFloats(colours, Colours());
    }

    /// <summary>Packs a picture into a texture, from a place on that is a corner of a block; all of its levels, or the largest. Runs the commands.</summary>
    public void CompressTextureToPos(CommandList commands, Texture srcTexture, Texture dstTexture, int dstSlice, int dstPosX, int dstPosY, bool mip) {
        int width = srcTexture.Width / astcBlockSize, height = srcTexture.Height / astcBlockSize;
        if (!m_IntermediateTexture.Alive() || (m_IntermediateTexture.Width, m_IntermediateTexture.Height) != (width, height)) {
            m_IntermediateTexture.DestroyNow();
            m_IntermediateTexture = new(width, height, TextureFormat.Rgba32Uint, linear: true) { Name = "GPU Compressor Intermediate Texture" };
        }
        m_CompressMaterial.SetTexture(source, srcTexture);
        for (int level = 0; level < (mip ? dstTexture.MipCount : 1); level++) {
            var (w, h) = (width >> level, height >> level);
            if (w == 0 || h == 0) break;
            m_CompressMaterial.SetInt(sourceMip, level);
            commands.SetTarget(m_IntermediateTexture);
            commands.SetViewport(0, 0, w, h);
            commands.Draw(m_FullScreenMesh, Engine.Maths.Matrix4.Identity, m_CompressMaterial);
            commands.Copy(m_IntermediateTexture, new(0, 0, w, h), dstTexture, dstPosX >> level, dstPosY >> level, targetMip: level, targetLayer: dstSlice);
        }
        commands.Run();                                 // the next picture may have another size, and then the intermediate texture goes
    }

    public static Texture2D CreateAstcTexture(TextureFormat format, int width, int height, int mipCount, bool srgb) {
        var texture = Texture2D.OnGpu(width, height, format, mipCount, !srgb);
        (texture.Filter, texture.Wrap) = (TextureFilter.Trilinear, TextureWrap.Repeat);
        return texture;
    }

    /// <summary>Empty layers; with several mips, all of them down to a single pixel.</summary>
    public static TextureArray CreateAstcTextureArray(TextureFormat format, int width, int height, int mipCount, int sliceCount, bool srgb) {
        var array = new TextureArray(width, height, sliceCount, format, mipCount != 1, !srgb) { Wrap = TextureWrap.Repeat };
        Log.Info($"ASTC FORMAT:{format} width:{width} height{height} sliceCount{sliceCount} mipCount:{mipCount},{array.MipCount}");
        return array;
    }

    public static void GetTextureInfo(Texture texture, out TextureFormat format, out bool sRGB, out int mipCount, out int width, out int height) =>
        (format, sRGB, mipCount, width, height) = (texture.Format, !texture.IsLinear, texture.MipCount, texture.Width, texture.Height);

    /// <summary>The nearest size in whole blocks; with mips a power of two of them.</summary>
    public int AlignSize(int size, int max, bool mip) {
        int blocks = Math.Max(1, Math.Min(size, max) / astcBlockSize);
        if (!mip) return blocks * astcBlockSize;
        int lower = 1 << BitOperations.Log2((uint)blocks);
        blocks = blocks - lower < lower * 2 - blocks ? lower : lower * 2;
        return (astcBlockSize * blocks > max ? blocks >> 1 : blocks) * astcBlockSize;
    }

    public void Dispose() {
        m_IntermediateTexture.DestroyNow();
        m_CompressMaterial.DestroyNow();
        m_FullScreenMesh.DestroyNow();
    }

    // Turned round from what readers of the format do with the seven bits.
    static float[] Quints() {
        var all = new float[125];
        for (int q = 127; q >= 0; q--) {
            int a, b, c;
            if ((q >> 1 & 3) == 3 && q >> 5 == 0) (a, b, c) = (4, 4, (q & 1) << 2 | (q >> 4 & ~q & 1) << 1 | q >> 3 & ~q & 1);
            else {
                (c, int rest) = (q >> 1 & 3) == 3 ? (4, (q >> 3 & 3) << 3 | (~(q >> 5) & 3) << 1 | q & 1) : (q >> 5, q & 31);
                (a, b) = (rest & 7) == 5 ? (rest >> 3, 4) : (rest & 7, rest >> 3);
            }
            if (a < 5 && b < 5 && c < 5) all[a + 5 * b + 25 * c] = q;
        }
        return all;
    }

    // The nearest of the 80 levels that a digit from 0 to 4 and four bits stand for.
    static float[] Colours() {
        var all = new float[256];
        for (int colour = 0; colour < 256; colour++)
            all[colour] = Enumerable.Range(0, 80).MinBy(code => Math.Abs(Level(code) - colour));
        return all;

        static int Level(int code) {
            int a = (code & 1) * 511, high = code >> 1 & 7, t = (code >> 4) * 13 + (high << 6 | high >> 1) ^ a;
            return a & 0x80 | t >> 2;
        }
    }
}
