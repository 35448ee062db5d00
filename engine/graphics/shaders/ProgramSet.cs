using System.Text.RegularExpressions;
using Engine.Assets;
using Silk.NET.OpenGL;

namespace Engine.Graphics;

/// <summary>Where draws find what differs between their instances.</summary>
internal abstract class InstanceData {
    static long lastStamp;

    /// <summary>Differs whenever an address has changed. Never 0, which means: no data.</summary>
    public long Stamp { get; private set; } = ++lastStamp;
    protected void AddressesChanged() => Stamp = ++lastStamp;

    /// <summary>Whether there is an array for any instance value of a shader.</summary>
    public virtual bool HasAny(ShaderFile file) {
        if (file.InstanceCount > 0) foreach (var v in file.Values) if (v.Use == ValueUse.Instance && AddressOf(v) != GlslWriter.NoAddress) return true;
        return false;
    }

    /// <summary>The bits of what a shader finds here.</summary>
    public ulong Keywords(ShaderFile file) => (HasAny(file) ? ShaderFile.HasValues : 0) | (Probes != GlslWriter.NoAddress ? ShaderFile.HasProbes : 0);

    /// <summary>The buffer of OpenGL with the arrays.</summary>
    public abstract uint Buffer { get; }
    /// <summary>Where the places of the instances begin, in units of 16 bytes; 48 bytes each.</summary>
    public abstract uint Places { get; }
    /// <summary>Where the light of probes begins, in units of 16 bytes; 128 bytes each.</summary>
    public virtual uint Probes => GlslWriter.NoAddress;
    /// <summary>Where the array of a value begins, in units of 16 bytes; <see cref="GlslWriter.NoAddress"/> without one.</summary>
    public abstract uint AddressOf(ShaderValue value);
}

/// <summary>A shader file with its programs: one for each pass or kernel and set of keywords, made before or when first needed.</summary>
internal sealed unsafe partial class ProgramSet {
    Dictionary<(int Pass, ulong Keywords), ShaderProgram?> programs = [];
    readonly Dictionary<(int Pass, ulong Keywords), ProgramDraft> drafts = [];
    ShaderFile file;
    int generation;

    public ProgramSet(ShaderFile file) {
        this.file = file;
        ShaderReload.Watch(this);
    }

    public ShaderFile File => file;

    /// <summary>Programs that were made shorter.</summary>
    public int ShorterCount => programs.Values.Sum(static p => p?.Shorter?.Count ?? 0);

    /// <summary>The program of a pass; null when it does not compile, which is logged once.</summary>
    public ShaderProgram? Find(GlContext context, int pass, ulong keywords) {
        FollowContext();
        if (programs.TryGetValue((pass, keywords), out var known)) return known;
        try {
            if (!drafts.Remove((pass, keywords), out var draft)) {
                draft = Begin(context, pass, keywords);
                if (!draft.WasKept) TellOfWait(pass, keywords);
            }
            known = Finish(draft, pass, keywords);
        } catch (ShaderException e) { Log.Error(e.Message); }
        programs.Add((pass, keywords), known);
        return known;
    }

    // Apart, or every look for a program would take memory for what the words need.
    void TellOfWait(int pass, ulong keywords) {
        var name = file.Name.Length > 0 ? $"{file.Name} ({file.Path})" : file.Path;
        var words = file.Keywords.Where((_, i) => (keywords >> i & 1) != 0);
        Gpu.NoteLate($"{name}, pass {pass}, with [{string.Join(' ', words)}]");
    }

    /// <summary>
    /// Lets the driver begin with a program that somebody will soon draw with; true once it can be had without waiting.
    /// Those that a load waits for come first.
    /// </summary>
    public bool Expect(GlContext context, int pass, ulong keywords, LoadTime time, bool isAwaited = false) {
        FollowContext();
        if (programs.ContainsKey((pass, keywords))) return true;
        if (!drafts.TryGetValue((pass, keywords), out var draft)) {
            if (time.IsUp) return false;
            drafts.Add((pass, keywords), draft = Begin(context, pass, keywords, beside: true));
        }
        if (isAwaited) draft.Hurry();
        if (!draft.IsMade || time.IsUp) return false;
        Find(context, pass, keywords);
        return true;
    }

    /// <summary>
    /// Lets the driver make a program and keeps it on disk, where a draw finds it within milliseconds: drivers take a megabyte for each,
    /// also for those that nobody draws with. True once that is done.
    /// </summary>
    public bool Keep(GlContext context, int pass, ulong keywords, LoadTime time, bool wait = false) {
        FollowContext();
        var key = (pass, keywords);
        if (programs.ContainsKey(key)) return true;
        if (!drafts.TryGetValue(key, out var draft)) {
            if (time.IsUp) return false;
            var stages = StagesOf(file, pass, keywords);
            if (ProgramCache.Has(context, stages)) return true;
            drafts.Add(key, draft = new(context, () => stages, beside: true));
        }
        if (!wait && (!draft.IsMade || time.IsUp)) return false;
        if (Find(context, pass, keywords) is { } program && ProgramCache.Has(context, draft.Stages)) {
            programs.Remove(key);
            program.Delete(context);
        }
        return true;
    }

    /// <summary>
    /// Takes another text into use, after compiling all that was in use of the old one. With a fault in it everything
    /// stays as it was, and a <see cref="ShaderException"/> is thrown.
    /// </summary>
    public void Replace(ShaderFile next) {
        DropDrafts();
        var (old, oldPrograms) = (file, programs);
        (file, programs) = (next, []);
        try {
            if (GlContext.Current is { } context && generation == GlContext.Generation)
                foreach (var (pass, keywords) in oldPrograms.Keys) {
                    if (pass >= Math.Max(next.Passes.Count, next.Kernels.Count)) continue;
                    ulong now = next.KeywordBits([.. old.Keywords.Where((_, i) => (keywords >> i & 1) != 0)]);
                    if (!programs.ContainsKey((pass, now))) programs.Add((pass, now), Finish(Begin(context, pass, now), pass, now));
                }
            (programs, oldPrograms) = (oldPrograms, programs);
            Drop();
            programs = oldPrograms;
        } catch (ShaderException) {
            Drop();
            (file, programs) = (old, oldPrograms);
            throw;
        }
    }

    /// <summary>Says once that somebody draws with a pass that is not there.</summary>
    public void WarnOfPass(int pass) {
        if (!warned) Log.Warning($"Shader \"{file.Name}\" has {file.Passes.Count} passes, and number {pass} was to be drawn");
        warned = true;
    }
    bool warned;

    public void Drop() {
        DropDrafts();
        if (GlContext.Current is { } context && generation == GlContext.Generation)
            foreach (var p in programs.Values) p?.Delete(context);
        programs.Clear();
    }

    void DropDrafts() {
        if (GlContext.Current != null && generation == GlContext.Generation) foreach (var draft in drafts.Values) draft.Drop();
        drafts.Clear();
    }

    // What an earlier connection to OpenGL had made went with it.
    void FollowContext() {
        if (generation == GlContext.Generation) return;
        programs.Clear();
        drafts.Clear();
        generation = GlContext.Generation;
    }

    ProgramDraft Begin(GlContext context, int pass, ulong keywords, bool beside = false) {
        var text = file;                                // another one may be in use when it is written
        return new(context, () => StagesOf(text, pass, keywords), beside);
    }

    static List<(ShaderType, string)> StagesOf(ShaderFile file, int pass, ulong keywords) {
        var stages = new List<(ShaderType, string)>();
        if (file.Kernels.Count > 0) stages.Add((ShaderType.ComputeShader, GlslWriter.Compute(file, file.Kernels[pass], keywords)));
        else {
            stages.Add((ShaderType.VertexShader, GlslWriter.Vertex(file, file.Passes[pass], keywords)));
            if (GlslWriter.Fragment(file, file.Passes[pass], keywords) is { } fragment) stages.Add((ShaderType.FragmentShader, fragment));
            if (Gpu.IsSoftware) stages = stages.ConvertAll(static stage => (stage.Item1, BufferTexels.In(stage.Item2)));
        }
        return stages;
    }

    ShaderProgram Finish(ProgramDraft draft, int pass, ulong keywords) {
        var made = draft.Finish(out var stage, out var fault) ?? throw Fault(fault, stage, pass);
        var text = file;
        if (Gpu.IsSoftware && text.Kernels.Count == 0) made.Shorter = new(text, () => StagesOf(text, pass, keywords));
        return made;
    }

    // "0:12(5): error: …", "0(12) : error …" or "ERROR: 0:12: …": file, then line.
    [GeneratedRegex(@"^(?:ERROR:\s*)?(\d+)[:(](\d+)\)?(?:\(\d+\))?\s*:?\s*(?:error\s*:?\s*)?(.*)", RegexOptions.Multiline | RegexOptions.IgnoreCase)]
    private static partial Regex DriverLine { get; }

    ShaderException Fault(string log, ShaderType stage, int pass) {
        foreach (Match m in DriverLine.Matches(log)) {
            if (m.Value.Contains("warning", StringComparison.OrdinalIgnoreCase)) continue;
            int number = int.Parse(m.Groups[1].Value), line = int.Parse(m.Groups[2].Value);
            if (number < file.Files.Count) return new(file.Files[number], line, m.Groups[3].Value.Trim());
        }
        var ofStage = stage == ShaderType.VertexShader ? ", #vertex" : stage == ShaderType.FragmentShader ? ", #fragment" : "";
        var part = file.Kernels.Count > 0 ? "kernel " + file.Kernels[pass].Name : $"pass {file.Passes[pass].Name}{ofStage}";
        return new(file.Path, 1, $"{part}: {log.Trim().ReplaceLineEndings(" ")}");
    }
}
