using System.Collections;
using Client.Base;
using Client.Content;
using Engine;
using Engine.Scenes;
using Vexmoor.Base;

namespace Client.Game;

/// <summary>Runs a chain of works, one after the other, and tells how it ended. One at a time in the whole program; each object serves for one run.</summary>
public abstract class PatchPipeline {
    static readonly PerRun<PatchPipeline?> working = new();
    /// <summary>The program must be started again after the update.</summary>
    protected static bool _needRestart;

    Action<bool, AbortPipelineErrorCode>? _complete;
    bool _abort, _pause, begun;

    /// <summary>Of the work that just ran.</summary>
    protected AbortPipelineErrorCode _error;

    /// <summary>Shown in place of the usual text for the error.</summary>
    protected string _errMsg = "";

    /// <summary>The component whose life the pipeline shares; without one it runs on an object that stays.</summary>
    public Component? CoroutineProxy;

    public ELaunchStage LaunchStage { get; protected set; }

    /// <summary>The screen that the first work has made.</summary>
    public SceneObject? LauncherPanelAsset;

    /// <summary>Patched files that should be there and aren't.</summary>
    public HashSet<string>? MissingPatchedFiles;

    /// <summary>What is installed, and what the delivery network has.</summary>
    public Content.Version LocalVersion = new(), RemoteVersion = new();

    internal Component Host => CoroutineProxy.Alive() ? CoroutineProxy : CoroutineManager.Instance;

    /// <summary>
    /// A second one at the same time is refused with <see cref="AbortPipelineErrorCode.PATCH_BUSY"/>.
    /// After the player has chosen to quit, nobody is called back.
    /// </summary>
    public virtual void Start(Action<bool, AbortPipelineErrorCode>? complete) {
        if (working.Value != null) {
            complete.Answer(false, AbortPipelineErrorCode.PATCH_BUSY);
            return;
        }
        (working.Value, _complete, begun) = (this, complete, false);
        Host.StartRoutine(Run());
        if (!begun) End(AbortPipelineErrorCode.PATCH_ABORT_ERROR);         // its object isn't active
    }

    // ---- the steps ----

    public abstract BasePatchWorkFlow InitWorkFlow();
    public virtual void OnPatchBegin() { }

    /// <summary>Runs the chain that begins with this work, and at its end <see cref="OnPatchEnd"/>.</summary>
    public abstract IEnumerator StartWorkInternal(BasePatchWorkFlow work);

    public virtual IEnumerator OnPatchEnd() {
        End(_error);
        yield return null;
    }

    // Whatever throws in here is a failed update, not one that never ends.
    IEnumerator Run() {
        begun = true;
        try {
            var works = Host.StartRoutine(RunWorks());
            if (works.IsRunning) yield return works;
            if (works.Error != null) End(AbortPipelineErrorCode.PATCH_ABORT_ERROR);
        } finally { if (working.Value == this) working.Value = null; }          // its object has gone, and nobody waits for the end
    }

    IEnumerator RunWorks() {
        var head = InitWorkFlow();
        OnPatchBegin();
        yield return StartWorkInternal(head);
    }

    void End(AbortPipelineErrorCode error) {
        (working.Value, _error) = (null, error);
        var complete = _complete;
        _complete = null;                               // once, also when it throws
        complete.Answer(_error == AbortPipelineErrorCode.None, _error);
    }

    // ---- for works and the screen ----

    /// <summary>Ends the update early: works that haven't begun are left out.</summary>
    public virtual void AbortPipeline() => _abort = true;

    /// <summary>For a work that fails.</summary>
    public void AbortPipelineWithError(AbortPipelineErrorCode code, string message = "") => (_error, _errMsg) = (code, message);

    /// <summary>The same for one that files have failed: what a full disk has done is told as that.</summary>
    public void AbortPipelineWithError(Exception fault, AbortPipelineErrorCode otherwise) =>
        AbortPipelineWithError(FileFault.IsDiskFullError(fault) ? AbortPipelineErrorCode.PATCH_INSUFFICIENT_DEVICE_STORAGE_SPACE : otherwise);

    /// <summary>No work is judged before it goes on, and a running download stops.</summary>
    public void PausePipeline() => _pause = true;
    public void ResumePipeline() => _pause = false;

    public bool IsPipelineAbort() => _abort || IsPipelineError();
    public bool IsPipelinePause() => _pause;
    public bool IsPipelineWorking() => !IsPipelineAbort() && !_pause;
    public bool IsPipelineError() => _error != AbortPipelineErrorCode.None;
    public bool NeedRestart() => _needRestart;

    // ---- what the player sees: nothing without a screen ----

    /// <summary>The fraction goes from 0 to 1.</summary>
    public virtual void OnSetUpdateProgress(float progress, string mainTitle, string subTitle) { }
    public virtual void SetStage(string stage) { }
    public virtual void OnSetTitle(string mainTitle, string subTitle) { }
    public virtual void OnSetVersion(uint gameVersion, uint patchVersion, uint serverGameVersion, uint serverPatchVersion) { }
    public virtual void OnLoadConfigWorkStart() { }

    /// <summary>Asks the player, with one or two buttons. None when there is no screen to ask on.</summary>
    public virtual MessageBoxRequest? OnMessageBoxMsg(string message, string[] buttons) => null;
    public virtual MessageBoxRequest? OnAppUpdateBoxMsg(string message, string[] buttons) => null;

    public virtual void ReportActionData(ReportActionDefine actionId, Dictionary<string, object>? table) { }
}
