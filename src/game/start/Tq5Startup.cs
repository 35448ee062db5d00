/*
 * Checks the installed content and then makes the launcher. One routine repeats Start until it
 * reports no error, and destroys this object after that; an error is shown with a retry button and
 * the routine waits for it. Start reads the shipped digests, hands one to ContentVerifier, follows
 * its worker by polling, prepares the content root and loads the launcher from its bundle. The
 * steps set the fields through Show, and OnGui draws them with DrawContentProgress, which is
 * static because the launcher draws the same panel.
 */
using System.Collections;
using System.Globalization;
using Client.Content;
using Engine;
using Engine.Assets;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.Game;

/// <summary>Begins the program: has the installed content checked, and then loads the launcher.</summary>
public sealed class Tq5Startup : Component {
    public const string LAUNCHER_BUNDLE_NAME = "startup_bundle", LAUNCHER_PREFAB_PATH = "Assets/Scenes/Prefabs/Launcher.prefab";
    const long KiB = 1024, MiB = KiB * KiB, GiB = KiB * MiB;

    StartText? verificationProgress, verificationDetail;            // nothing is drawn without the first
    float verificationFraction = -1;                    // below 0 nobody knows
    /// <summary>
    /// The first is raised by the routine, the second by OnGui when the button is pressed.
    /// </summary>
    bool verificationRetryAvailable, verificationRetryRequested;
    bool isRepaired;                                    // something was wrong before

    protected override void OnCreated() {
        StartPace.Hurry();
        StartRoutine(InitializeRecoveryAndLoadPrefab());
    }

    /// <summary>
    /// An error is drawn at once, but mere progress only after the patience time, so that a quick
    /// start shows no panel.
    /// </summary>
    protected override void OnGui() {
        if (verificationProgress == null || !verificationRetryAvailable && Time.Real < StartDialog.PatienceSeconds) return;
        if (DrawContentProgress(verificationProgress.Shown, verificationDetail?.Shown, verificationFraction, verificationRetryAvailable))
            verificationRetryRequested = true;
    }

    /// <summary>
    /// Replaces the whole state, so what a step leaves out is reset and not kept from the step
    /// before.
    /// </summary>
    void Show(StartText progress, StartText? detail = null, float fraction = -1) {
        verificationProgress = progress;
        verificationDetail = detail;
        verificationFraction = fraction;
        verificationRetryAvailable = verificationRetryRequested = false;
    }

    // ---- the steps ----

    IEnumerator InitializeRecoveryAndLoadPrefab() {
        while (true) {
            // Fresh for each round, so an old error can't fail the next one. Start hands its error
            // to a callback because an iterator can't return it.
            StartText? error = null;
            yield return Start(text => error = text);
            if (error == null) {
                SceneObject.Destroy();
                yield break;
            }
            // Whatever is wrong, the player sees it and can try again.
            Show(error);
            // Must come after Show, which clears it.
            verificationRetryAvailable = true;
            StartPace.Calm();
            while (!verificationRetryRequested) yield return null;
            StartPace.Hurry();
            // Makes the next round open the bundles anew. It stays set for all rounds after that.
            isRepaired = true;
        }
    }

    /// <summary>
    /// Each failure calls fail once and ends the routine; coming to the end without that call means
    /// that the launcher exists.
    /// </summary>
    IEnumerator Start(Action<StartText> fail) {
        var content = RecoveryContentRoot.Find();
        Show("START_PREPARING");
        string tree = "", archive = "", readError = "";
        yield return RecoveryBootstrapReader.ReadText(Folders.Shipped, ContentTree.DigestFile, text => tree = text.Trim(), reason => readError = reason);
        yield return RecoveryBootstrapReader.ReadText(Folders.Shipped, ContentTree.ArchiveDigestFile,
            text => archive = text.Trim(), reason => readError = reason);
        // The texts begin empty, so a read that delivers nothing fails on its length too. Both
        // reads are made in any case, and readError keeps the later reason.
        if (readError.Length > 0 || tree.Length != 64 || archive.Length != 64) {
            Log.Error("[RodavadEzov QA] Native art digest unavailable: " + readError);
            fail(new StartText("START_NO_LIST"));
            yield break;
        }

        // Takes over a check begun ahead for the same root and digest, else begins one, and waits
        // for it up to 250 ms. A check that ends in that time skips the loop below. After a retry
        // a new check runs.
        ContentVerifier.startNative(content, tree);
        double nextLog = 0;
        while (ContentVerifier.status == "running") {
            string phase = ContentVerifier.phase;
            var (count, total, downloaded, bytes) = (ContentVerifier.count, ContentVerifier.total, ContentVerifier.downloaded, ContentVerifier.bytes);
            if (bytes >= 1) {
                long here = Math.Clamp(downloaded, 0, bytes);
                string rate = ContentVerifier.rateText;
                Show("START_CHECKING", BytesProgress(here, bytes) + (rate.Length > 0 ? "   " + rate : ""), (float)here / bytes);
            } else if (total >= 1 && phase == "Verifying game files") {
                // The total stays 0 while the worker compares the files with its proof, and the
                // last branch shows no number. In a full check, 300 of 1200 files give a fraction
                // of 0.25.
                int here = Math.Clamp(count, 0, total);
                Show("START_CHECKING", new("START_CHECKED", here, total), (float)here / total);
            } else Show("START_CHECKING");
            if (Time.Real >= nextLog) {
                Log.Info($"[RodavadEzov QA] {phase} bytes={downloaded}/{bytes} files={count}/{total}");
                nextLog = Time.Real + 15;
            }
            // The text is renewed every half second, but the status is looked at in every frame,
            // so the end of the check is noticed without that delay.
            for (double next = Time.Real + 0.5; ContentVerifier.status == "running" && Time.Real < next;) yield return null;
        }
        string status = ContentVerifier.status;
        Log.Info("[RodavadEzov QA] verify " + BaseContentHealth.DecisionLine());
        if (status != "complete") {
            Log.Error($"[RodavadEzov QA] {status}: {ContentVerifier.fault}");
            // The error is already a finished sentence in the player's language. It becomes a
            // StartText without parts, which shows its key as it is when no words are found for
            // it; the log gets the English one.
            fail(ContentVerifier.error);
            yield break;
        }

        Show("START_BEGINS");
        if (isRepaired) ContentBundles.OpenAnew();
        RecoveryContentRoot? root = null;
        string reason = "unknown_error";
        yield return RecoveryAndroidRuntimeBootstrap.Initialize(content, found => root = found, why => reason = why);
        // Only the found callback sets the root, so null means failure, even if no reason was
        // given.
        if (root == null) {
            Log.Error("[RecoveryAndroid] bootstrap failed: " + reason);
            fail(new StartText("START_UNUSABLE", reason));
            yield break;
        }
        var evidence = root.CreateRuntimeEvidence();
        Log.Info($"[RecoveryAndroid] bootstrap complete layout={evidence.layout_version} "
            + $"contentSha256={evidence.content_sha256} stagingMode={evidence.staging_mode}");
        // Hides this panel before the launcher exists. If the launcher can't be made, the routine
        // shows the error in it again.
        verificationProgress = null;
        if (!LoadPrefab()) fail(new StartText("START_NO_LAUNCHER"));
    }

    /// <summary>Makes the launcher; false, with an error in the log, when it isn't there.</summary>
    internal static bool LoadPrefab() {
        // The folder is the top byte padded to two digits, but the file name drops leading zeros:
        // key 0x0123456789abcdef gives 01/123456789abcdef.bundle.
        string path = Path.Combine(RuntimeConst.VFSPath, GenHashFileName(GetLowerHashCode(LAUNCHER_BUNDLE_NAME)));
        if (Bundle.Open(path) is not { } bundle) {
            Log.Error($"[Tq5Startup] Launcher bundle not found at: {path}");
            return false;
        }
        // Inside the bundle the key is made from the file name alone, without its folders, and
        // written in hexadecimal.
        var launcher = bundle.Load<ObjectTemplate>(GetLowerHashCode(Path.GetFileName(LAUNCHER_PREFAB_PATH)).ToString("x", CultureInfo.InvariantCulture));
        if (launcher == null) Log.Error("[Tq5Startup] Launcher prefab not found in bundle");
        else launcher.Instantiate();
        bundle.Unload(false);
        return launcher != null;
    }

    /// <summary>The 64-bit key of a name, by which all content files go.</summary>
    public static ulong GetLowerHashCode(string text) => MurmurHash.GetLowerHashCode(text);

    /// <summary>The file of a bundle: its key, in the folder of its first two digits.</summary>
    public static string GenHashFileName(ulong key) => string.Create(CultureInfo.InvariantCulture, $"{key >> 56:x2}/{key:x}.bundle");

    // ---- the panel, which the launcher shows too ----

    public static string BytesProgress(long done, long total) => FormattableString.Invariant(total switch {
        >= GiB => $"{(double)done / GiB:N2} / {(double)total / GiB:N2} GiB",
        < MiB => $"{done:N0} / {total:N0} bytes",
        _ => $"{(double)done / MiB:N1} / {(double)total / MiB:N1} MiB"
    });

    /// <summary>Draws what is being done, and how far it is; a fraction below 0 is unknown. True when the retry button was pressed.</summary>
    public static bool DrawContentProgress(string phase, string? detail, float fraction, bool retry) {
        // An empty safe area would make the scale 0 and the panel invisible, so the whole screen
        // is used then.
        var area = Screen.SafeArea is { Width: > 0, Height: > 0 } safe ? safe : new Rect(0, 0, Screen.Width, Screen.Height);
        // All sizes below are for an area of 800 by 430 and multiplied by this. At 1600 by 900 it
        // is 2, as the width is the tighter side.
        float s = Math.Min(area.Width / 800, area.Height / 430);
        var style = new GuiStyle(GuiStyle.Label) {
            Align = Align.MiddleLeft, FontSize = MathF.Round(22 * s), Bold = true, Wrap = true, Normal = { Text = Colour.White }
        };
        float width = 640 * s, inner = width - 44 * s;
        // With a retry button the panel grows with the wrapped message; the 81 are a gap of 12,
        // the button of 47 and a margin of 22.
        float text = retry ? Math.Max(79 * s, Gui.HeightOf(phase, style, inner)) : 42 * s, height = retry ? text + 81 * s : 114 * s;
        var panel = new Rect(area.X + area.Width / 2 - width / 2, Screen.Height - area.Y - height - 24 * s, width, height);
        StartDialog.Fill(panel, new(0.055f, 0.067f, 0.09f, 0.95f));

        float x = panel.X + 22 * s, y = panel.Y;
        // Leaves 80 at the right for the percentage when there is one.
        float headline = retry || fraction < 0 ? inner : inner - 80 * s;
        Gui.Label(new Rect(x, y + 8 * s, headline, text), phase, style);
        if (retry && StartDialog.DrawQuit(panel, s)) App.Quit();
        // With a retry the panel ends here: neither the bar nor the detail is drawn.
        if (retry) {
            var again = new Rect(x, y + text + 12 * s, inner, 47 * s);
            return Gui.Button(again, new StartText("START_RETRY").Shown, StartDialog.Button(MathF.Round(19 * s), isFirst: true));
        }

        var bar = new Rect(x, y + 55 * s, inner, 10 * s);
        StartDialog.Fill(bar, new(0.3f, 0.33f, 0.38f, 1));
        var fill = new Colour(0.99f, 0.78f, 0.36f, 1);
        if (fraction >= 0) {
            fraction = Math.Min(1, fraction);
            // Rounded down, so 0.999 shows 99% and 100% appears only at the end.
            Gui.Label(new Rect(x + headline, y + 8 * s, inner - headline, 42 * s),
                $"{(int)MathF.Floor(fraction * 100)}%", new(style) { Align = Align.MiddleRight });
            if (fraction > 0) StartDialog.Fill(bar with { Width = fraction * inner }, fill);
        } else {
            // t runs from 0 to 2 in about 3 seconds. The block is at the left end at 0, at the
            // right end at 1, and back again at 2.
            float block = 0.2f * inner, t = (float)(Time.Real * 0.65 % 2);
            StartDialog.Fill(bar with { X = x + (inner - block) * (1 - Math.Abs(t - 1)), Width = block }, fill);
        }
        Gui.Label(new Rect(x, y + 70 * s, inner, 34 * s), detail ?? "", new(style) { FontSize = MathF.Round(17 * s), Bold = false });
        return false;
    }
}
