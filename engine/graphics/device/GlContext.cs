using System.Diagnostics;
using System.Runtime.InteropServices;
using System.Text.RegularExpressions;
using SDL;
using Silk.NET.OpenGL;
using static SDL.SDL3;

namespace Engine.Graphics;

/// <summary>The connection to OpenGL that draws, and what the driver behind it can do.</summary>
internal sealed unsafe partial class GlContext : GlState {
    /// <summary>None when headless.</summary>
    public static GlContext? Current { get; private set; }

    /// <summary>Rises with every new connection: objects of an old one are gone with it.</summary>
    public static int Generation { get; private set; }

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
    uint program, boundFramebuffer;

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
        if (IsSoftware && ProgramCache.IsPossible(this)) Translations = new(Gl, (SDL_Window*)window, context);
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

    /// <summary>Only without a graphics card, and when the driver keeps on disk what it has translated.</summary>
    public readonly Translations? Translations;

    /// <summary>Of which kind the textures of the last values are.</summary>
    public int TextureKinds;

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

    /// <summary>Its number in OpenGL, after a rest, too.</summary>
    public uint Awaken(ShaderProgram next) {
        next.LastFrame = Time.Frame;
        if (!next.IsAwake) Awake.Add(next);
        return next.Id;
    }

    public void UseProgram(ShaderProgram next, bool draws = false) {
        if (program == Awaken(next)) return;
        if (IsSoftware && draws) EvenFilters();
        Gl.UseProgram(program = next.Id);
    }

    public void UseTarget(uint framebuffer) {
        if (boundFramebuffer == framebuffer) return;
        Fences.Hold();
        Gl.BindFramebuffer(FramebufferTarget.Framebuffer, boundFramebuffer = framebuffer);
    }

    /// <summary>Some drivers look only here whether the window has another size.</summary>
    public void UseWindow(int width, int height) {
        UseTarget(0);
        UseViewport(0, 0, width, height, isNew: true);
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
    public override void ForgetBuffer(uint id) {
        base.ForgetBuffer(id);
        foreach (var (key, texture) in texels) {
            if (key.Buffer != id) continue;
            texels.Remove(key);
            ForgetTexture(texture);
            Gl.DeleteTexture(texture);
        }
    }
    public void ForgetProgram(uint id) { if (program == id) program = 0; }
    public void ForgetTarget(uint id) { if (boundFramebuffer == id) boundFramebuffer = 0; }

    /// <summary>After somebody else has used OpenGL: everything is set again when it is next needed.</summary>
    public override void ForgetState() {
        base.ForgetState();
        (program, boundFramebuffer, Values) = (~0u, ~0u, default);
    }

    string Text(StringName name) => Marshal.PtrToStringUTF8((nint)Gl.GetString(name)) ?? "";

    static void OnMessage(GLEnum source, GLEnum type, int id, GLEnum severity, int length, nint text, nint user) {
        // Faults in shaders are logged by those who compile them, with file and line.
        if (type == GLEnum.DebugTypeError && source != GLEnum.DebugSourceShaderCompiler) Log.Error("OpenGL: " + Marshal.PtrToStringUTF8(text, length));
    }
}
