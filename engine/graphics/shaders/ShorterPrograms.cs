using Silk.NET.OpenGL;

namespace Engine.Graphics;

/// <summary>
/// Programs that do no more than they must. Without a graphics card both ways of every branch are worked out for each pixel: so where values are 0
/// that the text asks for, and no texture is given, one without what comes of them takes the place of the whole program. It is made beside the frames.
/// </summary>
internal sealed class ShorterPrograms(ShaderFile file, Func<List<(ShaderType Type, string Text)>> write) {
    const int Settled = 20;                             // frames: at the start, and while the weather changes, many values are set one by one

    sealed class Entry { public UInt128 Zeros; public int FirstFrame; public ProgramDraft? Draft; public ShaderProgram? Program; }

    readonly List<Entry> all = [];
    UInt128? asked;

    /// <summary>How many are there.</summary>
    public int Count => all.Count(static e => e.Program is { Shorter: null });

    /// <summary>The one for these values, or the whole one as long as it isn't there.</summary>
    public ShaderProgram Find(GlContext context, ShaderProgram whole, UInt128 zeros) {
        zeros &= asked ??= write().Aggregate(UInt128.Zero, (sum, stage) => sum | ZeroValues.AskedIn(file, stage.Text));
        if (zeros == 0) return whole;
        Entry? entry = null;
        foreach (var known in all) if (known.Zeros == zeros) entry = known;
        if (entry == null) all.Add(entry = new() { Zeros = zeros, FirstFrame = Time.Frame });
        if (entry.Program != null) return entry.Program;
        if (entry.Draft == null) {
            if (Time.Frame - entry.FirstFrame >= Settled) entry.Draft = Begin(context, zeros);
        } else if (entry.Draft.IsMade) {
            entry.Program = entry.Draft.Finish(out _, out string fault) ?? whole;
            if (fault != "") Log.Warning($"{file.Path} can't be shortened: {fault}");
        }
        return entry.Program ?? whole;
    }

    // Apart, or every look for a program would take memory for what the words need.
    ProgramDraft Begin(GlContext context, UInt128 zeros) =>
        new(context, () => write().ConvertAll(stage => (stage.Type, ZeroValues.Without(file, stage.Text, zeros))), beside: true);

    public void Delete(GlContext context) {
        foreach (var entry in all) if (entry.Program is { Shorter: null } made) made.Delete(context); else if (entry.Program == null) entry.Draft?.Drop();
        all.Clear();
    }
}
