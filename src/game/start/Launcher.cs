/*
 * Takes the player from program start to the main scene. OnStart begins a routine that waits for
 * its turn among the game's windows, asks whether newer content exists, and then runs the update
 * pipeline, loads what is installed, or lets the player choose. The pipeline reports to OnUpdated,
 * which picks one of the same ways on. LoadGameMainAb opens the resources and loads the scene
 * through callbacks. The routines and OnGui talk only through fields: routines set what is to be
 * shown, OnGui sets the player's answer, and the waiting routine reads it in a later frame.
 */
using System.Collections;
using Client.Content;
using Client.Scripts;
using Client.Sdk;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Scenes;
using Version;
using Vexmoor;
using ZkAsset;

namespace Client.Game;

/// <summary>The auto-update at each start: brings the content up to date, lets the player choose when that fails, and loads the main scene.</summary>
public sealed class Launcher : Component {
    static readonly PerRun<bool> asksNobody = new();

    const string MainScene = "GameMain.engine", GfxConfig = "gfxassetconfig.asset", PipelineAsset = "universalrp-mediumquality.asset";

    /// <summary>
    /// Ask clears _cdnRetry, sets _cdnUseInstalled to AsksNobody and raises _cdnChoicePending;
    /// OnGui then sets one of the two answers. _cdnUseInstalled keeps its value after Ask, since
    /// the callers read it to decide how to go on.
    /// </summary>
    bool _cdnChecking, _cdnChoicePending, _cdnRetry, _cdnUseInstalled;
    bool isUpdating;                                    // the pipeline runs
    /// <summary>
    /// While _cdnPipelineError isn't null its box hides all else, and tryAgain must be set with it,
    /// as Fail does.
    /// </summary>
    StartText? _cdnPipelineError, updateFault;
    bool isWaiting;                                     // for another window of this game
    Action? tryAgain;                                   // after an error

    /// <summary>Nobody is there to answer: what is installed is played whenever an update fails.</summary>
    public static bool AsksNobody { get => asksNobody.Value; set => asksNobody.Value = value; }

    protected override void OnCreated() {
        GS_Debug.InitLogging(true, true, CommonConst.LogDir);
        GameVersionProxy.SetImplementHandler(new GameVersion());
        _ = LC_VersionManager.Instance;
        LanguageMain.PreSetLanguageCache(AppConst.DefaultLanguage);
        VexaTMPEntrance.LoadPatchTMPData();
    }

    /// <summary>
    /// The update routine starts last, so that the report function is in place before any step of
    /// the update can run.
    /// </summary>
    protected override void OnStart() {
        QorvSDKUtil.Instance.RegisterEvents();
        StartGameProxy.SetHotUpdateReportFunc(static (step, values) => QorvSDKUtil.ReportHotUpdateData(step.ToString(), values));
        MappingServerManager.Instance.Init("", LauncherConfig.ZoneName, LauncherConfig.ChannelName);
        MappingServerManager.Instance.ReqMappingData();
        StartRoutine(LoadGameWithRecoveryCdn());
    }

    protected override void OnUpdate() {
        if (GameMain.Instance == null) NewResourceManager.Instance.Update(Time.RealDelta);         // a game that begins anew does so itself
        LauncherDownloader.Instance.Update();
    }

    protected override void OnQuit() => LauncherDownloader.Instance.OnApplicationQuit();

    // Somebody may leave in the middle of it, for another scene.
    protected override void OnDestroyed() => PatchTurn.GiveBack();

    // ---- the update ----

    IEnumerator LoadGameWithRecoveryCdn() {
        // Raised before the wait, because OnGui shows the text about another window only while
        // checking. The loop tries for the turn every 0.2 seconds, and isWaiting falls to false
        // when it gets it.
        _cdnChecking = true;
        while (isWaiting = !PatchTurn.TryTake()) yield return Wait.RealSeconds(0.2f);
        yield return LookForUpdate();
    }

    /// <summary>
    /// Each pass prepares anew. It ends with a prepared config or with the choice to play what is
    /// installed; a retry leads back to Prepare.
    /// </summary>
    IEnumerator LookForUpdate() {
        while (true) {
            _cdnChecking = true;
            yield return AndroidQaCdnUpdates.Prepare();
            _cdnChecking = false;
            if (AndroidQaCdnUpdates.PreparedConfig != null) {
                // PlayInstalled leaves this setting true, and it doesn't belong to this component,
                // so it is cleared before an update can run.
                LauncherConfig.SkipUpdate = false;
                // StartUpdate returns at once and this routine ends; OnUpdated carries on from
                // there.
                if (AndroidQaCdnUpdates.HasServer) StartUpdate();
                else yield return LoadGameMainAb();     // nobody has anything newer
                yield break;
            }
            yield return Ask(UpdateResult);
            // Ask ends only with one of the two answers, so not using the installed content means
            // to try again.
            if (!_cdnUseInstalled) continue;
            yield return PlayInstalled();
            yield break;
        }
    }

    // Whatever is wrong with an update, she can play without.
    IEnumerator Ask(StartText fault) {
        (updateFault, _cdnUseInstalled, _cdnRetry, _cdnChoicePending) = (fault, AsksNobody, false, true);
        while (!_cdnUseInstalled && !_cdnRetry) yield return null;
        // With AsksNobody the loop above is passed without a frame in between, so the box is never
        // drawn.
        _cdnChoicePending = false;
    }

    IEnumerator PlayInstalled() {
        Log.Warning("[AndroidCdnUpdate] user chose installed content " + GameVersionProxy.LocalVersion());
        LauncherConfig.SkipUpdate = true;
        yield return LoadGameMainAb();
    }

    void StartUpdate() {
        LauncherConfig.UpdateBuildConfig("use_gm", "true");
        // Raised before Start, so that an answer that came while Start still runs would leave it
        // false at the end.
        isUpdating = true;
        new Tq5LauncherPipeline { CoroutineProxy = this }.Start(OnUpdated);
    }

    /// <summary>
    /// A skipped patch is looked at first and counts even without success. Success alone isn't
    /// enough while updates are enabled: if the installed version isn't the prepared one, the last
    /// branch offers the choice as after a failure.
    /// </summary>
    void OnUpdated(bool success, AbortPipelineErrorCode error) {
        isUpdating = false;
        LauncherDownloader.Instance.Uninit();           // also when it didn't come to its end
        StartPace.Hurry();
        if (LauncherPatchPipeline.LauncherPatchSkipped) {
            Log.Warning($"[AndroidCdnUpdate] user ignored the failed update ({error}), installed content {GameVersionProxy.LocalVersion()}");
            LauncherConfig.SkipUpdate = true;
            StartRoutine(LoadGameMainAb());
        } else if (success && (!LauncherConfig.EnableUpdate || AndroidQaCdnUpdates.IsPreparedVersionInstalled(GameVersionProxy.LocalVersion()))) {
            Log.Info("[AndroidCdnUpdate] APK144 content ready " + GameVersionProxy.LocalVersion());
            StartRoutine(LoadGameMainAb());
        } else StartRoutine(OfferInstalled(new("START_UPDATE_FAILED", error)));
    }

    /// <summary>
    /// Unlike a failed Prepare, a failed pipeline run also calls KeepInstalled before the installed
    /// content is played. A retry goes back to LookForUpdate, and so through Prepare again.
    /// </summary>
    IEnumerator OfferInstalled(StartText fault) {
        Log.Error("[AndroidCdnUpdate] " + fault);
        yield return Ask(fault);
        if (_cdnUseInstalled) AndroidQaCdnUpdates.KeepInstalled();
        yield return _cdnUseInstalled ? PlayInstalled() : LookForUpdate();
    }

    void Fail(StartText what, Action again) {
        (_cdnPipelineError, tryAgain) = (what, again);
        Log.Error("[AndroidCdnUpdate] " + what);
    }

    // ---- the main scene ----

    IEnumerator LoadGameMainAb() {
        // The callback is set before Init, so that no result is missed, and removes itself first,
        // so that it acts once. A retry closes the resources and runs this whole routine again,
        // which sets a new callback.
        var resources = NewResourceManager.Instance;
        resources.OnInitRetCallback = success => {
            resources.OnInitRetCallback = null;
            if (success) LoadSettings();
            else Fail(new StartText("START_UNREADABLE"), () => {
                resources.Uninit();
                StartRoutine(LoadGameMainAb());
            });
        };
        resources.Init();
        ContentBundles.OpenPatched();
        PatchTurn.Play();
        // The routine ends a frame later while loading goes on in callbacks, so whoever waits for
        // it doesn't wait for the scene.
        yield return null;
    }

    void LoadSettings() {
        ExpectShaders();
        NewResourceManager.Instance.AsyncLoadAsset(GfxConfig,
            static handle => UT_PrefabPoolManager.Instance.rdGfxConfig = handle.GetAsset<RD_GfxAssetConfig>(), LoadGroupTag.Top);
        NewResourceManager.Instance.AsyncLoadAsset(PipelineAsset, handle => {
            if (handle.GetAsset<RenderPipeline>() is { } pipeline) {
                RenderPipeline.Current = pipeline;
                Log.Info("[Tq5StartupProcess] URP Asset loaded and applied: " + pipeline.Name);
            } else Log.Error("[Tq5StartupProcess] Failed to load URP Asset: " + PipelineAsset);
            // Called from this callback so that the render pipeline is set before the scene is
            // asked for. A missing asset is only logged, and the scene is loaded all the same.
            LoadMainScene();
        }, LoadGroupTag.Top);
        VexaTMPEntrance.LoadMMapTMPData();
    }

    // What the game's first picture is drawn with is made while all else loads.
    static void ExpectShaders() {
        if (!Gpu.IsPresent || Asset.LoadBuiltIn<ShaderVariants>("Shader/Title") is not { } load) return;
        load.Completed += () => (load.Result as ShaderVariants)?.Expect();
    }

    /// <summary>
    /// The handle is disposed of only after an error. The retry repeats just this request, as the
    /// resources are already open.
    /// </summary>
    void LoadMainScene() => NewResourceManager.Instance.AsyncLoadAsset(MainScene, handle => {
        if (!handle.IsError) return;
        handle.Dispose();
        Fail(new StartText("START_NO_SCENE"), LoadMainScene);
    });

    // ---- what the player sees ----

    protected override void OnGui() {
        if (_cdnPipelineError != null) {
            int pressed = StartDialog.Draw(Title, _cdnPipelineError, "START_AGAIN", "START_QUIT");
            if (pressed == 1) {
                // Cleared before the call, because tryAgain may fail at once and set a new error,
                // which would otherwise be lost.
                _cdnPipelineError = null;
                tryAgain!();
            } else if (pressed == 2) App.Quit();
        } else if (_cdnChoicePending) {
            int pressed = StartDialog.Draw(Title, updateFault!, "START_RETRY_UPDATE", "START_USE_INSTALLED");
            // Added with |= so that a later draw without a press can't erase the answer before Ask
            // has read it.
            _cdnRetry |= pressed == 1;
            _cdnUseInstalled |= pressed == 2;
        } else if ((_cdnChecking || isUpdating && LauncherUIProxy.Handler == null) && Time.Real >= StartDialog.PatienceSeconds) {
            // Reached while checking, or while the pipeline runs without a panel of its own. The
            // -1 draws a moving block, since nobody knows how long it takes.
            var detail = isWaiting ? new StartText("START_OTHER_WINDOW") : new("START_INSTALLED", GameVersionProxy.LocalVersion());
            Tq5Startup.DrawContentProgress(new StartText("START_UPDATES").Shown, detail.Shown, -1, false);
        }
    }

    // Details are in the log.
    static StartText UpdateResult => AndroidQaCdnUpdates.LastResult switch {
        var result when result.Contains("rejected", StringComparison.Ordinal) => "START_SERVER_FAULT",
        var result when result.StartsWith("Content update", StringComparison.Ordinal) => "START_SERVER_AWAY",
        "base manifest unavailable" => "START_NO_MANIFEST",
        var result => result
    };

    static StartText Title => new("START_TITLE", App.Options.Product, GameVersionProxy.LocalVersion());
}
