using Engine.Assets;
using Silk.NET.OpenGL;

namespace Engine.Graphics;

/// <summary>A picture, or several in layers, that shaders read.</summary>
public abstract unsafe class Texture : Asset {
    uint id;
    int generation;                                     // of the connection to OpenGL that the object belongs to
    TextureFilter filter = TextureFilter.Bilinear;
    TextureWrap wrapU, wrapV;
    int anisotropy = 1;
    float mipBias;

    private protected Texture(int width, int height, int layers, TextureFormat format, bool mips, bool linear) =>
        SetShape(width, height, layers, format, mips, linear);

    /// <summary>Pixels in a row.</summary>
    public int Width { get; private set; }
    /// <summary>Rows of pixels.</summary>
    public int Height { get; private set; }
    /// <summary>The full size and the smaller ones.</summary>
    public int MipCount { get; private set; }
    /// <summary>Pictures of this size: 1 for a flat texture, 6 for a cube.</summary>
    public int LayerCount { get; private set; }
    /// <summary>How its pixels lie in memory.</summary>
    public TextureFormat Format { get; private set; }
    /// <summary>It holds numbers, not colours.</summary>
    public bool IsLinear { get; private set; }

    /// <summary>How it is read between its pixels.</summary>
    public TextureFilter Filter { get => filter; set { filter = value; ApplySampling(); } }
    /// <summary>What lies beyond its edges. Sets <see cref="WrapU"/> and <see cref="WrapV"/>.</summary>
    public TextureWrap Wrap { get => wrapU; set { wrapU = wrapV = value; ApplySampling(); } }
    /// <summary>What lies beyond its left and right edge.</summary>
    public TextureWrap WrapU { get => wrapU; set { wrapU = value; ApplySampling(); } }
    /// <summary>What lies beyond its lower and upper edge.</summary>
    public TextureWrap WrapV { get => wrapV; set { wrapV = value; ApplySampling(); } }
    /// <summary>Samples for a surface seen at a flat angle, 1 to 16.</summary>
    public int Anisotropy { get => anisotropy; set { anisotropy = Math.Clamp(value, 1, 16); ApplySampling(); } }
    /// <summary>Above 0, smaller mips are taken sooner.</summary>
    public float MipBias { get => mipBias; set { mipBias = value; ApplySampling(); } }

    /// <summary>Brings its pixels without holding up the frame.</summary>
    public Operation<byte[]> ReadAsync(int mip = 0, int layer = 0) {
        if ((uint)mip >= (uint)MipCount || (uint)layer >= (uint)LayerCount)
            throw new ArgumentException($"\"{Name}\" has {MipCount} mips and {LayerCount} layers");
        return new ReadBack(this, mip, layer);
    }

    /// <summary>Differs with what <see cref="TextureKind"/> says of it.</summary>
    internal int Kind => (int)Format << 10 | (IsLinear ? 1 : 0) | (BitOperations.IsPow2(Width) ? 2 : 0) | (BitOperations.IsPow2(Height) ? 4 : 0)
        | (MipCount > 1 ? 8 : 0) | (int)filter << 4 | (int)wrapU << 6 | (int)wrapV << 8 | (anisotropy > 1 ? 1 << 20 : 0) | (mipBias != 0 ? 1 << 21 : 0);

    internal FormatInfo Info => FormatInfo.Of(Format);
    internal abstract TextureTarget Target { get; }

    /// <summary>Its pixels as far as the CPU has them, for reading back without a GPU.</summary>
    internal virtual ReadOnlySpan<byte> KnownPixels(int mip, int layer) => default;

    internal int MipWidth(int mip) => Math.Max(1, Width >> mip);
    internal int MipHeight(int mip) => Math.Max(1, Height >> mip);
    internal int MipBytes(int mip) => checked((int)Info.Size(MipWidth(mip), MipHeight(mip)));
    internal virtual long TotalBytes {
        get {
            long sum = 0;
            for (int i = 0; i < MipCount; i++) sum += MipBytes(i);
            return sum * LayerCount;
        }
    }

    /// <summary>The object of OpenGL, made when it is first needed; 0 when there is no GPU or no pixel.</summary>
    internal virtual uint GlId {
        get {
            if (!IsOnGpu && !IsGone && LayerCount > 0 && GlContext.Current is { } gl) Create(gl.Gl);
            return IsOnGpu ? id : 0;
        }
    }
    internal bool IsOnGpu => id != 0 && generation == GlContext.Generation;

    /// <summary>The values of a draw that shows nothing but this, made when that happens first.</summary>
    internal ShaderValues? AsSource;

    /// <summary>Before a shader or a copy reads it.</summary>
    internal virtual void BeforeRead() { }

    /// <summary>After the GPU has changed one of its mips.</summary>
    internal virtual void AfterWrite(int mip) { }

    internal void SetShape(int width, int height, int layers, TextureFormat format, bool mips, bool linear) {
        if (width < 1 || height < 1 || layers < 0) throw new ArgumentException($"A texture of {width} x {height} pixels in {layers} layers");
        long most = Gpu.Limit(GpuLimit.TextureSize);
        if (width > most || height > most) throw new ArgumentException($"A texture of {width} x {height} pixels: {most} a side are possible");
        DropGl();
        (Width, Height, LayerCount, Format) = (width, height, layers, format);
        MipCount = mips ? BitOperations.Log2((uint)Math.Max(width, height)) + 1 : 1;
        IsLinear = linear || !Info.HoldsColours;
    }

    internal void SetMipCount(int count) => MipCount = Math.Clamp(count, 1, MipCount);

    /// <summary>Takes over the settings of a texture that become part of a copy.</summary>
    internal void TakeSampling(TextureFilter filter, TextureWrap wrapU, TextureWrap wrapV, int anisotropy, float mipBias) {
        (this.filter, this.wrapU, this.wrapV, this.anisotropy, this.mipBias) = (filter, wrapU, wrapV, Math.Clamp(anisotropy, 1, 16), mipBias);
        ApplySampling();
    }

    /// <summary>Sends pixels of one mip of one layer to the GPU.</summary>
    internal void Send(RectInt part, int mip, int layer, void* pixels) {
        if (GlId == 0) return;
        var gl = GlContext.Current!.Gl;
        if (mip == 0 && layer == 0) GlContext.Current.Fences.Hold();
        var info = Info;
        var (w, h) = ((uint)part.Width, (uint)part.Height);
        if (info.IsBlocks) {
            var format = IsLinear ? info.Linear : info.Colours;
            uint bytes = (uint)info.Size(part.Width, part.Height);
            if (Target == TextureTarget.Texture2D) gl.CompressedTextureSubImage2D(id, mip, part.X, part.Y, w, h, format, bytes, pixels);
            else gl.CompressedTextureSubImage3D(id, mip, part.X, part.Y, layer, w, h, 1, format, bytes, pixels);
        } else if (Target == TextureTarget.Texture2D) gl.TextureSubImage2D(id, mip, part.X, part.Y, w, h, info.Pixels, info.Type, pixels);
        else gl.TextureSubImage3D(id, mip, part.X, part.Y, layer, w, h, 1, info.Pixels, info.Type, pixels);
    }

    /// <summary>Sends all mips of all layers, which lie one after another.</summary>
    internal void SendAll(ReadOnlySpan<byte> pixels) {
        if (GlId == 0) return;
        fixed (byte* from = pixels) {
            long at = 0;
            for (int layer = 0; layer < LayerCount; layer++)
                for (int mip = 0; mip < MipCount; mip++) {
                    Send(new(0, 0, MipWidth(mip), MipHeight(mip)), mip, layer, from + at);
                    at += MipBytes(mip);
                }
        }
    }

    internal void MakeMips() {
        if (MipCount > 1 && !Info.IsBlocks && !Info.IsInteger && GlId != 0) GlContext.Current!.Gl.GenerateTextureMipmap(id);
    }

    /// <inheritdoc/>
    protected override void OnReleased() {
        DropGl();
        Lost++;
    }

    /// <summary>Rises with every texture that has ended: who keeps some looks again.</summary>
    internal static int Lost { get; private set; }

    private protected virtual void DropGl() {
        if (IsOnGpu) {
            GpuMemory.Count(this, -1);
            GlContext.Current!.ForgetTexture(id);
            GlContext.Current.Gl.DeleteTexture(id);
        }
        id = 0;
    }

    private protected virtual void AfterCreate() { }

    /// <summary>Each shows what the other one did; both have the same shape, and keep their settings.</summary>
    private protected void ExchangeGl(Texture other) {
        ((id, generation), (other.id, other.generation)) = ((other.id, other.generation), (id, generation));
        if ((filter, wrapU, wrapV, anisotropy, mipBias) == (other.filter, other.wrapU, other.wrapV, other.anisotropy, other.mipBias)) return;
        ApplySampling();
        other.ApplySampling();
    }

    private protected override void TakeOver(Asset fresh) {
        var other = (Texture)fresh;
        (Width, Height, LayerCount, MipCount, Format, IsLinear, other.Width, other.Height, other.LayerCount, other.MipCount, other.Format, other.IsLinear)
            = (other.Width, other.Height, other.LayerCount, other.MipCount, other.Format, other.IsLinear,
                Width, Height, LayerCount, MipCount, Format, IsLinear);
        ((id, generation), (other.id, other.generation)) = ((other.id, other.generation), (id, generation));
        TakeSampling(other.filter, other.wrapU, other.wrapV, other.anisotropy, other.mipBias);
    }

    void Create(GL gl) {
        var info = Info;
        if (!Gpu.Supports(Format)) Log.Warning($"\"{Name}\": this GPU can't read {Format}", this);
        gl.CreateTextures(Target, 1, out id);
        generation = GlContext.Generation;
        var format = (SizedInternalFormat)(IsLinear ? info.Linear : info.Colours);
        if (Target == TextureTarget.Texture2DArray) gl.TextureStorage3D(id, (uint)MipCount, format, (uint)Width, (uint)Height, (uint)LayerCount);
        else gl.TextureStorage2D(id, (uint)MipCount, format, (uint)Width, (uint)Height);
        GpuMemory.Count(this, 1);
        ApplySampling();
        AfterCreate();
    }

    void ApplySampling() {
        if (!IsOnGpu) return;
        var context = GlContext.Current!;
        var gl = context.Gl;
        bool point = filter == TextureFilter.Point || Info.IsInteger;
        gl.TextureParameter(id, TextureParameterName.TextureMagFilter, (int)(point ? TextureMagFilter.Nearest : TextureMagFilter.Linear));
        var smaller = MipCount == 1 ? point ? TextureMinFilter.Nearest : TextureMinFilter.Linear
            : point ? TextureMinFilter.NearestMipmapNearest
            : filter == TextureFilter.Bilinear ? TextureMinFilter.LinearMipmapNearest
            : TextureMinFilter.LinearMipmapLinear;
        gl.TextureParameter(id, TextureParameterName.TextureMinFilter, (int)smaller);
        gl.TextureParameter(id, TextureParameterName.TextureWrapS, (int)Wrapping(wrapU));
        gl.TextureParameter(id, TextureParameterName.TextureWrapT, (int)Wrapping(wrapV));
        gl.TextureParameter(id, TextureParameterName.TextureLodBias, mipBias);
        if (context.Has("GL_ARB_texture_filter_anisotropic") || context.Has("GL_EXT_texture_filter_anisotropic"))
            gl.TextureParameter(id, (TextureParameterName)GLEnum.TextureMaxAnisotropy, (float)(point ? 1 : anisotropy));
    }

    static TextureWrapMode Wrapping(TextureWrap wrap) => wrap switch {
        TextureWrap.Clamp => TextureWrapMode.ClampToEdge, TextureWrap.Mirror => TextureWrapMode.MirroredRepeat, _ => TextureWrapMode.Repeat,
    };
}
