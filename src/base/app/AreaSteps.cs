namespace Client.Base;

/// <summary>
/// What the areas do at the start, in a frame and at the end. Most steps say their moment themselves; those whose place among all others
/// matters bear a name, by which the start sequence finds them and keeps their order.
/// </summary>
public sealed class AreaSteps {
    readonly Dictionary<string, List<Action>> steps = [];
    readonly HashSet<string> placed = [];
    readonly List<Action> lateAlone = [];

    /// <summary>Once, when everything below the scripts runs, and before they begin.</summary>
    public void AtStart(Action run) => At(nameof(AtStart), run);

    /// <summary>In each frame while the game runs, before the scripts' own turn.</summary>
    public void EachFrame(Action run) => At(nameof(EachFrame), run);

    /// <summary>Whenever the scripts have ended and will begin anew, for what holds any of them.</summary>
    public void AtRestart(Action run) => At(nameof(AtRestart), run);

    /// <summary>
    /// Whenever the scripts of a scene have ended in a game whose own run on: what these have asked for or begun goes, and is known by its owner.
    /// </summary>
    public void AtSceneEnd(Action run) => At(nameof(AtSceneEnd), run);

    /// <summary>What scripts may switch by calls is as it was before the first ones whenever others begin.</summary>
    public void Keep<T>(Func<T> get, Action<T> set) {
        T first = default!;
        AtStart(() => first = get());
        AtRestart(() => set(first));
    }

    /// <summary>When the game ends, after its scripts and before everything that the area uses.</summary>
    public void AtEnd(Action run) => At(nameof(AtEnd), run);

    /// <summary>Adds a step that has a place of its own in the order of the start sequence.</summary>
    public void Add(string name, Action run) => steps.Add(name, [run]);

    /// <summary>Adds such a late step that scenes need as well when they run without the game.</summary>
    public void AddLateAlsoAlone(string name, Action run) {
        Add(name, run);
        lateAlone.Add(run);
    }

    /// <summary>What runs late in the frames of a scene without the game.</summary>
    public IReadOnlyList<Action> LateAlone => lateAlone;

    /// <summary>The step of this name, or all of a moment.</summary>
    public IReadOnlyList<Action> Place(string name) {
        placed.Add(name);
        if (steps.TryGetValue(name, out var found)) return found;
        return name is nameof(AtStart) or nameof(EachFrame) or nameof(AtRestart) or nameof(AtSceneEnd) or nameof(AtEnd)
            ? [] : throw new InvalidOperationException($"No area brings the step {name}");
    }

    /// <summary>Those that nobody has asked for, and that would never run.</summary>
    public IEnumerable<string> Unplaced => steps.Keys.Except(placed);

    void At(string moment, Action run) {
        if (steps.TryGetValue(moment, out var others)) others.Add(run);
        else steps.Add(moment, [run]);
    }
}
