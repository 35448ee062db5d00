using System.Diagnostics;
using Silk.NET.OpenGL;

namespace Engine.Graphics;

/// <summary>The graphics processor. Its name, vendor, version and memory stand in <see cref="App.Device"/>.</summary>
public static class Gpu {
    static int verticalSync = 1;

    /// <summary>False when headless.</summary>
    public static bool IsPresent => GlContext.Current != null;

    /// <summary>True when the processor does the work of a graphics card.</summary>
    public static bool IsSoftware => GlContext.Current is { IsSoftware: true };

    /// <summary>True when the driver takes all calls and draws nothing, to measure the rest. Nothing that comes back from it counts.</summary>
    public static bool IsIdle => GlContext.Current is { ProductName: "NOOP" };

    /// <summary>Whether shaders can read the format, or draw into it.</summary>
    public static bool Supports(TextureFormat format, bool asTarget = false) {
        if (asTarget) return FormatInfo.Of(format).IsTarget;
        var gl = GlContext.Current;
        return format switch {
            TextureFormat.Bc1 or TextureFormat.Bc3 => gl == null || gl.Has("GL_EXT_texture_compression_s3tc"),
            TextureFormat.Astc5x5 or TextureFormat.Astc6x6 or TextureFormat.Astc8x8 => gl != null && gl.Has("GL_KHR_texture_compression_astc_ldr"),
            _ => true,
        };
    }

    /// <summary>How much of something there may be.</summary>
    public static long Limit(GpuLimit limit) {
        if (GlContext.Current is not { } gl)
            return limit switch {                       // an ordinary desktop
                GpuLimit.TextureSize => 16384,
                GpuLimit.TextureLayers => 2048,
                GpuLimit.BufferBytes => 1L << 31,
                GpuLimit.ConstantBytes => 65536,
                GpuLimit.ConstantAlignment => 256,
                GpuLimit.GroupThreads or GpuLimit.GroupSizeX or GpuLimit.GroupSizeY => 1024,
                GpuLimit.GroupSizeZ => 64,
                GpuLimit.VertexBuffers or GpuLimit.ComputeBuffers => 16,
                _ => 0,
            };
        return limit switch {
            GpuLimit.TextureSize => gl.Int(GetPName.MaxTextureSize),
            GpuLimit.TextureLayers => gl.Int(GetPName.MaxArrayTextureLayers),
            GpuLimit.BufferBytes => gl.Long((GetPName)GLEnum.MaxShaderStorageBlockSize),
            GpuLimit.ConstantBytes => gl.ConstantBytes,
            GpuLimit.ConstantAlignment => gl.ConstantAlignment,
            GpuLimit.GroupThreads => gl.Int((GetPName)GLEnum.MaxComputeWorkGroupInvocations),
            GpuLimit.GroupSizeX or GpuLimit.GroupSizeY or GpuLimit.GroupSizeZ => gl.Int((GetPName)GLEnum.MaxComputeWorkGroupSize, limit - GpuLimit.GroupSizeX),
            GpuLimit.VertexBuffers => gl.Int((GetPName)GLEnum.MaxVertexShaderStorageBlocks) - ShaderFile.FirstBuffer,
            GpuLimit.ComputeBuffers => gl.Int((GetPName)GLEnum.MaxComputeShaderStorageBlocks) - ShaderFile.FirstBuffer,
            _ => 0,
        };
    }

    /// <summary>Vsync: refreshes of the screen for each picture; 0: does not wait. Nor does a window that is never shown.</summary>
    public static int VerticalSync {
        get => verticalSync;
        set {
            verticalSync = Math.Max(0, value);
            GlContext.Current?.SetSwapInterval(AppState.Options.Mode == AppMode.OffScreen ? 0 : verticalSync);
        }
    }

    /// <summary>Seconds that the program has spent in the graphics driver since it started: to open it, to make shaders, to draw and to show.</summary>
    public static double DriverSeconds => Stopwatch.GetElapsedTime(0, DriverTime).TotalSeconds;

    internal static long DriverTime;

    /// <summary>Rises whenever the main thread has the driver make a shader that no earlier run has kept: that takes long, and comes once.</summary>
    public static int ShaderWork { get; internal set; }

    /// <summary>What draws had to wait for: shaders that no list had made ahead, and no earlier run has kept.</summary>
    public static IReadOnlyList<string> LateShaders => lateShaders;

    static readonly List<string> lateShaders = [];

    internal static void NoteLate(string shader) {
        lateShaders.Add(shader);
        Log.Info("A draw waited for its shader: " + shader);
    }

    /// <summary>
    /// No shadows, no mirrors, no picture larger than the window, and soft edges only where a small one is enlarged; true on software OpenGL.
    /// </summary>
    public static bool SaveWork { get; set; }

    /// <summary>The driver gives back what it needs to read shaders. With the next one that comes again, within two milliseconds.</summary>
    public static void ReleaseCompiler() => GlContext.Current?.Gl.ReleaseShaderCompiler();

    /// <summary>
    /// False while nobody looks, as always while the window is minimised: the world goes on, and no camera or canvas draws by itself.
    /// What is asked for by a call is drawn.
    /// </summary>
    public static bool DrawsFrames { get => field && !AppState.IsPaused; set; } = true;

    /// <summary>What the last frame has drawn, and what textures and buffers take.</summary>
    public static FrameCounts LastFrame { get; internal set; }

    /// <summary>For each view, between collecting and drawing: the last moment to send what the picture needs.</summary>
    internal static event Action<RenderView>? Collected;

    internal static void RaiseCollected(RenderView view) => Collected.Tell(view);

    internal static void Forget() {
        (Collected, LastFrame, DrawsFrames, SaveWork) = (null, default, true, false);
        lateShaders.Clear();
    }
}

/// <summary>What <see cref="Gpu.Limit"/> answers for.</summary>
public enum GpuLimit {
    /// <summary>Pixels a side.</summary>
    TextureSize,
    /// <summary>Layers of a texture array.</summary>
    TextureLayers,
    /// <summary>Bytes of a buffer that shaders read.</summary>
    BufferBytes,
    /// <summary>Bytes of constants that a shader sees at once.</summary>
    ConstantBytes,
    /// <summary>Where a part of a buffer with constants may begin.</summary>
    ConstantAlignment,
    /// <summary>Threads of a compute group in all.</summary>
    GroupThreads,
    /// <summary>Threads of a compute group along X.</summary>
    GroupSizeX,
    /// <summary>Threads of a compute group along Y.</summary>
    GroupSizeY,
    /// <summary>Threads of a compute group along Z.</summary>
    GroupSizeZ,
    /// <summary>Buffers that a vertex stage can read.</summary>
    VertexBuffers,
    /// <summary>Buffers that a compute program can use.</summary>
    ComputeBuffers,
}

/// <summary>The draw calls of one frame, what they have drawn, and what lies on the GPU.</summary>
public readonly record struct FrameCounts(
    int Draws, int MaterialChanges, long Triangles, long Vertices,
    int Textures, long TextureBytes, int Targets, long TargetBytes, long BufferBytes);
