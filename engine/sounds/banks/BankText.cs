/*
 * Turns the node tree of a bank into tables keyed by the ids of names, and throws at the node
 * where something is wrong. The constructor goes through parameters, groups, buses and events in
 * that order, while ReadBus, ReadAction and ReadPick read the deeper parts. On the way Add notes
 * what the bank defines, Use what it refers to, and Leaf the sound files. References are not
 * resolved here: SoundProject checks them over all banks when it builds, and LoadedBanks looks up
 * ids at run time.
 */
namespace Engine.Sounds;

/// <summary>The text of a bank, read and checked.</summary>
sealed class BankText {
    internal static readonly string[] FileNames = ["parameters", "groups", "buses", "events"];
    internal static readonly string[] BusNames = ["into", "reverb", "curves"], CurveNames = ["by", "volume", "pitch"];
    internal static readonly string[] ActionNames = ["play", "stop", "set", "to", "fade", "delay"];
    internal static readonly string[] PlayNames = ["file", "any", "by", "cases", "input", "volume", "pitch", "loops", "range", "bus", "streamed", "curves"];

    public readonly Dictionary<uint, float> Parameters = [];
    public readonly Dictionary<uint, uint[]> Groups = [];
    public readonly Dictionary<uint, BusPlan> Buses = [];
    public readonly Dictionary<uint, SoundAction[]> Events = [];

    /// <summary>Names in the order they stand there: of parameters, groups, buses, events, and the choices of groups.</summary>
    public readonly List<(string Kind, string Name, ContentNode Node)> Names = [];

    /// <summary>What other banks may define: kind, name, and where it is used.</summary>
    public readonly List<(string Kind, string Name, ContentNode Node)> Uses = [];

    /// <summary>The files that events play, and where they are named first.</summary>
    public readonly Dictionary<string, (ContentNode Node, bool IsStreamed)> Files = [];

    /// <summary>Throws a <see cref="ContentException"/>.</summary>
    public BankText(ContentNode node) {
        node.Allow(FileNames);
        foreach (var (name, value) in MembersOf(node, "parameters")) Parameters[Add("parameter", name, value)] = value.Number;
        foreach (var (name, value) in MembersOf(node, "groups")) {
            var choices = value.List;
            if (choices.Count == 0) throw value.Fault($"\"{name}\" has nothing to choose from");
            // The index is evaluated before the right side, so a group enters Names ahead of its
            // choices. SoundProject.ReadBank relies on that to tell which group a choice belongs
            // to.
            Groups[Add("group", name, value)] = [.. choices.Select(c => Add("choice", c.Text, c))];
        }
        foreach (var (name, value) in MembersOf(node, "buses")) Buses[Add("bus", name, value)] = ReadBus(name, value);
        // The spread runs ReadAction at once, so Uses and Files are complete when the constructor
        // returns.
        foreach (var (name, value) in MembersOf(node, "events")) Events[Add("event", name, value)] = [.. value.List.Select(ReadAction)];
    }

    static List<(string Name, ContentNode Value)> MembersOf(ContentNode node, string name) => node.Get(name)?.Members ?? [];

    /// <summary>
    /// Names keeps each definition, while the tables keep only the last value for an id.
    /// SoundProject.CheckNames needs the names to find different ones that share an id.
    /// </summary>
    uint Add(string kind, string name, ContentNode node) {
        Names.Add((kind, name, node));
        return Sound.IdOf(name);
    }

    uint Use(string kind, ContentNode node) {
        Uses.Add((kind, node.Text, node));
        return Sound.IdOf(node.Text);
    }

    BusPlan ReadBus(string name, ContentNode node) {
        node.Allow(BusNames);
        float reverb = node.Get("reverb") is { } r ? Within(r, 0, 60) : 0;
        uint id = Sound.IdOf(name);
        if (id == Sound.Master && node.Get("into") is { } into) throw into.Fault("nothing comes after Master");
        // A bus without "into" leads into Master. Master itself gets 0, which ends the chain.
        return new(node.Get("into") is { } next ? Use("bus", next) : id == Sound.Master ? 0 : Sound.Master, reverb, ReadCurves(node));
    }

    SoundCurve[] ReadCurves(ContentNode node) => [.. (node.Get("curves")?.List ?? []).Select(c => {
        c.Allow(CurveNames);
        if (c.Get("by") is not { } by) throw c.Fault("\"by\" must name a parameter");
        return new SoundCurve(Use("parameter", by), ReadCurve(c.Get("volume")), ReadCurve(c.Get("pitch")));
    })];

    // Straight lines from point to point.
    static Curve? ReadCurve(ContentNode? node) {
        if (node == null) return null;
        var points = node.List.ConvertAll(static p => p.Numbers(2));
        if (points.Count == 0) throw node.Fault("expected points such as [[0, 0], [100, 1]]");
        // Equal positions are refused too, since Slope divides by the distance between neighbours.
        for (int i = 1; i < points.Count; i++) if (points[i][0] <= points[i - 1][0]) throw node.List[i].Fault("points must stand in order");
        // The slope of the line that starts at a point, or 0 before the first and after the last.
        // For [[0, 0], [100, 1]] the first key gets 0 and 0.01, the second 0.01 and 0.
        float Slope(int from) => from < 0 || from + 1 >= points.Count ? 0 : (points[from + 1][1] - points[from][1]) / (points[from + 1][0] - points[from][0]);
        return new([.. points.Select((p, i) => new CurveKey(p[0], p[1], Slope(i - 1), Slope(i)))]);
    }

    SoundAction ReadAction(ContentNode node) {
        node.Allow(ActionNames);
        float delay = node.Get("delay") is { } d ? Within(d, 0, 3600) : 0, fade = node.Get("fade") is { } f ? Within(f, 0, 3600) : 0;
        ContentNode? play = node.Get("play"), stop = node.Get("stop"), set = node.Get("set");
        // With exactly one of the three present, the order of the branches below doesn't matter.
        if ((play != null ? 1 : 0) + (stop != null ? 1 : 0) + (set != null ? 1 : 0) != 1) throw node.Fault("an action is one of play, stop and set");
        if (play != null) return new(SoundVerb.Play, delay, fade) { Play = ReadPick(play, new()) };
        if (stop != null) return new(SoundVerb.Stop, delay, fade) { Target = Use("event", stop) };
        if (node.Get("to") is not { } to) throw node.Fault("\"to\" must say what it is set to");
        // The type of "to" decides what "set" names: {"set": "Health", "to": 40} sets a parameter,
        // {"set": "Floor", "to": "Wood"} chooses in a group.
        if (to.IsNumber) return new(SoundVerb.Set, delay, 0) { Target = Use("parameter", set!), Value = to.Number };
        return new(SoundVerb.Set, delay, 0) { Target = Use("group", set!), Choice = Use("choice", to) };
    }

    /// <summary>
    /// Goes down the tree with the settings gathered so far in outer. A branch becomes a pick
    /// without a source, a leaf a pick with one; LoadedBanks.Pick walks down until it meets a
    /// source.
    /// </summary>
    SoundPick ReadPick(ContentNode node, SoundSource outer) {
        if (node.IsText) return Leaf(node, outer with { File = node.Text });
        node.Allow(PlayNames);
        // Volume and pitch multiply on the way down, curves add up, and the rest replaces what
        // came from above. A volume of 0.5 around one of 0.4 makes 0.2. The limits hold for each
        // factor, not for the product.
        var own = outer with {
            Volume = outer.Volume * (node.Get("volume") is { } v ? Within(v, 0, 16) : 1),
            Pitch = outer.Pitch * (node.Get("pitch") is { } p ? Within(p, 0.01f, 16) : 1),
            Loops = node.Get("loops")?.Bool ?? outer.Loops,
            Range = node.Get("range") is { } r ? Within(r, 0, 1e6f) : outer.Range,
            Bus = node.Get("bus") is { } bus ? Use("bus", bus) : outer.Bus,
            IsStreamed = node.Get("streamed")?.Bool ?? outer.IsStreamed,
            Curves = [.. outer.Curves, .. ReadCurves(node)]
        };
        if (node.Get("file") is { } file) return Leaf(file, own with { File = file.Text });
        if (node.Get("input") is { Bool: true }) return new(own, 0, [], []);
        if (node.Get("any") is { } any) {
            if (any.List.Count == 0) throw any.Fault("there is nothing to choose from");
            // The 0 tells LoadedBanks.Pick to take an item by Any instead of looking up a group.
            return new(null, 0, [], [.. any.List.Select(i => ReadPick(i, own))]);
        }
        if (node.Get("by") is not { } by || node.Get("cases") is not { Members.Count: > 0 } cases)
            throw node.Fault("a sound is a file, any of a list, the cases by a group, or an input");
        // Both lists must keep the same order, because LoadedBanks.Pick uses the index of the
        // choice to take the item. It falls back to index 0, so the first case also serves when
        // nothing is chosen or no case fits.
        return new(null, Use("group", by), [.. cases.Members.Select(c => Sound.IdOf(c.Name))], [.. cases.Members.Select(c => ReadPick(c.Value, own))]);
    }

    SoundPick Leaf(ContentNode node, SoundSource source) {
        bool isKnown = Files.TryGetValue(source.File!, out var known);
        // Files has one entry for a name, and SoundProject.Write puts a sound either into the
        // bundle or beside it, so all uses have to agree.
        if (isKnown && known.IsStreamed != source.IsStreamed) throw node.Fault($"\"{source.File}\" can't be streamed in one place and not in another");
        if (!isKnown) Files.Add(source.File!, (node, source.IsStreamed));
        return new(source, 0, [], []);
    }

    /// <summary>
    /// Both ends are allowed. NaN fails the comparisons and so ends in the fault.
    /// </summary>
    static float Within(ContentNode node, float least, float most) =>
        node.Number is var n && n >= least && n <= most ? n : throw node.Fault($"expected a number from {least} to {most}");
}
