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
    bool _abort;

    /// <summary>The component whose life the pipeline shares.</summary>
    public Component? CoroutineProxy;

    /// <summary>A second one at the same time is refused with <see cref="AbortPipelineErrorCode.PATCH_BUSY"/>.</summary>
    public virtual void Start(Action<bool, AbortPipelineErrorCode>? complete) {
        if (_working) {
            complete?.Invoke(false, AbortPipelineErrorCode.PATCH_BUSY);
            return;
        }
        _working = true;
        _complete = complete;
        var head = InitWorkFlow();
        OnPatchBegin();
        var host = CoroutineProxy.Alive() ? CoroutineProxy : CoroutineManager.Instance;
        host.StartRoutine(Run(head));
    }

    public abstract BasePatchWorkFlow InitWorkFlow();
    public virtual void OnPatchBegin() { }

    /// <summary>Works that haven't begun are left out.</summary>
    public virtual void AbortPipeline() => _abort = true;

    /// <summary>For a work that fails.</summary>
    public void AbortPipelineWithError(AbortPipelineErrorCode code) => _error = code;

    public bool IsPipelineAbort() => _abort || IsPipelineError();
    public bool IsPipelineError() => _error != AbortPipelineErrorCode.None;

    // A work that fails may name another chain, which is tried once in its place.
    IEnumerator Run(BasePatchWorkFlow head) {
        try {
            for (BasePatchWorkFlow? work = head; work != null && !_abort; work = work.NextWork) {
                _error = AbortPipelineErrorCode.None;
                AssetLogger.ReleaseLog("start patch work:" + work.Name);
                yield return work.StartWorkInternal(this);
                if (!IsPipelineError()) continue;
                if (work.OnError() is not { } other) break;
                work = new BasePatchWorkFlow("root") { NextWork = other };
            }
        } finally { _working = false; }
        _complete?.Invoke(!IsPipelineAbort(), _error);
    }
}
