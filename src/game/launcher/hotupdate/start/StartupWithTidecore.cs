using System.Collections;
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Vexmoor.Tidecore;

/// <summary>
/// Begins a program whose code can be replaced.
/// It goes straight to the launcher. On an object that is not active yet it lets the code come first: <see cref="StartPipeline"/>. When that fails,
/// its box tells why, and can begin it anew.
/// </summary>
public sealed partial class StartupWithTidecore : Component {
    const float ReadyToActivate = 0.89f;

    [Stored] public Label? _updateText, _confirmText, _yesButtonText, _noButtonText;
    [Stored] public SceneObject? _confirmPanel;
    [Stored] public Button? _yesButton, _noButton;

    /// <summary>Brings the code. It runs on another object as long as this one is not active.</summary>
    public TidecorePipeline? _pipeline;
    TidecoreError? _pipelineError;

    protected override void OnCreated() {
        _pipeline ??= new() { CoroutineProxy = this, OnStateChanged = OnStateChanged, OnError = OnError };
        Log.Info("StartupWithTidecore");
        Log.Info("[Recovery] Offline player: skipping remote Tidecore bootstrap.");
        StartRoutine(LoadLauncher());
    }

    public IEnumerator LoadLauncher() {
        if (Scene.Load("Launcher") is not { } load) yield break;        // the log says so
        load.AllowActivation = false;
        while (!load.IsDone) {
            if (load.Progress >= ReadyToActivate) load.AllowActivation = true;
            yield return null;
        }
        yield return null;
    }

    public void OnStateChanged(TidecoreState state) { if (_updateText.Alive()) _updateText.Text = state.ToString(); }

    public void OnError(TidecoreError error) {
        _pipelineError = error;
        if (_confirmPanel.Alive()) _confirmPanel.Active = true;
        if (_confirmText.Alive()) _confirmText.Text = error.ErrorTitle;
        Log.Error(error.ToString());
    }

    // ---- the buttons of the box ----

    public void OnClickYes() {
        if (_confirmPanel.Alive()) _confirmPanel.Active = false;
        if (_pipelineError?.HandlerType == TidecoreErrorHandler.RestartPipeline) StartPipeline();
        else if (_pipelineError != null) App.Quit();
    }

    public void OnClickNo() => App.Quit();

    /// <summary>Fetches newer code, and then goes to the launcher.</summary>
    public void StartPipeline() {
        _pipelineError = null;
        if (_pipeline == null) Log.Error("There is no pipeline for code updates");
        else _pipeline.Start(success => {
            if (!success) return;
            if (SceneObject.ActiveInTree) StartRoutine(LoadLauncher());
            else SceneObject.Active = true;
        });
    }
}
