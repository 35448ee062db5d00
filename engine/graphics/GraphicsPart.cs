/*
 * Ties the graphics to the life of the engine. Start opens the context on the window, if there is
 * one, and then hangs three steps into the frame loop: the shader check before rendering, the
 * drawing of the cameras, and Show at the end of the frame. Cameras without a living target draw
 * into RenderTexture.Screen, which Show copies to the window before it swaps. Stop lets go of what
 * the graphics classes keep, and ends the context last.
 */
using System.Diagnostics;
using Engine.Assets;
using Engine.Scenes;
using Silk.NET.OpenGL;

namespace Engine.Graphics;

/// <summary>Starts OpenGL, lets the cameras draw, and brings the picture to the window.</summary>
internal sealed class GraphicsPart : EnginePart {
    public override void Start() {
        if (Screen.Window != 0) {
            GlContext.Start(Screen.Window);
            var gl = GlContext.Current!;
            Gpu.SaveWork = gl.IsSoftware;
            if (gl.IsSoftware) SystemMemory.KeepMuch();
            Gpu.VerticalSync = 1;
            // Fills only the gaps: 0 megabytes become those of the context, while 8192 would stay,
            // and likewise a text that is not empty.
            AppState.Device = AppState.Device with {
                GraphicsName = AppState.Device.GraphicsName.Length > 0 ? AppState.Device.GraphicsName : gl.ProductName,
                GraphicsMegabytes = AppState.Device.GraphicsMegabytes > 0 ? AppState.Device.GraphicsMegabytes : gl.Megabytes,
                GraphicsVendor = AppState.Device.GraphicsVendor.Length > 0 ? AppState.Device.GraphicsVendor : gl.Vendor,
                GraphicsVersion = AppState.Device.GraphicsVersion.Length > 0 ? AppState.Device.GraphicsVersion : gl.Version,
            };
        }
        Screen.Most = (int)Gpu.Limit(GpuLimit.TextureSize);
        BuiltInGraphics.Start();
        GraphicsReaders.Register();
        FrameLoop.AddOwn(FrameStage.BeforeRender, ShaderReload.Check);
        FrameLoop.AddOwn(FrameStage.Render, CameraDrawing.DrawAll);
        FrameLoop.AddOwn(FrameStage.EndOfFrame, Show);
    }

    public override void Stop() {
        GlContext.Current?.Translations?.Close();       // its threads use the driver
        Drawables.Forget();
        BatchRenderer.Forget();
        Hills.Forget();
        Camera.Forget();
        SortingGroup.Forget();
        SpriteMask.Forget();
        RenderPipeline.Forget();
        CameraDrawing.Forget();
        SceneEnvironment.Forget();
        Surroundings.Forget();
        RenderTexture.Forget();
        BuiltInGraphics.Stop();
        Asset.DropBuiltIn();
        CommandList.Forget();
        OwnValues.Forget();
        ShaderValues.Global.GoBack();                   // nothing of it is kept for those who set it
        ShaderValues.Global.Clear();
        Gpu.Forget();
        GpuMemory.Forget();
        ShaderReload.Forget();
        GlContext.Stop();
    }

    static void Show() {
        Collector.Begin();
        // Without a context or with drawing off only the picture is left out; the ends of frame
        // below still run.
        if (Gpu.DrawsFrames && GlContext.Current is { } context) {
            long start = Stopwatch.GetTimestamp();
            var picture = RenderTexture.Screen;
            uint from = RenderTexture.Framebuffer(picture, null, 0);
            var gl = context.Gl;
            gl.Disable(EnableCap.FramebufferSrgb);      // the copy is then exact on every kind of window
            // The scissor test also cuts blits, so a rectangle left from drawing would crop the
            // picture.
            gl.Disable(EnableCap.ScissorTest);
            context.UseWindow(picture.Width, picture.Height);
            // Both rectangles have the same size, so Nearest takes pixel for pixel; framebuffer 0
            // is the window.
            gl.BlitNamedFramebuffer(from, 0,
                0, 0, picture.Width, picture.Height, 0, 0, picture.Width, picture.Height,
                ClearBufferMask.ColorBufferBit, BlitFramebufferFilter.Nearest);
            gl.Enable(EnableCap.ScissorTest);
            gl.Enable(EnableCap.FramebufferSrgb);
            context.Swap();
            // Counted in ticks of the Stopwatch, and added to what is there; a wait inside the
            // swap counts too.
            Gpu.DriverTime += Stopwatch.GetTimestamp() - start;
        }
        CommandList.EndFrame();
        RenderTexture.EndFrame();
        GpuMemory.EndFrame();
    }
}
