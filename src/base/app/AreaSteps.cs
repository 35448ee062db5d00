namespace Client.Base;

/// <summary>
/// What the areas do at the start, in a frame and at the end. Each area adds its steps; the start sequence finds them by
/// their names and keeps the order.
/// </summary>
public sealed class AreaSteps {
    readonly Dictionary<string, Action> steps = [];
    readonly HashSet<string> placed = [];

    /// <summary>Adds a step. It must have its place in the order of the start sequence.</summary>
    public void Add(string name, Action run) => steps.Add(name, run);

    /// <summary>The step of this name; none when nobody brings it yet.</summary>
    public Action? Place(string name) {
        placed.Add(name);
        return steps.GetValueOrDefault(name);
    }

    /// <summary>Those that nobody has asked for, and that would never run.</summary>
    public IEnumerable<string> Unplaced => steps.Keys.Except(placed);
}
