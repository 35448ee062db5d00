using System.Diagnostics;
using System.Runtime.InteropServices;
using System.Text.RegularExpressions;
using SDL;
using Silk.NET.OpenGL;
using static SDL.SDL3;

namespace Engine.Graphics;

/// <summary>The connection to OpenGL and what is set there at the moment, so that nothing is set twice.</summary>
internal sealed unsafe partial class GlContext {
    const int MaxTextures = 64, MaxBuffers = 32;

    /// <summary>None when headless.</summary>
    public static GlContext? Current { get; private set; }

    /// <summary>Rises with every new connection: objects of an old one are gone with it.</summary>
    public static int Generation { get; private set; }

    public readonly GL Gl;
    public readonly string Name, Vendor, Version;
    public readonly bool IsSoftware;
    /// <summary>The driver makes programs on threads of its own, and tells when one is there.</summary>
    public readonly bool MakesProgramsBeside;
    public readonly int ConstantBytes, ConstantAlignment, BufferAlignment;
    readonly HashSet<string> extensions = [];
    readonly nint window;
    readonly SDL_GLContextState* context;
#if DEBUG
    readonly DebugProc? onMessage;                      // the driver calls it: it must not be collected
#endif

    /// <summary>Whose constants and textures the last draw has used; nothing else has been bound since.</summary>
    public (long Recording, int Values) Values;

    /// <summary>The programs that the driver keeps ready.</summary>
    public readonly AwakePrograms Awake;
    public readonly GpuFences Fences;

    // What is bound now.
    uint program, vertexArray, boundFramebuffer;
    RenderState state;
    bool stateKnown, mirrored, clipped;
    DrawMask mask;
    (int X, int Y, int Width, int Height) viewport;
    readonly uint[] textures = new uint[MaxTextures];
    readonly (uint Buffer, int Offset, int Bytes)[] constants = new (uint, int, int)[MaxBuffers], storage = new (uint, int, int)[MaxBuffers];

    GlContext(nint window) {
        this.window = window;
        SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_CORE);
        SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_CONTEXT_MAJOR_VERSION, 4);
        SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_CONTEXT_MINOR_VERSION, 5);
#if DEBUG
        SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_CONTEXT_FLAGS, (int)SDL_GL_CONTEXT_DEBUG_FLAG);
#endif
        context = SDL_GL_CreateContext((SDL_Window*)window);
        if (context == null) throw new StartException($"This computer has no OpenGL 4.5 ({SDL_GetError()}). {SdlWindow.DriverAdvice}");
        Gl = GL.GetApi(static name => SDL_GL_GetProcAddress(name));
        int major = Int(GetPName.MajorVersion), minor = Int(GetPName.MinorVersion);
        (Name, Vendor, Version) = (Text(StringName.Renderer), Text(StringName.Vendor), Text(StringName.Version));
        if (major * 10 + minor < 45) {
            SDL_GL_DestroyContext(context);
            throw new StartException($"{Name} offers OpenGL {major}.{minor}, and 4.5 is needed. Update the graphics driver.");
        }
        IsSoftware = Name.Contains("llvmpipe", StringComparison.OrdinalIgnoreCase)
            || Name.Contains("softpipe") || Name.Contains("SWR") || Name.Contains("GDI Generic");
        for (int i = 0, count = Int(GetPName.NumExtensions); i < count; i++)
            extensions.Add(Marshal.PtrToStringUTF8((nint)Gl.GetString(StringName.Extensions, (uint)i)) ?? "");
        Awake = new(this);
        Fences = new(Gl, IsSoftware);
        MakesProgramsBeside = Has("GL_KHR_parallel_shader_compile") || Has("GL_ARB_parallel_shader_compile");
        ConstantBytes = Int(GetPName.MaxUniformBlockSize);
        ConstantAlignment = Math.Max(16, Int(GetPName.UniformBufferOffsetAlignment));
        BufferAlignment = Math.Max(16, Int(GetPName.ShaderStorageBufferOffsetAlignment));
#if DEBUG
        onMessage = OnMessage;
        Gl.Enable(EnableCap.DebugOutput);
        Gl.Enable(EnableCap.DebugOutputSynchronous);
        Gl.DebugMessageCallback(onMessage, null);
#endif
        SetOnce();
    }

    /// <summary>The name of the product alone, without what the driver adds about itself.</summary>
    public string ProductName => ProductNameOf(Name);

    /// <summary>Without the size of its memory, too: whoever reads the number of the model finds only that.</summary>
    public static string ProductNameOf(string name) {
        int end = name.IndexOfAny(['/', '(']);
        // These brackets don't end it: Intel(R), Radeon (TM).
        while (end > 0 && name[end] == '(' && (name[end - 1] != ' ' || name.AsSpan(end).StartsWith("(TM)")))
            end = name.IndexOfAny(['/', '('], end + 1);
        name = (end > 0 ? name[..end] : name).Trim();
        if (name.StartsWith("Mesa ", StringComparison.Ordinal)) name = name[5..];
        return MemorySize().Replace(name, "");
    }

    [GeneratedRegex(@"\s\d+\s?GB\b.*", RegexOptions.IgnoreCase)]
    private static partial Regex MemorySize();

    /// <summary>Memory of the GPU; that of the computer where it has none of its own, or does not say.</summary>
    public int Megabytes =>
        Has("GL_NVX_gpu_memory_info") && Int((GetPName)0x9047) is > 0 and var dedicated ? dedicated / 1024
        : (int)Math.Min(int.MaxValue, GC.GetGCMemoryInfo().TotalAvailableMemoryBytes >> 20);

    public static void Start(nint window) {
        long start = Stopwatch.GetTimestamp();
        Current = new(window);
        Gpu.DriverTime = Stopwatch.GetTimestamp() - start;
        Generation++;
    }

    public static void Stop() {
        if (Current is not { } c) return;
        Current = null;
        Generation++;
        c.maker?.Stop();
        SDL_GL_DestroyContext(c.context);
        c.Gl.Dispose();
    }

    /// <summary>Makes programs beside the frames; none when the driver doesn't let another thread do that.</summary>
    public ProgramMaker? Maker {
        get {
            if (!isMakerAsked) (isMakerAsked, maker) = (true, ProgramMaker.Start(Gl, (SDL_Window*)window, context));
            return maker is { HasFailed: false } ? maker : null;
        }
    }
    ProgramMaker? maker;
    bool isMakerAsked;

    public bool Has(string extension) => extensions.Contains(extension);
    public int Int(GetPName name) => Gl.GetInteger(name);
    public int Int(GetPName name, int index) { int value; Gl.GetInteger((GLEnum)name, (uint)index, &value); return value; }
    public long Long(GetPName name) => Gl.GetInteger64(name);

    /// <summary>Shows what was copied into the window.</summary>
    public void Swap() {
        Fences.Hold();
        SDL_GL_SwapWindow((SDL_Window*)window);
        Fences.Hold();
    }

    public void SetSwapInterval(int refreshes) {
        SDL_GL_SetSwapInterval(refreshes);              // a driver that can't wait goes on without
    }

    // ---- what is bound ----

    public void UseProgram(ShaderProgram next, bool draws = false) {
        next.LastFrame = Time.Frame;
        if (!next.IsAwake) Awake.Add(next);
        if (program == next.Id) return;
        if (IsSoftware && draws) (filters ??= new(Gl)).Reset(ref vertexArray);
        Gl.UseProgram(program = next.Id);
    }
    EvenFilters? filters;
    public void UseVertices(uint id) { if (vertexArray != id) Gl.BindVertexArray(vertexArray = id); }

    public void UseTarget(uint framebuffer) {
        if (boundFramebuffer == framebuffer) return;
        Fences.Hold();
        Gl.BindFramebuffer(FramebufferTarget.Framebuffer, boundFramebuffer = framebuffer);
    }

    public void UseViewport(int x, int y, int width, int height) {
        if (viewport == (x, y, width, height)) return;
        viewport = (x, y, width, height);
        Gl.Viewport(x, y, (uint)width, (uint)height);
        Gl.Scissor(x, y, (uint)width, (uint)height);
    }

    /// <summary>Some drivers look only here whether the window has another size.</summary>
    public void UseWindow(int width, int height) {
        UseTarget(0);
        viewport = default;
        UseViewport(0, 0, width, height);
    }

    public void UseTexture(int unit, uint texture) {
        if (textures[unit] != texture) Gl.BindTextureUnit((uint)unit, textures[unit] = texture);
    }

    /// <summary>False when they were bound already.</summary>
    public bool UseConstants(int binding, uint buffer, int offset, int bytes) {
        if (constants[binding] == (buffer, offset, bytes)) return false;
        constants[binding] = (buffer, offset, bytes);
        Gl.BindBufferRange(BufferTargetARB.UniformBuffer, (uint)binding, buffer, offset, (nuint)bytes);
        return true;
    }

    public void UseStorage(int binding, uint buffer, int offset, int bytes) {
        if (storage[binding] == (buffer, offset, bytes)) return;
        storage[binding] = (buffer, offset, bytes);
        if (bytes == 0) Gl.BindBufferBase(BufferTargetARB.ShaderStorageBuffer, (uint)binding, buffer);
        else Gl.BindBufferRange(BufferTargetARB.ShaderStorageBuffer, (uint)binding, buffer, offset, (nuint)bytes);
    }

    readonly Dictionary<(uint Buffer, SizedInternalFormat Format, int Offset, int Bytes), uint> texels = [];

    /// <summary>A buffer, or a part of it, as a texture of one row.</summary>
    public void UseTexels(int binding, uint buffer, SizedInternalFormat format, int offset, int bytes) =>
        UseTexture(BufferTexels.FirstUnit + binding, TexelsOf(buffer, format, offset, bytes));

    uint TexelsOf(uint buffer, SizedInternalFormat format, int offset, int bytes) {
        if (texels.TryGetValue((buffer, format, offset, bytes), out uint texture)) return texture;
        texels.Add((buffer, format, offset, bytes), texture = Gl.CreateTexture(TextureTarget.TextureBuffer));
        if (bytes == 0) Gl.TextureBuffer(texture, format, buffer); else Gl.TextureBufferRange(texture, format, buffer, offset, (nuint)bytes);
        return texture;
    }

    /// <summary>OpenGL gives a number out again after its object is gone, so what is remembered under it must go too.</summary>
    public void ForgetTexture(uint id) { for (int i = 0; i < MaxTextures; i++) if (textures[i] == id) textures[i] = 0; }
    public void ForgetBuffer(uint id) {
        for (int i = 0; i < MaxBuffers; i++) {
            if (constants[i].Buffer == id) constants[i] = default;
            if (storage[i].Buffer == id) storage[i] = default;
        }
        foreach (var (key, texture) in texels) {
            if (key.Buffer != id) continue;
            texels.Remove(key);
            ForgetTexture(texture);
            Gl.DeleteTexture(texture);
        }
    }
    public void ForgetProgram(uint id) { if (program == id) program = 0; }

    public void ForgetVertices(uint id) { if (vertexArray == id) vertexArray = 0; }
    public void ForgetTarget(uint id) { if (boundFramebuffer == id) boundFramebuffer = 0; }

    /// <summary>After somebody else has used OpenGL: everything is set again when it is next needed.</summary>
    public void ForgetState() {
        (program, vertexArray, boundFramebuffer, viewport, stateKnown) = (~0u, ~0u, ~0u, default, false);
        Array.Fill(textures, ~0u);
        Array.Clear(constants);
        Array.Clear(storage);
        Values = default;
    }

    // ---- the render state ----

    static readonly DepthFunction[] tests = [DepthFunction.Always, DepthFunction.Never, DepthFunction.Less, DepthFunction.Equal, DepthFunction.Lequal,
        DepthFunction.Greater, DepthFunction.Notequal, DepthFunction.Gequal, DepthFunction.Always];
    // Depth falls from 1 to 0 with the distance, so "less" finds the greater value.
    static readonly DepthFunction[] depthTests = [DepthFunction.Always, DepthFunction.Never, DepthFunction.Greater, DepthFunction.Equal, DepthFunction.Gequal,
        DepthFunction.Less, DepthFunction.Notequal, DepthFunction.Lequal, DepthFunction.Always];
    static readonly StencilOp[] steps = [StencilOp.Keep, StencilOp.Zero, StencilOp.Replace, StencilOp.Invert, StencilOp.IncrWrap, StencilOp.DecrWrap];
    static readonly BlendingFactor[] factors = [
        BlendingFactor.Zero,
        BlendingFactor.One,
        BlendingFactor.DstColor,
        BlendingFactor.SrcColor,
        BlendingFactor.OneMinusDstColor,
        BlendingFactor.SrcAlpha,
        BlendingFactor.OneMinusSrcColor,
        BlendingFactor.DstAlpha,
        BlendingFactor.OneMinusDstAlpha,
        BlendingFactor.SrcAlphaSaturate,
        BlendingFactor.OneMinusSrcAlpha,
    ];

    public void UseState(in RenderState next, in DrawMask nextMask, bool isMirrored) {
        if (mirrored != isMirrored) Gl.FrontFace((mirrored = isMirrored) ? FrontFaceDirection.Ccw : FrontFaceDirection.CW);
        if (clipped != (nextMask.Clip != null)) {
            clipped = !clipped;
            for (int i = 0; i < 4; i++) Switch(EnableCap.ClipDistance0 + i, clipped);
        }
        if (stateKnown && next.Equals(state) && mask.Step == nextMask.Step && mask.Level == nextMask.Level && mask.Hidden == nextMask.Hidden) return;
        (state, mask, stateKnown) = (next, nextMask, true);

        Switch(EnableCap.CullFace, next.Cull != 0);
        if (next.Cull != 0) Gl.CullFace(next.Cull == 1 ? TriangleFace.Front : TriangleFace.Back);
        bool colour = !next.HideColour && !nextMask.Hidden;
        Gl.ColorMask(colour, colour, colour, colour);
        Switch(EnableCap.DepthTest, next.DepthTest is not (0 or 8) || next.DepthWrite);
        Gl.DepthFunc(At(depthTests, next.DepthTest));
        Gl.DepthMask(next.DepthWrite && !nextMask.Hidden);
        bool blend = next.BlendSource != 1 || next.BlendTarget != 0;
        Switch(EnableCap.Blend, blend);
        if (blend) {
            // What lies over something opaque leaves it opaque.
            var (source, target) = (At(factors, next.BlendSource), At(factors, next.BlendTarget));
            Gl.BlendFuncSeparate(source, target, source == BlendingFactor.SrcAlpha ? BlendingFactor.One : source, target);
        }

        bool masked = nextMask.Step != MaskStep.None;
        Switch(EnableCap.StencilTest, masked || next.StencilTest != 0);
        if (masked) {
            Gl.StencilFunc(StencilFunction.Equal, nextMask.Level, 0xFF);
            var step = nextMask.Step switch { MaskStep.Raise => StencilOp.Incr, MaskStep.Lower => StencilOp.Decr, _ => StencilOp.Keep };
            Gl.StencilOp(StencilOp.Keep, StencilOp.Keep, step);
        } else if (next.StencilTest != 0) {
            Gl.StencilFunc((StencilFunction)At(tests, next.StencilTest), next.StencilReference, 0xFF);
            Gl.StencilOp(StencilOp.Keep, StencilOp.Keep, At(steps, next.StencilStep));
        }
    }

    /// <summary>Clears need the masks open.</summary>
    public void OpenMasks() {
        if (stateKnown && !state.HideColour && !mask.Hidden && state.DepthWrite) return;
        Gl.ColorMask(true, true, true, true);
        Gl.DepthMask(true);
        stateKnown = false;
    }

    void Switch(EnableCap what, bool on) { if (on) Gl.Enable(what); else Gl.Disable(what); }

    static T At<T>(T[] all, int index) => all[(uint)index < (uint)all.Length ? index : 0];

    void SetOnce() {
        Gl.FrontFace(FrontFaceDirection.CW);
        Gl.ClipControl(ClipControlOrigin.LowerLeft, ClipControlDepth.ZeroToOne);       // for the depth that CameraConstants makes
        Gl.Enable(EnableCap.FramebufferSrgb);
        Gl.Enable(EnableCap.TextureCubeMapSeamless);
        Gl.Enable(EnableCap.ScissorTest);               // with the viewport, so that a clear stays inside it
        Gl.PixelStore(PixelStoreParameter.UnpackAlignment, 1);
        Gl.PixelStore(PixelStoreParameter.PackAlignment, 1);
        for (uint i = 0; i < Mesh.Kinds; i++) Gl.VertexAttrib4(i, 0f, 0f, 0f, 0f);
        for (uint i = 1; i < 4; i++) Gl.VertexAttrib4(Mesh.InstanceLocation + i, 1f, 0f, 0f, 0f);       // the place of what has none
        Gl.VertexAttribI4(Mesh.InstanceLocation, 0u, 0u, 0u, 0u);
        Gl.VertexAttribI4(Mesh.BonesLocation, 0u, 0u, 0u, 0u);
        Gl.VertexAttrib4((uint)VertexData.Colour, 1f, 1f, 1f, 1f);      // what a mesh without colours reads
    }

    string Text(StringName name) => Marshal.PtrToStringUTF8((nint)Gl.GetString(name)) ?? "";

    static void OnMessage(GLEnum source, GLEnum type, int id, GLEnum severity, int length, nint text, nint user) {
        // Faults in shaders are logged by those who compile them, with file and line.
        if (type == GLEnum.DebugTypeError && source != GLEnum.DebugSourceShaderCompiler) Log.Error("OpenGL: " + Marshal.PtrToStringUTF8(text, length));
    }
}
