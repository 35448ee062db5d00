/*
 * Draws many cubes straight through OpenGL with the engine's own Unlit/Colour shader, as a measure
 * to hold the engine's renderer against. The constructor does the costly work once: it links the
 * program, packs places and colours into one storage buffer and makes a framebuffer as large as
 * the screen. Frame then sets its state, draws the cubes with a single instanced call, copies the
 * result to the window and swaps. Difference calls Frame and compares its colour texture with what
 * the engine drew before. A GlContext must be current from construction until Dispose.
 */
using System.Numerics;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Silk.NET.OpenGL;
using Colour = Engine.Maths.Colour;
using Shader = Engine.Graphics.Shader;

namespace Bench.Graphics;

/// <summary>What a program for one picture of many cubes would do, with the engine's own shader: all in one buffer, one draw, the copy to the window.</summary>
sealed unsafe class BareLoop : IDisposable {
    readonly GlContext context = GlContext.Current!;
    readonly GL gl = GlContext.Current!.Gl;
    readonly uint program, vertices, target, colour, depth, positions, indices, numbers, instances, camera, nothing;
    readonly int indexCount, count, width, height;

    /// <summary>
    /// Places and colours belong together by index: colours must hold at least as many entries as
    /// places. Places, camera and picture size are copied here, so later moves in the scene don't
    /// reach this picture.
    /// </summary>
    public BareLoop(Matrix4[] places, Colour[] colours, Camera eye) {
        (count, width, height) = (places.Length, RenderTexture.Screen.Width, RenderTexture.Screen.Height);
        var file = Shader.Find("Unlit/Colour")!.Programs.File;
        const ulong keywords = ShaderFile.Listed | ShaderFile.HasValues;
        program = gl.CreateProgram();
        ReadOnlySpan<(ShaderType, string)> stages = [
            (ShaderType.VertexShader, GlslWriter.Vertex(file, file.Passes[0], keywords)),
            (ShaderType.FragmentShader, GlslWriter.Fragment(file, file.Passes[0], keywords)!),
        ];
        foreach (var (type, text) in stages) {
            uint shader = gl.CreateShader(type);
            gl.ShaderSource(shader, text);
            gl.CompileShader(shader);
            gl.AttachShader(program, shader);
            gl.DeleteShader(shader);
        }
        gl.LinkProgram(program);
        // A stage that did not compile makes the link fail as well, so one check covers both.
        if (gl.GetProgram(program, ProgramPropertyARB.LinkStatus) == 0) throw new InvalidOperationException(gl.GetProgramInfoLog(program));

        // The places of all, three columns of four, then their colours.
        uint[] addresses = [.. file.Values.Where(static v => v.Use == ValueUse.Instance).Select(v => v.IsColour ? (uint)count * 3 : GlslWriter.NoAddress)];
        // Each per-instance value of the shader gets an address counted in Vector4s: a colour
        // starts behind the places, at 30,000 for 10,000 cubes, and any other value is marked with
        // NoAddress.
        fixed (uint* from = addresses) gl.ProgramUniform1(program, GlslWriter.AddressPlace, (uint)addresses.Length, from);
        var all = new Vector4[count * 4];
        for (int i = 0; i < count; i++) {
            var m = places[i];
            // The bottom row is left out, so the 12 numbers of a place fill three vectors. With
            // 10,000 cubes, cube 2 has its place in entries 6 to 8 and its colour in entry 30,002.
            all[i * 3] = new(m[0, 0], m[1, 0], m[2, 0], m[0, 1]);
            all[i * 3 + 1] = new(m[1, 1], m[2, 1], m[0, 2], m[1, 2]);
            all[i * 3 + 2] = new(m[2, 2], m[0, 3], m[1, 3], m[2, 3]);
            all[count * 3 + i] = colours[i];
        }
        var cube = Asset.BuiltIn<Mesh>("Cube")!;
        indexCount = cube.Indices.Length;
        positions = Filled<Vector3>(cube.Positions);
        indices = Filled<int>(cube.Indices);
        numbers = Filled<int>(Enumerable.Range(0, count).ToArray());
        instances = Filled<Vector4>(all);
        (camera, nothing) = (Filled<CameraConstants>([new(eye.WorldToView, eye.Projection, new(0, 0, width, height))]), Filled<byte>(new byte[16384]));
        vertices = gl.CreateVertexArray();
        gl.VertexArrayElementBuffer(vertices, indices);
        gl.VertexArrayVertexBuffer(vertices, 0, positions, 0, 12);
        gl.VertexArrayVertexBuffer(vertices, 1, numbers, 0, 4);
        // Moves on once per instance rather than per vertex, so attribute 10 gives each cube its
        // own number from 0 to count - 1.
        gl.VertexArrayBindingDivisor(vertices, 1, 1);
        gl.EnableVertexArrayAttrib(vertices, 0);
        gl.EnableVertexArrayAttrib(vertices, 10);
        gl.VertexArrayAttribFormat(vertices, 0, 3, VertexAttribType.Float, false, 0);
        gl.VertexArrayAttribIFormat(vertices, 10, 1, VertexAttribIType.UnsignedInt, 0);
        gl.VertexArrayAttribBinding(vertices, 0, 0);
        gl.VertexArrayAttribBinding(vertices, 10, 1);

        gl.CreateTextures(TextureTarget.Texture2D, 1, out colour);
        gl.CreateTextures(TextureTarget.Texture2D, 1, out depth);
        gl.TextureStorage2D(colour, 1, SizedInternalFormat.Srgb8Alpha8, (uint)width, (uint)height);
        gl.TextureStorage2D(depth, 1, SizedInternalFormat.Depth32fStencil8, (uint)width, (uint)height);
        target = gl.CreateFramebuffer();
        gl.NamedFramebufferTexture(target, FramebufferAttachment.ColorAttachment0, colour, 0);
        gl.NamedFramebufferTexture(target, FramebufferAttachment.DepthStencilAttachment, depth, 0);
    }

    /// <summary>Gives the number of its triangles.</summary>
    public long Frame() {
        gl.BindFramebuffer(FramebufferTarget.Framebuffer, target);
        gl.Viewport(0, 0, (uint)width, (uint)height);
        // The scissor and the write masks limit a clear as well as a draw, so they are set before
        // it.
        gl.Disable(EnableCap.ScissorTest);
        gl.Enable(EnableCap.DepthTest);
        gl.Enable(EnableCap.CullFace);
        gl.DepthMask(true);
        gl.ColorMask(true, true, true, true);
        // Depth runs backwards here: the clear sets 0 as the farthest, and a greater or equal
        // value wins.
        gl.DepthFunc(DepthFunction.Gequal);
        gl.ClearColor(0, 0, 0, 1);
        gl.ClearDepth(0.0);
        gl.Clear(ClearBufferMask.ColorBufferBit | ClearBufferMask.DepthBufferBit);
        gl.UseProgram(program);
        gl.BindVertexArray(vertices);
        gl.VertexAttrib4(3, 1f, 1f, 1f, 1f);
        gl.BindBufferBase(BufferTargetARB.UniformBuffer, GlslWriter.CameraConstants, camera);
        gl.BindBufferBase(BufferTargetARB.UniformBuffer, GlslWriter.ValueConstants, nothing);
        gl.BindBufferBase(BufferTargetARB.UniformBuffer, GlslWriter.LightConstants, nothing);
        gl.BindBufferBase(BufferTargetARB.ShaderStorageBuffer, GlslWriter.DataStorage, instances);
        gl.DrawElementsInstanced(PrimitiveType.Triangles, (uint)indexCount, DrawElementsType.UnsignedInt, null, (uint)count);
        // With sRGB conversion off, the blit copies the stored bytes as they are instead of
        // decoding and encoding them.
        gl.Disable(EnableCap.FramebufferSrgb);
        gl.BlitNamedFramebuffer(target, 0, 0, 0, width, height, 0, 0, width, height, ClearBufferMask.ColorBufferBit, BlitFramebufferFilter.Nearest);
        gl.Enable(EnableCap.FramebufferSrgb);
        context.Swap();
        gl.Enable(EnableCap.ScissorTest);
        context.ForgetState();
        return indexCount / 3 * (long)count;
    }

    /// <summary>Draws it, and gives how much of the picture on the screen is otherwise.</summary>
    public double Difference() {
        // Copied before Frame runs, so that it holds the engine's last picture.
        var ours = Texture2D.CopyOf(RenderTexture.Screen);
        Frame();
        var bytes = new byte[width * height * 4];
        fixed (byte* to = bytes) gl.GetTextureImage(colour, 0, PixelFormat.Rgba, PixelType.UnsignedByte, (uint)bytes.Length, to);
        // Counts bytes, not pixels: a pixel with only its red off by 10 adds one of its four. A
        // byte that is off by 3 or less passes as equal.
        return bytes.Zip(ours.GetBytes()).Count(static p => Math.Abs(p.First - p.Second) > 3) / (double)bytes.Length;
    }

    public void Dispose() {
        gl.DeleteProgram(program);
        gl.DeleteVertexArray(vertices);
        gl.DeleteFramebuffer(target);
        foreach (uint t in (ReadOnlySpan<uint>)[colour, depth]) gl.DeleteTexture(t);
        foreach (uint b in (ReadOnlySpan<uint>)[positions, indices, numbers, instances, camera, nothing]) gl.DeleteBuffer(b);
    }

    /// <summary>
    /// Data must not be empty, since GL refuses a storage of size 0. With no flags, the buffer can
    /// be neither mapped nor rewritten from the program's memory later on.
    /// </summary>
    uint Filled<T>(ReadOnlySpan<T> data) where T : unmanaged {
        uint buffer = gl.CreateBuffer();
        fixed (T* from = data) gl.NamedBufferStorage(buffer, (nuint)(data.Length * sizeof(T)), from, BufferStorageMask.None);
        return buffer;
    }
}
