using System.Diagnostics;
using Silk.NET.OpenGL;

namespace Engine.Graphics;

/// <summary>A program that is still being made: here, on threads of the driver where it has them, or by the <see cref="ProgramMaker"/>.</summary>
internal sealed class ProgramDraft {
    const ProgramPropertyARB isMade = (ProgramPropertyARB)0x91B1;       // only with GL_KHR_parallel_shader_compile
    const int Waits = 0, IsTaken = 1, IsDone = 2;

    readonly GlContext context;
    readonly Func<List<(ShaderType Type, string Text)>> write;
    List<(ShaderType Type, string Text)>? stages;
    readonly List<uint> shaders = [];
    readonly uint program;
    readonly ProgramMaker? maker;                       // that was asked to make it
    int state = Waits;                                  // whoever comes first makes it
    bool isUrgent;

    /// <summary>What it is made of.</summary>
    public List<(ShaderType Type, string Text)> Stages => stages ??= write();
    /// <summary>An earlier run had made it.</summary>
    public bool WasKept { get; private set; }

    /// <summary>Needed at once, or made beside the frames. The text is written where it is made.</summary>
    public ProgramDraft(GlContext context, Func<List<(ShaderType, string)>> write, bool beside) {
        (this.context, this.write) = (context, write);
        long start = Stopwatch.GetTimestamp();
        program = context.Gl.CreateProgram();
        if (beside && (maker = context.Maker) != null) {
            context.Gl.Flush();                         // its number is known to the other connection
            maker.Add(this);
        } else Make(context.Gl);
        Gpu.DriverTime += Stopwatch.GetTimestamp() - start;
    }

    void Make(GL gl) {
        WasKept = ProgramCache.Load(context, program, Stages);
        if (!WasKept) Begin(gl);
    }

    /// <summary>On the thread for that, with all that takes long; nothing when the main thread was faster.</summary>
    public void MakeBeside(GL gl) {
        if (Interlocked.CompareExchange(ref state, IsTaken, Waits) != Waits) return;
        try {
            Make(gl);
            if (!WasKept && gl.GetProgram(program, ProgramPropertyARB.LinkStatus) != 0) {
                ProgramCache.Save(context, program, Stages);
                DropShaders(gl);                        // it may be long until somebody draws with it
            }
            // From here on the main connection sees it. A driver that draws with the processor has done it by now, and would wait for the whole picture.
            if (context.IsSoftware) gl.Flush(); else gl.Finish();
        } finally { lock (shaders) { state = IsDone; Monitor.PulseAll(shaders); } }
    }

    /// <summary>A load waits for it.</summary>
    public void Hurry() {
        if (isUrgent || maker == null || Volatile.Read(ref state) != Waits) return;
        isUrgent = true;
        maker.Hurry(this);
    }

    void WaitUntilMade() {
        if (maker == null || Volatile.Read(ref state) == IsDone) return;
        if (Interlocked.CompareExchange(ref state, IsTaken, Waits) == Waits) {
            Make(context.Gl);
            if (!WasKept && context.Gl.GetProgram(program, ProgramPropertyARB.LinkStatus) != 0) ProgramCache.Save(context, program, Stages);
            state = IsDone;
        } else lock (shaders) while (state != IsDone) Monitor.Wait(shaders);
    }

    void Begin(GL gl) {
        if (MainThread.IsCurrent) Gpu.ShaderWork++;
        gl.ProgramParameter(program, ProgramParameterPName.BinaryRetrievableHint, 1);
        foreach (var (type, text) in Stages) {
            uint shader = gl.CreateShader(type);
            shaders.Add(shader);
            gl.ShaderSource(shader, text);
            gl.CompileShader(shader);
            gl.AttachShader(program, shader);
        }
        gl.LinkProgram(program);
    }

    /// <summary>The rest takes no time.</summary>
    public bool IsMade => maker != null
        ? Volatile.Read(ref state) == IsDone || maker.HasFailed
        : WasKept || !context.MakesProgramsBeside || context.Gl.GetProgram(program, isMade) != 0;

    /// <summary>Waits for the driver. Without a program it tells what it says, and of which stage; 0 means of all together.</summary>
    public ShaderProgram? Finish(out ShaderType stage, out string fault) {
        long start = Stopwatch.GetTimestamp();
        try {
            WaitUntilMade();
            return Take(out stage, out fault);
        } finally { Gpu.DriverTime += Stopwatch.GetTimestamp() - start; }
    }

    ShaderProgram? Take(out ShaderType stage, out string fault) {
        (stage, fault) = (0, "");
        var gl = context.Gl;
        if (!WasKept && gl.GetProgram(program, ProgramPropertyARB.LinkStatus) == 0) {
            fault = gl.GetProgramInfoLog(program);
            for (int i = 0; i < shaders.Count; i++)
                if (gl.GetShader(shaders[i], ShaderParameterName.CompileStatus) == 0) {
                    (stage, fault) = (Stages[i].Type, gl.GetShaderInfoLog(shaders[i]));
                    break;
                }
            Drop();
            return null;
        }
        DropShaders(context.Gl);
        if (!WasKept && maker == null) {
            ProgramCache.Save(context, program, Stages);
            Gpu.ShaderWork++;
        }
        return new(program, Stages.Exists(static stage => stage.Text.Contains("light.", StringComparison.Ordinal)), write);
    }

    /// <summary>Nobody wants it any more.</summary>
    public void Drop() {
        if (maker != null && Interlocked.CompareExchange(ref state, IsDone, Waits) != Waits) WaitUntilMade();
        DropShaders(context.Gl);
        context.Gl.DeleteProgram(program);
    }

    // As long as one is attached, drivers keep its text and what they have read in it: half of what a program takes.
    void DropShaders(GL gl) {
        foreach (uint shader in shaders) {
            gl.DetachShader(program, shader);
            gl.DeleteShader(shader);
        }
        shaders.Clear();
    }
}
