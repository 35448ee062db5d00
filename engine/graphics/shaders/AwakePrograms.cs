namespace Engine.Graphics;

/// <summary>
/// Bounds what a driver without a graphics card keeps: some three megabytes for each program that was drawn with, and new ones come for hours, with
/// every place and weather. Whichever was not used for longest rests; its file brings it back within milliseconds.
/// </summary>
internal sealed class AwakePrograms(GlContext context) {
    public int Most = 120;
    public int Unused = 600;                            // frames, or what the picture needs would come and go

    /// <summary>How often one went to rest.</summary>
    public int Rested { get; private set; }

    readonly List<ShaderProgram> all = [];

    /// <summary>Somebody draws with it, for the first time or after a rest.</summary>
    public void Add(ShaderProgram program) {
        program.Wake(context);
        program.IsAwake = true;
        if (!context.IsSoftware || !ProgramCache.IsPossible(context)) return;
        all.Add(program);
        while (all.Count > Most && all.MinBy(static one => one.LastFrame) is { } longest && Time.Frame - longest.LastFrame > Unused) {
            Remove(longest);
            longest.Rest(context);
            Rested++;
        }
    }

    public void Remove(ShaderProgram program) {
        program.IsAwake = false;
        all.Remove(program);
    }
}
