using Silk.NET.OpenGL;

namespace Engine.Graphics;

/// <summary>
/// Without a graphics card the driver translates each program for the filters of its textures, which takes some tenths of a second. Textures of buffers have
/// none, but there it counts the filter that an earlier program has left: so it would translate most programs anew whenever others come before them.
/// Here every program finds the same filters.
/// </summary>
internal sealed class EvenFilters {
    const uint Unit = 64;                               // no other texture is there
    const int OfVertices = 4, OfPixels = 8;             // the first textures of a program: those of buffers are among them

    readonly GL gl;
    readonly uint texture, program, vertices;

    public EvenFilters(GL gl) {
        this.gl = gl;
        texture = gl.CreateTexture(TextureTarget.Texture2D);
        gl.TextureStorage2D(texture, 1, SizedInternalFormat.Rgba8, 1, 1);
        gl.TextureParameter(texture, TextureParameterName.TextureMinFilter, (int)GLEnum.Nearest);
        gl.BindTextureUnit(Unit, texture);
        vertices = gl.CreateVertexArray();
        program = gl.CreateProgram();
        Add(ShaderType.VertexShader, "gl_Position", "", OfVertices);
        Add(ShaderType.FragmentShader, "pixel", "layout(location = 0) out vec4 pixel;", OfPixels);
        gl.LinkProgram(program);
    }

    // All corners lie at one place, so no pixel is drawn.
    void Add(ShaderType stage, string result, string declared, int count) {
        var numbers = Enumerable.Range(0, count);
        uint shader = gl.CreateShader(stage);
        gl.ShaderSource(shader, $$"""
            #version 450 core
            layout(binding = {{Unit}}) uniform sampler2D {{string.Join(", ", numbers.Select(i => $"{stage}{i}"))}};
            {{declared}}
            void main() { {{result}} = {{string.Join(" + ", numbers.Select(i => $"texelFetch({stage}{i}, ivec2(0), 0)"))}}; }
            """);
        gl.CompileShader(shader);
        gl.AttachShader(program, shader);
        gl.DeleteShader(shader);
    }

    /// <summary>Before another program draws.</summary>
    public void Reset(ref uint vertexArray) {
        gl.UseProgram(program);
        if (vertexArray != vertices) gl.BindVertexArray(vertexArray = vertices);
        gl.DrawArrays(PrimitiveType.Triangles, 0, 3);
    }
}
