using System.Diagnostics;
using Silk.NET.OpenGL;

namespace Engine.Graphics;

/// <summary>A program that the driver is still making, on threads of its own where it can.</summary>
internal sealed class ProgramDraft {
    const ProgramPropertyARB isMade = (ProgramPropertyARB)0x91B1;       // only with GL_KHR_parallel_shader_compile

    readonly GlContext context;
    readonly List<(ShaderType Type, string Text)> stages;
    readonly List<uint> shaders = [];
    readonly uint program;

    /// <summary>What it is made of.</summary>
    public List<(ShaderType, string)> Stages => stages;
    /// <summary>An earlier run had made it.</summary>
    public bool WasKept { get; }

    public ProgramDraft(GlContext context, List<(ShaderType, string)> stages) {
        (this.context, this.stages) = (context, stages);
        long start = Stopwatch.GetTimestamp();
        program = context.Gl.CreateProgram();
        WasKept = ProgramCache.Load(context, program, stages);
        if (!WasKept) Begin(context.Gl);
        Gpu.DriverTime += Stopwatch.GetTimestamp() - start;
    }

    void Begin(GL gl) {
        Gpu.ShaderWork++;
        gl.ProgramParameter(program, ProgramParameterPName.BinaryRetrievableHint, 1);
        foreach (var (type, text) in stages) {
            uint shader = gl.CreateShader(type);
            shaders.Add(shader);
            gl.ShaderSource(shader, text);
            gl.CompileShader(shader);
            gl.AttachShader(program, shader);
        }
        gl.LinkProgram(program);
    }

    /// <summary>The rest takes no time.</summary>
    public bool IsMade => WasKept || !context.MakesProgramsBeside || context.Gl.GetProgram(program, isMade) != 0;

    /// <summary>Waits for the driver. Without a program it tells what it says, and of which stage; 0 means of all together.</summary>
    public ShaderProgram? Finish(out ShaderType stage, out string fault) {
        long start = Stopwatch.GetTimestamp();
        try { return Take(out stage, out fault); } finally { Gpu.DriverTime += Stopwatch.GetTimestamp() - start; }
    }

    ShaderProgram? Take(out ShaderType stage, out string fault) {
        (stage, fault) = (0, "");
        var gl = context.Gl;
        if (!WasKept && gl.GetProgram(program, ProgramPropertyARB.LinkStatus) == 0) {
            fault = gl.GetProgramInfoLog(program);
            for (int i = 0; i < shaders.Count; i++)
                if (gl.GetShader(shaders[i], ShaderParameterName.CompileStatus) == 0) { (stage, fault) = (stages[i].Type, gl.GetShaderInfoLog(shaders[i])); break; }
            Drop();
            return null;
        }
        DropShaders();
        if (!WasKept) {
            ProgramCache.Save(context, program, stages);
            Gpu.ShaderWork++;
        }
        return new(program);
    }

    /// <summary>Nobody wants it any more.</summary>
    public void Drop() {
        DropShaders();
        context.Gl.DeleteProgram(program);
    }

    void DropShaders() { foreach (uint shader in shaders) context.Gl.DeleteShader(shader); }
}
