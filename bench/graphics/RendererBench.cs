using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Silk.NET.OpenGL;
using Shader = Engine.Graphics.Shader;

namespace Bench.Graphics;

public static unsafe class RendererBench {
    const int Count = 10_000, Materials = 20, Width = 1280, Height = 720;

    [Bench("graphics/pictures", "what the bare loop of the other figure draws, beside our picture", NeedsPictures = true)]
    public static void Pictures(BenchReport report) => InScene((bare, _) => {
        App.RunFrames(1);
        var ours = Texture2D.CopyOf(RenderTexture.Screen);
        bare.Frame();
        double other = bare.Read().Zip(ours.GetBytes()).Count(p => Math.Abs(p.First - p.Second) > 3) / (double)(Width * Height * 4);
        report.Line($"{other:0.00%} of the picture differs");
    });

    [Bench("graphics/renderers", "10,000 mesh renderers with 20 materials, beside bare OpenGL that draws the same in one call")]
    public static void Run(BenchReport report) => InScene((bare, moving) => {
        long Ours() { App.RunFrames(1); return Gpu.LastFrame.Triangles; }
        report.Compare("a frame where nothing moves", Ours, "bare OpenGL", bare.Frame);
        report.Compare("a frame where all move", () => {
            foreach (var t in moving) t.LocalPosition += new Vector3(0, 0, 1e-5f);
            return Ours();
        }, "bare OpenGL", bare.Frame);
        report.Line($"{Gpu.LastFrame.Draws} draws, {Gpu.LastFrame.Triangles} triangles");
        report.Allocated("a frame", () => App.RunFrames(1), 20);
    });

    [Bench("graphics/kinds", "2,000 different small meshes with one material, in buffers that they share and in buffers of their own")]
    public static void Kinds(BenchReport report) {
        App.Start(new AppOptions { Mode = AppMode.OffScreen, Width = 64, Height = 64 });
        try {
            var eye = new SceneObject("eye") { Tag = "MainCamera" }.Add<Camera>();
            (eye.Clear, eye.Transform.Position) = (CameraClear.Colour, new(0, 0, -60));
            var material = new Material(Shader.Find("Unlit/Colour"));
            var (sharing, alone) = (Group(true), Group(false));
            long Frame(SceneObject shown) {
                (sharing.Active, alone.Active) = (shown == sharing, shown == alone);
                App.RunFrames(20);
                return Gpu.LastFrame.Triangles;
            }
            report.Compare("20 frames, shared", () => Frame(sharing), "each its own", () => Frame(alone));
            Frame(sharing);
            int draws = Gpu.LastFrame.Draws;
            Frame(alone);
            report.Line($"{draws} draws and {Gpu.LastFrame.Draws}");

            SceneObject Group(bool share) {
                var group = new SceneObject("Group");
                for (int i = 0; i < 2000; i++) {
                    var shown = new SceneObject("Thing", group.Transform).Add<MeshRenderer>();
                    shown.Transform.Position = new(i % 50 - 25, i / 50 - 20, 0);
                    (shown.Mesh, shown.Material) = (new Mesh { Positions = [new(0, 0, 0), new(0, 1, 0), new(1, 1, 0)], Indices = [0, 1, 2], MayShare = share }, material);
                }
                return group;
            }
        } finally { App.Stop(); }
    }

    [Bench("graphics/cameras", "10,000 mesh renderers of which all move, seen by four cameras and by one")]
    public static void Cameras(BenchReport report) => InScene((_, moving) => {
        var others = Enumerable.Range(0, 3).Select(static i => {
            var eye = new SceneObject("other").Add<Camera>();
            (eye.Clear, eye.Target) = (CameraClear.Colour, new RenderTexture(64, 64, depth: true));
            eye.Transform.SetPose(new(0, 0, -60), Quaternion.Euler(0, 180, 0));        // looks away from them
            return eye;
        }).ToArray();
        long Frame(bool all) {
            foreach (var eye in others) eye.Enabled = all;
            foreach (var t in moving) t.LocalPosition += new Vector3(0, 0, 1e-5f);
            App.RunFrames(1);
            return Gpu.LastFrame.Triangles;
        }
        report.Compare("four cameras", () => Frame(true), "one camera", () => Frame(false));
    });

    static void InScene(Action<BareLoop, List<Transform>> work) {
        App.Start(new AppOptions { Mode = AppMode.OffScreen, Width = Width, Height = Height });
        try {
            var eye = new SceneObject("eye") { Tag = "MainCamera" }.Add<Camera>();
            (eye.Clear, eye.Background) = (CameraClear.Colour, Colour.Black);
            eye.Transform.Position = new(0, 0, -60);
            var materials = Enumerable.Range(0, Materials).Select(i => {
                var m = new Material(Shader.Find("Unlit/Colour"));
                m.SetColour("_Color", ColourOf(i));
                return m;
            }).ToArray();
            var places = new Matrix4[Count];
            var moving = new List<Transform>();
            var order = Enumerable.Range(0, Count).ToArray();
            new Random(1).Shuffle(order);               // in a scene nobody has sorted them
            for (int i = 0; i < Count; i++) {
                var cube = new SceneObject().Add<MeshRenderer>();
                int at = order[i];
                cube.Transform.SetPose(new((at % 40 - 20) * 1.6f, (at / 40 % 25 - 12) * 1.6f, at / 1000 * 3), Quaternion.Euler(at, at * 7, 0));
                (cube.Mesh, cube.Material) = (Asset.BuiltIn<Mesh>("Cube"), materials[i % Materials]);
                places[i] = cube.Transform.LocalToWorld;
                moving.Add(cube.Transform);
            }
            App.RunFrames(10);
            using var bare = new BareLoop(places, CameraConstants.ToDepth(eye.Projection) * eye.WorldToView);
            work(bare, moving);
        } finally { App.Stop(); }
    }

    static Colour ColourOf(int material) => new(0.3f + material % 5 * 0.15f, 0.3f + material / 5 * 0.2f, 0.6f);

    // What a program for this one picture would do: all in one buffer, one draw, the copy to the window.
    sealed class BareLoop : IDisposable {
        readonly GlContext context = GlContext.Current!;
        readonly GL gl = GlContext.Current!.Gl;
        readonly uint program, vertices, target, colour, depth, positions, indices, instances;
        readonly int indexCount;

        public BareLoop(Matrix4[] places, Matrix4 toClip) {
            program = gl.CreateProgram();
            foreach (var (type, text) in (ReadOnlySpan<(ShaderType, string)>)[
                (ShaderType.VertexShader, """
                    #version 450 core
                    layout(location = 0) in vec3 position; layout(location = 1) in vec4 colour; layout(location = 2) in mat4 place;
                    layout(location = 0) uniform mat4 toClip; out vec4 tint;
                    void main() { tint = colour; gl_Position = toClip * (place * vec4(position, 1)); }
                    """),
                (ShaderType.FragmentShader, "#version 450 core\nin vec4 tint; out vec4 pixel; void main() { pixel = tint; }")]) {
                uint shader = gl.CreateShader(type);
                gl.ShaderSource(shader, text);
                gl.CompileShader(shader);
                gl.AttachShader(program, shader);
            }
            gl.LinkProgram(program);
            gl.ProgramUniformMatrix4(program, 0, 1, false, (float*)&toClip);

            var cube = Asset.BuiltIn<Mesh>("Cube")!;
            indexCount = cube.Indices.Length;
            (positions, indices, instances) = (Filled<Vector3>(cube.Positions), Filled<int>(cube.Indices), gl.CreateBuffer());
            var all = new float[places.Length * 20];
            for (int i = 0; i < places.Length; i++) {
                var c = ColourOf(i % Materials).Linear;
                (all[i * 20], all[i * 20 + 1], all[i * 20 + 2], all[i * 20 + 3]) = (c.R, c.G, c.B, 1);
                for (int k = 0; k < 16; k++) all[i * 20 + 4 + k] = places[i][k];
            }
            fixed (float* from = all) gl.NamedBufferStorage(instances, (nuint)all.Length * 4, from, BufferStorageMask.None);
            vertices = gl.CreateVertexArray();
            gl.VertexArrayElementBuffer(vertices, indices);
            gl.VertexArrayVertexBuffer(vertices, 0, positions, 0, 12);
            gl.VertexArrayVertexBuffer(vertices, 1, instances, 0, 80);
            gl.VertexArrayBindingDivisor(vertices, 1, 1);
            for (uint a = 0; a < 6; a++) {
                gl.EnableVertexArrayAttrib(vertices, a);
                gl.VertexArrayAttribFormat(vertices, a, a == 0 ? 3 : 4, VertexAttribType.Float, false, a < 2 ? 0 : (a - 1) * 16);
                gl.VertexArrayAttribBinding(vertices, a, a == 0 ? 0u : 1);
            }

            gl.CreateTextures(TextureTarget.Texture2D, 1, out colour);
            gl.CreateTextures(TextureTarget.Texture2D, 1, out depth);
            gl.TextureStorage2D(colour, 1, SizedInternalFormat.Srgb8Alpha8, Width, Height);
            gl.TextureStorage2D(depth, 1, SizedInternalFormat.Depth32fStencil8, Width, Height);
            target = gl.CreateFramebuffer();
            gl.NamedFramebufferTexture(target, FramebufferAttachment.ColorAttachment0, colour, 0);
            gl.NamedFramebufferTexture(target, FramebufferAttachment.DepthStencilAttachment, depth, 0);
        }

        /// <summary>Gives the number of its triangles.</summary>
        public long Frame() {
            gl.BindFramebuffer(FramebufferTarget.Framebuffer, target);
            gl.Viewport(0, 0, Width, Height);
            gl.Disable(EnableCap.ScissorTest);
            gl.Enable(EnableCap.DepthTest);
            gl.Enable(EnableCap.CullFace);
            gl.DepthMask(true);
            gl.ColorMask(true, true, true, true);
            gl.DepthFunc(DepthFunction.Gequal);
            gl.ClearColor(0, 0, 0, 1);
            gl.ClearDepth(0.0);
            gl.Clear(ClearBufferMask.ColorBufferBit | ClearBufferMask.DepthBufferBit);
            gl.UseProgram(program);
            gl.BindVertexArray(vertices);
            gl.DrawElementsInstanced(PrimitiveType.Triangles, (uint)indexCount, DrawElementsType.UnsignedInt, null, Count);
            gl.Disable(EnableCap.FramebufferSrgb);
            gl.BlitNamedFramebuffer(target, 0, 0, 0, Width, Height, 0, 0, Width, Height, ClearBufferMask.ColorBufferBit, BlitFramebufferFilter.Nearest);
            gl.Enable(EnableCap.FramebufferSrgb);
            context.Swap();
            gl.Enable(EnableCap.ScissorTest);
            context.ForgetState();
            return indexCount / 3 * Count;
        }

        public byte[] Read() {
            var bytes = new byte[Width * Height * 4];
            fixed (byte* to = bytes) gl.GetTextureImage(colour, 0, PixelFormat.Rgba, PixelType.UnsignedByte, (uint)bytes.Length, to);
            return bytes;
        }

        public void Dispose() {
            gl.DeleteProgram(program);
            gl.DeleteVertexArray(vertices);
            gl.DeleteFramebuffer(target);
            foreach (uint t in (ReadOnlySpan<uint>)[colour, depth]) gl.DeleteTexture(t);
            foreach (uint b in (ReadOnlySpan<uint>)[positions, indices, instances]) gl.DeleteBuffer(b);
        }

        uint Filled<T>(ReadOnlySpan<T> data) where T : unmanaged {
            uint buffer = gl.CreateBuffer();
            fixed (T* from = data) gl.NamedBufferStorage(buffer, (nuint)(data.Length * sizeof(T)), from, BufferStorageMask.None);
            return buffer;
        }
    }
}
