/*
 * Plays an update on the launcher's real panel without loading anything. Begin gives the panel a
 * new pipeline, whose first step, Look, counts files and asks for leave, and whose second, Fetch,
 * pretends to download. When the pipeline reports its end, Again waits two seconds and begins
 * anew. OnUpdate answers message boxes that stay open too long, so the round goes on by itself.
 */
using System.Collections;
using System.Globalization;
using Client.Content;
using Client.Game;
using Engine;
using Engine.Assets;
using Engine.Scenes;

namespace Client.Showcase;

/// <summary>Shows the launcher's screen what an update would: it asks before a large download, breaks off once, goes on, and begins anew.</summary>
public sealed class LauncherShowcase : Component {
    const float PatienceSeconds = 2.5f;

    /// <summary>
    /// Seconds for which the present message box has been open.
    /// </summary>
    float asked;

    protected override void OnCreated() {
        GameVersionProxy.SetImplementHandler(new GameVersion());            // as the launcher does
        // Holds for the whole launcher, so OnDestroyed turns it on again.
        LauncherUIProxy.AutoRelease = false;
        LauncherLanguage.Load();
        LauncherUIProxy.Handler = ((ObjectTemplate)LauncherAssetLoader.LoadAsset("LauncherUIPanel.prefab")!).Instantiate().Get<LauncherUIPanel>();
        Begin();
    }

    // Nobody may be there to answer.
    protected override void OnUpdate() {
        // Set back while no box is open, so that each one gets the full 2.5 s.
        if (LauncherUIProxy.Handler is not LauncherUIPanel { MsgBoxPanelGo: { Active: true } } panel) asked = 0;
        else if ((asked += Time.Delta) > PatienceSeconds) panel.OnOkClick();
    }

    void Begin() {
        // A new pipeline has new steps, so the download starts from nothing again.
        var update = new Update { CoroutineProxy = this };
        LauncherUIProxy.Handler!.Pipeline = update;
        // The end may be reported after this component is gone, and then no routine may start.
        update.Start((_, _) => { if (this.Alive()) StartRoutine(Again()); });
    }

    IEnumerator Again() {
        yield return Wait.Seconds(2);
        Begin();
    }

    protected override void OnDestroyed() {
        LauncherUIProxy.AutoRelease = true;
        LauncherUIProxy.Handler = null;
    }

    sealed class Update : LauncherPatchPipeline {
        public override BasePatchWorkFlow InitWorkFlow() {
            var head = new Look();
            head.Distributed(new Fetch());
            return head;
        }

        public override void OnPatchBegin() { }
    }

    sealed class Look() : BasePatchWorkFlow(nameof(Look)) {
        public override IEnumerator StartWorkInternal(PatchPipeline? pipeline) {
            pipeline!.OnSetVersion(1, 1, 1, 2);
            pipeline.OnLoadConfigWorkStart();
            yield return Wait.Seconds(0.5f);
            // 33 steps of one frame each, from 0 to 1280 files.
            for (int files = 0; files <= 1280; files += 40) {
                pipeline.OnSetUpdateProgress(files / 1280f, LauncherLanguage.Get("PATCH_ANALYZING_FILES"), Fill("PATCH_ANALYZING_PROGRESS", files, 1280));
                yield return null;
            }
            var answer = pipeline.OnMessageBoxMsg(Fill("PATCH_NOT_WIFI_TIPS", Fetch.Megabytes),
                [LauncherLanguage.Get("BTN_OK"), LauncherLanguage.Get("BTN_CANCEL")])!;
            while (!answer.IsDone) yield return null;
            // Declining ends the pipeline before anything is fetched.
            if (!answer.ChooseOk) pipeline.AbortPipeline();
        }
    }

    sealed class Fetch() : BasePatchWorkFlow(nameof(Fetch)) {
        public const float Megabytes = 96;
        const float Break = 0.62f;

        /// <summary>
        /// A field and not a local variable, so that this step, started again after the break, goes
        /// on from where it was.
        /// </summary>
        float loaded;

        public override IEnumerator StartWorkInternal(PatchPipeline? pipeline) {
            while (loaded < Megabytes) {
                // Swings between 9 and 19 megabytes a second.
                float speed = 14 + 5 * MathF.Sin(loaded * 0.1f), before = loaded;
                // Held at the full size, so that the loop ends and the bar does not run over.
                loaded = Math.Min(Megabytes, loaded + speed * Time.Delta);
                // Whole seconds, rounded down: 48 megabytes at 16 a second give 3.
                int left = (int)((Megabytes - loaded) / speed);
                pipeline!.OnSetUpdateProgress(loaded / Megabytes,
                    Fill("PATCH_PROGRESS_FORMAT", loaded, Megabytes),
                    Fill("PATCH_PROGRESS_FORMAT2S", speed.ToString("F2", CultureInfo.InvariantCulture), "MB", left));
                // True in the one frame that crosses 59.52 megabytes. On going on, before is
                // already past it, so the download does not break off again.
                if (before < Break * Megabytes && loaded >= Break * Megabytes) {
                    pipeline.AbortPipelineWithError(AbortPipelineErrorCode.PATCH_DOWNLOAD_FILE_ERROR);
                    yield break;
                }
                yield return null;
            }
            pipeline!.OnSetUpdateProgress(1, Fill("PATCH_PROGRESS_FORMAT", Megabytes, Megabytes), LauncherLanguage.Get("PATCH_DOWNLOAD_COMPLETE"));
        }
    }

    static string Fill(string key, params object[] values) => string.Format(CultureInfo.InvariantCulture, LauncherLanguage.Get(key), values);
}
