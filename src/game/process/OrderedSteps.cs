using Client.Base;

namespace Client.Game;

/// <summary>Steps of the areas in a fixed order. One that no area brings yet keeps its place and does nothing.</summary>
public sealed class OrderedSteps(AreaSteps areas, params string[] order) {
    readonly (string Name, Action? Run)[] steps = [.. order.Select(name => (name, areas.Place(name)))];
    int next;

    /// <summary>Those that do nothing.</summary>
    public IEnumerable<string> Missing => steps.Where(static s => s.Run == null).Select(static s => s.Name);

    public void Run() { foreach (var (_, run) in steps) run?.Invoke(); }

    /// <summary>Runs each once. After an error, the next call goes on with the step that failed.</summary>
    public void RunOnce() { for (; next < steps.Length; next++) steps[next].Run?.Invoke(); }

    /// <summary>Runs all; an error is handed on, and the rest still runs.</summary>
    public void RunAll(Action<string, Exception> failed) {
        foreach (var (name, run) in steps)
            try { run?.Invoke(); } catch (Exception e) { failed(name, e); }
    }
}
