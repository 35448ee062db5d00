using System.Collections;

namespace Client.Game;

/// <summary>
/// Calls in a fixed order. One whose owner isn't built yet keeps its place and does nothing: whoever builds the owner
/// gives it its call here.
/// </summary>
public sealed class StepList : IEnumerable<string> {
    readonly List<(string Name, Action? Run)> steps = [];
    int next;

    public void Add(string name, Action? run) => steps.Add((name, run));

    /// <summary>Those that do nothing.</summary>
    public IEnumerable<string> Missing => steps.Where(static s => s.Run == null).Select(static s => s.Name);

    public void Run() { foreach (var (_, run) in steps) run?.Invoke(); }

    /// <summary>Runs each once. After an error, the next call goes on with the step that failed.</summary>
    public void RunOnce() { for (; next < steps.Count; next++) steps[next].Run?.Invoke(); }

    /// <summary>Runs all; an error is handed on, and the rest still runs.</summary>
    public void RunAll(Action<string, Exception> failed) {
        foreach (var (name, run) in steps)
            try { run?.Invoke(); } catch (Exception e) { failed(name, e); }
    }

    public IEnumerator<string> GetEnumerator() => steps.Select(static s => s.Name).GetEnumerator();
    IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();
}
