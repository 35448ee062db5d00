using Client.Base;

namespace Client.Game;

/// <summary>Steps of the areas in a fixed order. The name of a moment stands for all steps that belong there.</summary>
public sealed class OrderedSteps(AreaSteps areas, params string[] order) {
    readonly (string Name, Action Run)[] steps = [.. order.SelectMany(name => areas.Place(name).Select(run => (name, run)))];
    int next;

    public void Run() { foreach (var (_, run) in steps) run(); }

    /// <summary>Runs each once. After an error, the next call goes on with the step that failed.</summary>
    public void RunOnce() {
        for (; next < steps.Length; next++) {
            var (_, run) = steps[next];
            run();                                      // whoever asks has to hear of an error
        }
    }

    /// <summary>Runs all; an error is handed on, and the rest still runs.</summary>
    public void RunAll(Action<string, Exception> failed) {
        foreach (var (name, run) in steps)
            try { run(); } catch (Exception e) { failed(name, e); }
    }
}
