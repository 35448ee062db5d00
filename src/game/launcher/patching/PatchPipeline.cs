using System.Collections;
using Client.Content;
using Engine;
using Engine.Scenes;
using Vexmoor.Base;

namespace Client.Game;

/// <summary>Runs a chain of works, one after the other, and tells how it ended. One at a time in the whole program.</summary>
public abstract class PatchPipeline {
    static bool _working;

    Action<bool, AbortPipelineErrorCode>? _complete;
    AbortPipelineErrorCode _error;
    bool _abort, _begun;

    /// <summary>The component whose life the pipeline shares.</summary>
    public Component? CoroutineProxy;

    /// <summary>A second one at the same time is refused with <see cref="AbortPipelineErrorCode.PATCH_BUSY"/>.</summary>
    public virtual void Start(Action<bool, AbortPipelineErrorCode>? complete) {
        if (_working) {
            complete?.Invoke(false, AbortPipelineErrorCode.PATCH_BUSY);
            return;
        }
        _working = true;
        (_complete, _begun) = (complete, false);
        Host.StartRoutine(Run());
        if (!_begun) End(AbortPipelineErrorCode.PATCH_ABORT_ERROR);         // its object isn't active
    }

    Component Host => CoroutineProxy.Alive() ? CoroutineProxy : CoroutineManager.Instance;

    public abstract BasePatchWorkFlow InitWorkFlow();
    public virtual void OnPatchBegin() { }

    /// <summary>Works that haven't begun are left out.</summary>
    public virtual void AbortPipeline() => _abort = true;

    /// <summary>For a work that fails.</summary>
    public void AbortPipelineWithError(AbortPipelineErrorCode code) => _error = code;

    public bool IsPipelineAbort() => _abort || IsPipelineError();
    public bool IsPipelineError() => _error != AbortPipelineErrorCode.None;

    // Whatever throws in here is a failed update, not one that never ends.
    IEnumerator Run() {
        _begun = true;
        try {
            var works = Host.StartRoutine(RunWorks());
            if (works.IsRunning) yield return works;
            if (works.Error != null) _error = AbortPipelineErrorCode.PATCH_ABORT_ERROR;
        } finally { _working = false; }
        End(_error);
    }

    // A work that fails may name another chain, which is tried once in its place.
    IEnumerator RunWorks() {
        BasePatchWorkFlow? work = InitWorkFlow();
        OnPatchBegin();
        for (; work != null && !_abort; work = work.NextWork) {
            _error = AbortPipelineErrorCode.None;
            AssetLogger.ReleaseLog("start patch work:" + work.Name);
            var steps = Host.StartRoutine(work.StartWorkInternal(this));
            if (steps.IsRunning) yield return steps;
            if (steps.Error != null) _error = AbortPipelineErrorCode.PATCH_ABORT_ERROR;
            if (!IsPipelineError()) continue;
            if (work.OnError() is not { } other) break;
            work = new BasePatchWorkFlow("root") { NextWork = other };
        }
    }

    void End(AbortPipelineErrorCode error) {
        (_working, _error) = (false, error);
        _complete?.Invoke(!IsPipelineAbort(), _error);
    }
}
