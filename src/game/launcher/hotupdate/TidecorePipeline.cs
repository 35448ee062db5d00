/*
 * Runs five works in a fixed order, each a routine that gets the same context, and reports state,
 * error and outcome through callbacks. Start refuses a second run, makes a new context and starts
 * Run, which wraps RunPipeline. A work that throws or ends without success stops the run. The ends
 * of a run go through OnPipelineComplete, which clears the marker of the running context so that
 * the next Start is accepted.
 */
using System.Collections;
using Client.Base;
using Engine;
using Engine.Scenes;

namespace Vexmoor.Tidecore;

/// <summary>Brings the assemblies that can be replaced to the version that the delivery network has, and loads them. One run at a time. Main thread.</summary>
public sealed class TidecorePipeline {
    /// <summary>
    /// Static, so the limit of one run holds across all pipelines and not for each of them.
    /// </summary>
    static TidecoreContext? running;

    readonly List<BaseTidecoreWork> _workflows = [];
    Action<bool>? _onComplete;
    TidecoreContext _context = new();
    bool begun;

    public Component? CoroutineProxy;
    public Action<float>? OnProgress;
    public Action<TidecoreState>? OnStateChanged;
    public Action<string>? OnStatusMessage;
    public Action<TidecoreError>? OnError;

    static bool _isRunning => running != null;

    /// <summary>The callback hears once how it ended; at once, with false, while another run goes on.</summary>
    public void Start(Action<bool>? complete) {
        if (_isRunning || !CoroutineProxy.Alive()) {
            complete.Answer(false);
            return;
        }
        (_onComplete, begun) = (complete, false);
        // The callbacks are copied here, so a change to the public fields during a run counts only
        // from the next Start.
        running = _context = new() {
            CoroutineProxy = CoroutineProxy,
            OnProgress = OnProgress,
            OnStateChanged = OnStateChanged,
            OnStatusMessage = OnStatusMessage,
            OnError = OnError
        };
        // GetStateForWork goes by the position in this list, so a work that is added or moved here
        // needs its state adjusted there.
        _workflows.Clear();
        _workflows.AddRange([
            new TidecoreLoadLocalWork(),
            new TidecoreLoadClientConfigWork(),
            new TidecoreFetchManifestWork(),
            new TidecoreValidateCacheAndDownloadWork(),
            new TidecoreLoadAssemblyWork()
        ]);
        CoroutineProxy.StartRoutine(Run(_context));
        if (!begun) OnPipelineComplete(false);          // its object isn't active
    }

    // Whatever ends it, also its component, ends the run.
    IEnumerator Run(TidecoreContext context) {
        // Start looks at this as soon as StartRoutine returns, and ends the run with false when
        // the first step hasn't happened by then.
        begun = true;
        // After an ordinary end the marker is already null and this does nothing. The comparison
        // also keeps an old run from ending a newer one that its callback has started.
        try { yield return RunPipeline(); } finally { if (running == context) OnPipelineComplete(false); }
    }

    /// <summary>Ends the run before its next work.</summary>
    public void Abort() => _context.Aborted = true;

    public IEnumerator RunPipeline() {
        TidecoreLogger.Log("Runtime Pipeline started");
        for (int i = 0; i < _workflows.Count; i++) {
            if (_context.Aborted) {
                TidecoreLogger.LogError("Pipeline aborted");
                SetState(TidecoreState.Aborted);
                OnPipelineComplete(false);
                yield break;
            }
            var work = _workflows[i];
            TidecoreLogger.Log($"Executing Work {i + 1}/{_workflows.Count}: {work.WorkName}");
            SetState(GetStateForWork(i));
            Exception? thrown = null;
            yield return ExecuteWithCatch(work.Execute(_context), e => thrown = e);
            if (thrown == null && work.IsSuccess) continue;
            var error = thrown == null
                ? work.Error!
                : new TidecoreError(TidecoreErrorCode.UnexpectedError, TidecoreErrorHandler.ExitApp, $"[{work.WorkName}] {thrown.Message}", thrown);
            TidecoreLogger.LogError(thrown == null ? $"Pipeline failed: {error}" : $"Unhandled exception in {work.WorkName}: {thrown}");
            _context.OnError.Tell(error);
            SetState(TidecoreState.Failed);
            OnPipelineComplete(false);
            yield break;
        }
        OnPipelineComplete(true);
        SetState(TidecoreState.Completed);
        TidecoreLogger.Log("Pipeline completed successfully");
    }

    /// <summary>
    /// C# allows no yield return inside a try that has a catch, so only MoveNext is guarded and its
    /// result is handed on outside.
    /// </summary>
    public static IEnumerator ExecuteWithCatch(IEnumerator routine, Action<Exception> onException) {
        while (true) {
            try { if (!routine.MoveNext()) yield break; } catch (Exception e) {
                onException(e);
                yield break;
            }
            yield return routine.Current;
        }
    }

    public static TidecoreState GetStateForWork(int workIndex) => workIndex switch {
        0 or 1 => TidecoreState.CheckingVersion,
        2 => TidecoreState.ParsingManifest,
        3 => TidecoreState.Downloading,
        4 => TidecoreState.LoadingAssemblies,
        _ => TidecoreState.None
    };

    public void SetState(TidecoreState state) {
        _context.State = state;
        _context.OnStateChanged.Tell(state);
    }

    public void OnPipelineComplete(bool success) {
        // Both fields are cleared before the call, so the callback may start a new run at once
        // without being refused.
        var complete = _onComplete;
        (running, _onComplete) = (null, null);
        complete.Answer(success);
    }
}
