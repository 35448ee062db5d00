using Engine.Assets;
using Silk.NET.OpenGL;

namespace Engine.Graphics;

/// <summary>A render target: a texture that is drawn into.</summary>
public sealed partial class RenderTexture : Texture, IAfterLoad {
    const int KeptFrames = 60, MostFramebuffers = 32;
    const long KeptBytes = 64 << 20;                    // of rented ones that the last frame did not need

    static readonly List<RenderTexture> rented = [], free = [];
    static RenderTexture? screen;

    Dictionary<(int Depth, int Mip), uint> framebuffers = [];
    static int lastDepth;
    uint depth;
    int depthNumber;                                    // never given out again, unlike the ids of OpenGL
    bool mipsAreOld, isRented;
    int freeSince;

    // What a content file says, until its texture is made.
    [Stored("width")] int StoredWidth { get; set; } = 256;
    [Stored("height")] int StoredHeight { get; set; } = 256;
    [Stored("format")] TextureFormat StoredFormat { get; set; } = TextureFormat.Rgba8;
    [Stored("depth")] bool StoredDepth { get; set; }
    [Stored("mips")] bool StoredMips { get; set; }
    [Stored("linear")] bool StoredLinear { get; set; }

    /// <summary>For content files, whose members follow.</summary>
    internal RenderTexture() : this(1, 1) { }

    void IAfterLoad.AfterLoad() {
        if (!FormatInfo.Of(StoredFormat).IsTarget) {
            Log.Warning($"Nobody can draw into {StoredFormat}: \"{Name}\" is Rgba8", this);
            StoredFormat = TextureFormat.Rgba8;
        }
        int most = (int)Gpu.Limit(GpuLimit.TextureSize);
        OwnsDepth = StoredDepth;
        SetShape(Math.Clamp(StoredWidth, 1, most), Math.Clamp(StoredHeight, 1, most), 1, StoredFormat, StoredMips, StoredLinear);
    }

    /// <summary>An empty one. With depth it has 32 bits of depth and 8 of stencil.</summary>
    public RenderTexture(int width, int height, TextureFormat format = TextureFormat.Rgba8, bool depth = false, bool mips = false, bool linear = false)
        : base(width, height, 1, format, mips, linear) {
        if (!Info.IsTarget) throw new ArgumentException($"Nobody can draw into {format}");
        OwnsDepth = depth;
        Wrap = TextureWrap.Clamp;
    }

    internal override TextureTarget Target => TextureTarget.Texture2D;
    internal bool HasDepth => OwnsDepth || LentDepth.Alive();
    internal bool OwnsDepth { get; private set; }
    internal override long TotalBytes => base.TotalBytes + (!OwnsDepth ? 0 : HasStencil ? 8L : 4) * Width * Height;

    /// <summary>Its depth comes with a stencil, which takes as much room.</summary>
    internal bool HasStencil { get; init; } = true;

    /// <summary>The depth of this one serves while a camera draws into a texture that has none.</summary>
    internal RenderTexture? LentDepth;

    /// <summary>Its depth, for shaders that read it.</summary>
    internal DepthTexture Depth => depthTexture ??= new(this);
    DepthTexture? depthTexture;

    /// <summary>One for this frame only. It is given back by itself, or earlier by <see cref="Return"/>.</summary>
    public static RenderTexture Rent(int width, int height, TextureFormat format = TextureFormat.Rgba8, bool depth = false, bool linear = false) {
        MainThread.Check();
        for (int i = free.Count - 1; i >= 0; i--) {
            var t = free[i];
            if (!t.Alive()) { free.RemoveAt(i); continue; }
            if (t.Width != width || t.Height != height || t.Format != format) continue;
            if (t.OwnsDepth != depth || t.IsLinear != (linear || !t.Info.HoldsColours)) continue;
            free.RemoveAt(i);
            return Lend(t);
        }
        return Lend(new(width, height, format, depth, false, linear) { Name = "Rented" });
    }

    /// <summary>Gives a rented one back before the end of the frame.</summary>
    public void Return() {
        if (!isRented) return;
        isRented = false;
        rented.Remove(this);
        if (!this.Alive()) return;
        freeSince = Time.Frame;
        free.Add(this);
    }

    /// <summary>
    /// Draws its picture anew through a material that reads the old one: the new one is drawn beside it, and the two change places, so that nothing
    /// is copied. Its depth stays. What the commands have so far is done before.
    /// </summary>
    public void Redraw(CommandList commands, Material material, int pass = 0) {
        var next = Rent(Width, Height, Format, linear: IsLinear);
        commands.Blit(this, next, material, pass);
        if (MipCount > 1) commands.Blit(next, this);
        commands.Run();
        if (MipCount == 1) Exchange(next);
        next.Return();
    }

    // What it shows is nobody's file.
    private protected override void TakeOver(Asset fresh) {
        var other = (Texture)fresh;
        TakeSampling(other.Filter, other.WrapU, other.WrapV, other.Anisotropy, other.MipBias);
    }

    void Exchange(RenderTexture other) {
        if (!IsOnGpu || !other.IsOnGpu) return;
        ExchangeGl(other);
        (framebuffers, other.framebuffers) = (other.framebuffers, framebuffers);
    }

    /// <summary>The picture in the window.</summary>
    public static RenderTexture Screen {
        get {
            int w = Math.Max(1, Engine.Screen.Width), h = Math.Max(1, Engine.Screen.Height);
            if (!screen.Alive()) screen = new(w, h, TextureFormat.Rgba8, depth: true) { Name = "Screen" };
            else if (screen.Width != w || screen.Height != h) screen.SetShape(w, h, 1, TextureFormat.Rgba8, false, false);
            return screen;
        }
    }

    /// <summary>At the end of the frame: what was rented is free again, and what nobody has wanted for a while goes.</summary>
    internal static void EndFrame() {
        for (int i = rented.Count - 1; i >= 0; i--) rented[i].Return();
        long unused = 0;
        for (int i = free.Count - 1; i >= 0; i--) {     // the newest first
            var t = free[i];
            if (t.Alive() && t.freeSince < Time.Frame) unused += t.TotalBytes;
            if (t.Alive() && Time.Frame - t.freeSince <= KeptFrames && (t.freeSince == Time.Frame || unused <= KeptBytes)) continue;
            t.DestroyNow();
            free.RemoveAt(i);
        }
    }

    internal static void Forget() {
        foreach (var t in (List<RenderTexture>)[.. rented, .. free]) t.DestroyNow();
        rented.Clear();
        free.Clear();
        screen.DestroyNow();
        screen = null;
    }

    /// <summary>The framebuffer with this texture as colour and, without another one, its own depth.</summary>
    internal static uint Framebuffer(RenderTexture? colour, RenderTexture? depth, int mip) {
        var owner = colour ?? depth!;
        if (owner.GlId == 0) return 0;
        colour?.AfterWrite(mip);
        var below = mip > 0 && depth == null ? null : depth ?? owner;
        uint depthId = below?.DepthId ?? 0;
        var key = (depthId == 0 ? 0 : (below!.LentDepth ?? below).depthNumber, colour == null ? -1 : mip);
        if (owner.framebuffers.TryGetValue(key, out uint id)) return id;
        if (owner.framebuffers.Count == MostFramebuffers) owner.DropFramebuffers();         // most are those of depths that are gone
        var gl = GlContext.Current!.Gl;
        id = MakeFramebuffer(gl, colour, below, mip);
        if (gl.CheckNamedFramebufferStatus(id, FramebufferTarget.Framebuffer) != GLEnum.FramebufferComplete)
            Log.Error($"This GPU can't draw into \"{owner.Name}\" ({owner.Format}{(depthId != 0 ? " with depth" : "")})", owner);
        owner.framebuffers.Add(key, id);
        return id;
    }

    /// <summary>What such a framebuffer has.</summary>
    internal static TargetKind KindOf(RenderTexture? colour, RenderTexture? depth, int mip) {
        var below = mip > 0 && depth == null ? null : depth ?? colour;
        return new(
            colour == null ? 0 : (SizedInternalFormat)(colour.IsLinear ? colour.Info.Linear : colour.Info.Colours),
            below is not { HasDepth: true } ? 0
            : (below.LentDepth ?? below).HasStencil ? SizedInternalFormat.Depth32fStencil8 : SizedInternalFormat.DepthComponent32f);
    }

    static uint MakeFramebuffer(GL gl, RenderTexture? colour, RenderTexture? depth, int mip) {
        uint id = gl.CreateFramebuffer(), depthId = depth?.DepthId ?? 0;
        if (colour != null) gl.NamedFramebufferTexture(id, FramebufferAttachment.ColorAttachment0, colour.GlId, mip);
        else gl.NamedFramebufferDrawBuffer(id, ColorBuffer.None);
        if (depthId == 0) return id;
        var point = (depth!.LentDepth ?? depth).HasStencil ? FramebufferAttachment.DepthStencilAttachment : FramebufferAttachment.DepthAttachment;
        gl.NamedFramebufferTexture(id, point, depthId, 0);
        return id;
    }

    /// <summary>Its depth as a texture of OpenGL; 0 without one.</summary>
    internal uint DepthId {
        get {
            if (!HasDepth || GlId == 0) return 0;
            if (LentDepth.Alive()) return LentDepth.DepthId;
            if (depth != 0) return depth;
            var gl = GlContext.Current!.Gl;
            gl.CreateTextures(TextureTarget.Texture2D, 1, out depth);
            depthNumber = ++lastDepth;
            gl.TextureStorage2D(depth, 1, HasStencil ? SizedInternalFormat.Depth32fStencil8 : SizedInternalFormat.DepthComponent32f, (uint)Width, (uint)Height);
            gl.TextureParameter(depth, TextureParameterName.TextureMinFilter, (int)TextureMinFilter.Nearest);
            gl.TextureParameter(depth, TextureParameterName.TextureMagFilter, (int)TextureMagFilter.Nearest);
            gl.TextureParameter(depth, TextureParameterName.TextureWrapS, (int)TextureWrapMode.ClampToEdge);
            gl.TextureParameter(depth, TextureParameterName.TextureWrapT, (int)TextureWrapMode.ClampToEdge);
            return depth;
        }
    }

    /// <summary>Smaller mips follow the largest one, unless somebody has drawn them too.</summary>
    internal override void AfterWrite(int mip) => mipsAreOld = mip == 0 && MipCount > 1;

    internal override void BeforeRead() {
        if (!mipsAreOld) return;
        mipsAreOld = false;
        MakeMips();
    }

    private protected override void DropGl() {
        if (IsOnGpu) {
            DropFramebuffers();
            if (depth != 0) { GlContext.Current!.ForgetTexture(depth); GlContext.Current.Gl.DeleteTexture(depth); }
        }
        framebuffers.Clear();
        (depth, depthTexture) = (0, null);              // it has the size of this one
        base.DropGl();
    }

    // Whatever an earlier connection to OpenGL had made went with it.
    private protected override void AfterCreate() {
        framebuffers.Clear();
        depth = 0;
    }

    void DropFramebuffers() {
        var context = GlContext.Current!;
        foreach (uint id in framebuffers.Values) { context.ForgetTarget(id); context.Gl.DeleteFramebuffer(id); }
        framebuffers.Clear();
    }

    static RenderTexture Lend(RenderTexture t) {
        if (t is not { Filter: TextureFilter.Bilinear, WrapU: TextureWrap.Clamp, WrapV: TextureWrap.Clamp, Anisotropy: 1, MipBias: 0 })
            t.TakeSampling(TextureFilter.Bilinear, TextureWrap.Clamp, TextureWrap.Clamp, 1, 0);
        t.isRented = true;
        rented.Add(t);
        return t;
    }
}
