/*
 * Shows the state of an update and puts questions to the player, through labels, a slider and two
 * boxes whose parts are stored with the component. A question creates a MessageBoxRequest and
 * keeps two callbacks; a click runs one of them, which marks the request as answered, and hides
 * the box. Whoever asked polls IsDone from a coroutine. The repair button starts such a coroutine
 * itself: it pauses the pipeline, asks, and either cleans and restarts or lets the update go on.
 */
using System.Collections;
using System.Globalization;
using Client.Content;
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.Game;

/// <summary>
/// The loading screen of the launcher: what is being done and how far it is, questions to the player, and a button that repairs the installed game.
/// A box lies over everything else, so there is never more than one question.
/// </summary>
public sealed partial class LauncherUIPanel : Component, ILauncherUI {
    [Stored] public SceneObject? MsgBoxPanelGo, AppUpdatePanelGo;
    [Stored] public MsgBoxPanel MsgBoxPanel = new();
    [Stored] public AppUpdateBoxPanel AppUpdateBoxPanel = new();
    [Stored] public Label? TxtMainTitle, TxtSubTitle, TxtDownloadingTitle, TxtLocalGameVersion, TxtProgress, RepairBtnTxt;
    [Stored] public Slider? Progressor;
    [Stored] public Button? RepairClientButton;
    /// <summary>What stands behind all that: a picture, or things with a camera.</summary>
    [Stored] public ObjectTemplate? Picture;

    /// <summary>
    /// Shared by both boxes. A new question replaces them, and a request still open would then
    /// never be answered, so ask one at a time.
    /// </summary>
    Action? _okCallback, _cancelCallback;
    SceneObject? behind;

    /// <summary>
    /// May be null; the repair then runs without a pipeline to pause or abort.
    /// </summary>
    public PatchPipeline? Pipeline { get; set; }

    // ---- life ----

    protected override void OnCreated() => Init();

    void Init() {
        SetTitle("", "");
        Write(TxtLocalGameVersion, "");
        Write(RepairBtnTxt, LauncherLanguage.Get("PATCH_REPAIR_CLIENT_BUTTON"));
        Write(MsgBoxPanel.TxtOK1, LauncherLanguage.Get("BTN_OK"));
        Write(MsgBoxPanel.TxtOK2, LauncherLanguage.Get("BTN_OK"));
        Write(MsgBoxPanel.TxtCancel, LauncherLanguage.Get("BTN_CANCEL"));
        Write(TxtDownloadingTitle, LauncherLanguage.Get("DOWNLOADING_TITLE"));
        // Added once per life of the component, and taken off again in OnDestroyed. Adding them in
        // OnEnabled would make one click count several times after the panel was switched off and
        // on.
        foreach (var (button, pressed) in Buttons) button?.Clicked.Add(pressed);
        Show(MsgBoxPanelGo, false);
        Show(AppUpdatePanelGo, false);
    }

    protected override void OnEnabled() {
        // Enabling again reuses a background that is still alive. Index 0 puts it before its
        // siblings, so that the controls aren't covered.
        if (!behind.Alive() && (behind = Picture?.Instantiate(Transform)) != null) behind.Transform.SiblingIndex = 0;
    }

    /// <summary>
    /// Buttons builds new delegates each time, but delegates to the same method of the same object
    /// are equal, so these match the ones added in Init.
    /// </summary>
    protected override void OnDestroyed() { foreach (var (button, pressed) in Buttons) button?.Clicked.Remove(pressed); }

    (Button?, Action)[] Buttons => [
        (RepairClientButton, OnRepairClient), (MsgBoxPanel.OK1, OnOkClick), (MsgBoxPanel.OK2, OnOkClick), (MsgBoxPanel.Cancel, OnCancelClick),
        (AppUpdateBoxPanel.BtnUpdate, OnUpdateClick), (AppUpdateBoxPanel.BtnQuit, OnQuitClick)
    ];

    public void DestroySelf() => SceneObject.Destroy();

    public Routine BeginCoroutine(IEnumerator routine) => StartRoutine(routine);
    public void StopRoutine(Routine routine) => routine.Stop();

    // ---- what is being done ----

    public void SetTitle(string mainTitle, string subTitle) {
        Write(TxtMainTitle, mainTitle);
        Write(TxtSubTitle, subTitle);
    }

    public void SetUpdateProgress(float progress, string mainTitle, string subTitle) {
        if (Progressor.Alive()) Progressor.Value = progress;
        // Nothing is clamped, so callers keep to 0 to 1. A half goes to the even number: 0.125
        // gives 12.5 and shows "12%". From 0.996 on, "100%" appears before the work is done.
        Write(TxtProgress, string.Create(CultureInfo.InvariantCulture, $"{MathF.Round(progress * 100):0}%"));
        SetTitle(mainTitle, subTitle);
    }

    public void SetLocalGameVersionAndResVersion(uint gameVersion, uint patchVersion) {
        // With program version 1.0, engine 3, game 12 and patch 5 this is "1.0_3.12.5".
        string version = $"{App.Options.Version}_{GameVersionProxy.LocalEngineVersion}.{gameVersion}.{patchVersion}";
        Write(TxtLocalGameVersion, string.Format(CultureInfo.InvariantCulture, LauncherLanguage.Get("LOCAL_GAME_VERSION_FORMAT"), version));
    }

    public void SetRemoteGameVersionAndResVersion(uint gameVersion, uint patchVersion) { }
    public void SetStage(string stage) { }

    // ---- questions ----

    public MessageBoxRequest DoWaitForShowMsg(string message, string[] buttons) {
        var request = new MessageBoxRequest();
        ShowMsg(message, buttons, () => request.Answer(true), () => request.Answer(false));
        return request;
    }

    public MessageBoxRequest DoWaitForShowAppUpdateMsg(string message, string[] buttons) {
        var request = new MessageBoxRequest();
        ShowAppUpdateMsg(message, buttons, () => request.Answer(true), () => request.Answer(false));
        return request;
    }

    /// <summary>Shows the general box. The first button agrees.</summary>
    public void ShowMsg(string message, string[] buttons, Action okCallback, Action cancelCallback) {
        (_okCallback, _cancelCallback) = (okCallback, cancelCallback);
        StartPace.Calm();
        Show(MsgBoxPanelGo, true);
        Show(MsgBoxPanel.MsgGo, true);
        // The two button groups exclude each other. Pass one or two texts: with any other count
        // neither group shows, and the player has nothing to answer with.
        Show(MsgBoxPanel.OKGo, buttons.Length == 1);
        Show(MsgBoxPanel.OKCancelGo, buttons.Length == 2);
        Write(MsgBoxPanel.TxtMsg, message);
        if (buttons.Length == 1) Write(MsgBoxPanel.TxtOK1, buttons[0]);
        if (buttons.Length != 2) return;
        Write(MsgBoxPanel.TxtOK2, buttons[0]);
        Write(MsgBoxPanel.TxtCancel, buttons[1]);
    }

    public void ShowAppUpdateMsg(string message, string[] buttons, Action okCallback, Action cancelCallback) {
        (_okCallback, _cancelCallback) = (okCallback, cancelCallback);
        StartPace.Calm();
        Show(AppUpdatePanelGo, true);
        Write(AppUpdateBoxPanel.TxtMsg, message);
        // Two texts are needed here, or the index throws. The first stands on the button that
        // answers true, the second on the one that answers false.
        Write(AppUpdateBoxPanel.TxtUpdate, buttons[0]);
        Write(AppUpdateBoxPanel.TxtQuit, buttons[1]);
    }

    public void OnOkClick() => Answer(_okCallback, MsgBoxPanelGo);
    public void OnCancelClick() => Answer(_cancelCallback, MsgBoxPanelGo);
    public void OnUpdateClick() => Answer(_okCallback, AppUpdatePanelGo);
    public void OnQuitClick() => Answer(_cancelCallback, AppUpdatePanelGo);

    /// <summary>
    /// The callback runs before the box is hidden, so it must not open the same box again: the next
    /// line would close it. The callbacks of the DoWait methods just record the answer.
    /// </summary>
    static void Answer(Action? callback, SceneObject? box) {
        callback.Tell();
        Show(box, false);
    }

    // ---- repair ----

    public void OnRepairClient() => StartRoutine(RepairClient());

    IEnumerator RepairClient() {
        // Paused before asking, so that the update doesn't move on while the player decides.
        Pipeline?.PausePipeline();
        var answer = DoWaitForShowMsg(LauncherLanguage.Get("PATCH_REPAIR_CLIENT_TIPS"), [LauncherLanguage.Get("BTN_OK"), LauncherLanguage.Get("BTN_CANCEL")]);
        while (!answer.IsDone) yield return null;
        if (answer.ChooseOk) {
            // The update is aborted before local data is cleaned, so that it doesn't go on working
            // with those files. The restart comes last.
            Pipeline?.AbortPipeline();
            LauncherUtils.RepairClient(false);
            AssetLogger.ReleaseLog("用户清理客户端");
            LauncherUtils.RestartGame();
        }
        // After a refusal, this undoes the pause made above.
        Pipeline?.ResumePipeline();
    }

    /// <summary>
    /// Parts that aren't alive are passed over, so callers needn't check each one.
    /// </summary>
    static void Write(Label? label, string text) { if (label.Alive()) label.Text = text; }
    static void Show(SceneObject? part, bool on) { if (part.Alive()) part.Active = on; }
}
