/*
 * Shows the state of a content update: a line of text, a progress bar, and a box for errors. Init
 * reads the texts of the player's language once, and the OnShow methods look them up by key, so it
 * must run before them. Download numbers and the manifest's progress only set a target, towards
 * which OnUpdate moves the bar frame by frame. Parts of the layout may be missing, as all writing
 * goes through helpers that pass over what isn't there.
 */
using System.Globalization;
using System.Text;
using System.Text.Json;
using Client.Content;
using Client.Sdk;
using Engine;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;
using Vexmoor;
using ResourceManifest = Vexmoor.ZkAsset.ResourceManifest;

namespace Client.Game;

/// <summary>The texts of one state of the update, or of one of its errors.</summary>
public sealed class GameContentCell {
    /// <summary>
    /// The state line uses content, the box uses title and error. What a file leaves out stays
    /// empty.
    /// </summary>
    public string key = "", title = "", content = "", error = "", stage = "";
    /// <summary>None keeps what the button says.</summary>
    public string? leftbtn, rightbtn;
}

/// <summary>The texts of one language.</summary>
public sealed class GameUpdateContent {
    public List<GameContentCell> stageinfo = [];
}

/// <summary>What players see while content is updated: what is done, how far it is, and a box when something is wrong.</summary>
public sealed partial class UI_Sys_Login_RenewAnnouncementPanel : Component {
    /// <summary>
    /// The speeds are the share of the remaining way that the bar covers in a second, cut off at
    /// the whole way per frame. With frames of 0.02 seconds, 15 covers 0.3 of it and ManifestSpeed
    /// 0.006.
    /// </summary>
    const float NORMALSPEED = 15, ManifestSpeed = 0.3f, KB_TO_MB = 1024;

    static readonly Dictionary<string, string> updateContentDic = new() {
        ["chinesesimplified"] = "GameUpdateContent.json",
        ["chinesetraditional"] = "GameUpdateContent_zh_tw.json",
        ["english"] = "GameUpdateContent_en.json",
        ["indonesian"] = "GameUpdateContent_id.json",
        ["thai"] = "GameUpdateContent_th.json",
        ["korean"] = "GameUpdateContent_ko.json",
        ["vietnamese"] = "GameUpdateContent_vi.json"
    };

    [Stored] public SceneObject? loadingRoot, tipRoot;
    [Stored] public Label? tipsText, processText, downloadingSpeedText, sliderText, title, tipsContent, leftBtn, rightBtn, versionText;
    [Stored] public Slider? downloadingSlider;
    [Stored] public Button? cancleBtn, sureBtn;
    [Stored] public LineLayout? layout;

    /// <summary>
    /// sliderTarget is where the bar is going and sldierCurValue where it is, both from 0 to 1.
    /// </summary>
    float barSpeed = NORMALSPEED, sliderTarget, sldierCurValue;
    Action? onSureAction, onCancleAction;
    /// <summary>
    /// Null before Init and after OnDispose. Then no key is found, state texts go to the log and no
    /// box opens.
    /// </summary>
    Dictionary<string, GameContentCell>? cells;
    /// <summary>
    /// Held only while the manifest's progress is followed; OnUpdate reads it in each frame, as its
    /// value changes elsewhere.
    /// </summary>
    SharedFloat? m_InitManifestProgress;
    bool m_initManifestFinish;

    protected override void OnCreated() {
        if (cancleBtn.Alive()) {
            sureBtn?.Clicked.Add(OnSure);
            cancleBtn.Clicked.Add(() => onCancleAction.Tell());
        }
        // Stays off until the first download numbers are written.
        if (layout.Alive()) layout.Enabled = false;
        Write(versionText, $"release:{App.Options.Version}_{GameVersionProxy.LocalVersion()}");
        ResourceManifest.OnInitLoadProgress += OnManifestProgress;
    }

    /// <summary>
    /// The event is static and outlives the panel. Without this it would keep the destroyed panel
    /// and go on calling it.
    /// </summary>
    protected override void OnDestroyed() => ResourceManifest.OnInitLoadProgress -= OnManifestProgress;

    // ---- texts ----

    public void Init() {
        cells ??= ReadCells();
        // Clear also hides the loading part, so showing it must come after.
        Clear();
        Show(loadingRoot, true);
    }

    static Dictionary<string, GameContentCell> ReadCells() {
        var cells = new Dictionary<string, GameContentCell>();
        // A language that the table lacks gets the file that LauncherLanguage names.
        string file = updateContentDic.GetValueOrDefault(AppConst.DefaultLanguage) ?? LauncherLanguage.GetLanguageFileName();
        try {
            // FileNotFoundException is an IOException, so a missing file ends in the catch below
            // like a broken one: it is logged and no texts are there. The empty result is kept
            // until OnDispose, as Init reads only when cells is null.
            byte[] bytes = QorvSDKUtil.ReadBytesFromNative(file) ?? throw new FileNotFoundException($"{file} is missing or empty");
            // Of several cells with the same key the first one counts.
            foreach (var cell in Json.Read<GameUpdateContent>(Encoding.UTF8.GetString(bytes), file).stageinfo) cells.TryAdd(cell.key, cell);
        } catch (Exception e) when (e is JsonException or IOException or UnauthorizedAccessException) { GS_Debug.LogError(e.Message); }
        return cells;
    }

    /// <summary>Says what is being done.</summary>
    public void OnShowStateTips(string msgDataKey) {
        // An unknown key is only logged, and the label keeps its last text.
        if (cells?.GetValueOrDefault(msgDataKey) is not { } cell) {
            GS_Debug.Log(msgDataKey);
            return;
        }
        Write(tipsText, cell.content);
        Show(loadingRoot, true);
    }

    /// <summary>Shows a box with up to two buttons; false when there is no text for it.</summary>
    public bool OnShowErrorTips(string msgDataKey, bool showCancle, Action? onSureAction, Action? onCancleAction, params object?[]? param) {
        (this.onSureAction, this.onCancleAction) = (onSureAction, onCancleAction);
        Show(cancleBtn?.SceneObject, showCancle);
        Show(loadingRoot, false);
        // By now the actions are replaced and the loading part is hidden, even when no box can be
        // shown. The caller must handle false, since no button will call its actions.
        if (cells?.GetValueOrDefault(msgDataKey) is not { } cell) return false;
        Show(tipRoot, true);
        Write(title, cell.title);
        Write(tipsContent, param is { Length: > 0 } ? Filled(cell.error, param) : cell.error);
        if (cell.leftbtn != null) Write(leftBtn, cell.leftbtn);
        if (cell.rightbtn != null) Write(rightBtn, cell.rightbtn);
        return true;
    }

    /// <summary>The text as it is when its places don't fit the values.</summary>
    static string Filled(string text, object?[] values) {
        try { return string.Format(CultureInfo.InvariantCulture, text, values); }
        catch (FormatException e) {
            GS_Debug.LogWarning("{0}: {1}", text, e.Message);
            return text;
        }
    }

    void OnSure() {
        // Hidden before the action runs, so that a box which the action opens stays visible.
        Show(tipRoot, false);
        onSureAction.Tell();
    }

    // ---- progress ----

    /// <summary>Megabytes a second, and kilobytes.</summary>
    public void OnRefreshDownLoading(float speed, float downLoadSize, float totalSize) {
        downLoadSize = Math.Max(0.1f, downLoadSize);
        // An unknown total of 0 counts as done. 512 of 2048 KB give 0.25, shown as 25.0%.
        float ratio = totalSize > 0 ? Calc.Clamp(downLoadSize / totalSize, 0, 1) : 1;
        Write(sliderText, string.Create(CultureInfo.InvariantCulture, $"{ratio * 100:F1}%"));
        Write(processText, $"{FormatSize(downLoadSize, true)}/{FormatSize(totalSize, true)}");
        // The speed comes in megabytes but FormatSize takes kilobytes: 1.5 becomes 1536 and is
        // shown as 1.5MB/s.
        Write(downloadingSpeedText, FormatSize(speed * KB_TO_MB, true) + "/s");
        sliderTarget = ratio;
        if (layout.Alive()) layout.Enabled = true;
    }

    /// <summary>
    /// Changes to MB at 1024 KB. Without decimals the size is cut and not rounded, so 1023.9 gives
    /// 1023KB.
    /// </summary>
    internal static string FormatSize(float sizeInKB, bool showDecimal) {
        var (size, unit) = sizeInKB >= KB_TO_MB ? (sizeInKB / KB_TO_MB, "MB") : (sizeInKB, "KB");
        return FormattableString.Invariant(showDecimal ? (FormattableString)$"{size:F1}{unit}" : $"{MathF.Truncate(size):F0}{unit}");
    }

    public void OnVersionUpdateFinish() {
        // A bar that never moved stays empty; one that did runs on to its end while the numbers
        // vanish at once.
        if (sldierCurValue > 0) sliderTarget = 1;
        ClearProgress();
    }

    public void Clear() {
        Show(loadingRoot, false);
        Show(tipRoot, false);
        Write(tipsText, "");
        ClearProgress();
        // The bar must be set back by hand, because OnUpdate moves it only upwards.
        SetBar(0);
        (sliderTarget, barSpeed) = (0, NORMALSPEED);
    }

    /// <summary>The next <see cref="Init"/> reads the texts again.</summary>
    public void OnDispose() {
        Show(versionText?.SceneObject, false);
        (onSureAction, onCancleAction, cells) = (null, null, null);
    }

    void OnManifestProgress(SharedFloat progress) {
        // Starts again from 0 and creeps, since the manifest's progress follows whatever the bar
        // showed before.
        SetBar(0);
        barSpeed = ManifestSpeed;
        OnShowStateTips("ResManifestLoading");
        m_InitManifestProgress = progress;
        sliderTarget = Math.Min(progress.Get(), 1);
    }

    protected override void OnUpdate() {
        // Covers part of the gap, so the bar slows down near its target: from 0.2 to 0.6 at speed
        // 15 and 0.02 seconds it goes to 0.32. The clamp keeps a long frame from going past the
        // target.
        if (sliderTarget > sldierCurValue) SetBar(sldierCurValue + (sliderTarget - sldierCurValue) * Calc.Clamp(barSpeed * Time.Delta, 0, 1));
        if (m_InitManifestProgress == null || m_initManifestFinish) return;
        sliderTarget = m_InitManifestProgress.Get();
        if (sliderTarget < 1) return;
        // Jumps to the end, as the slow manifest speed would take long to close the gap, and then
        // stops following.
        SetBar(1);
        (m_initManifestFinish, m_InitManifestProgress) = (true, null);
    }

    /// <summary>
    /// The only place that changes sldierCurValue, so that field and slider stay equal.
    /// </summary>
    void SetBar(float value) {
        sldierCurValue = value;
        if (downloadingSlider.Alive()) downloadingSlider.Value = value;
    }

    void ClearProgress() {
        Write(processText, "");
        Write(downloadingSpeedText, "");
        Write(sliderText, "");
    }

    static void Write(Label? label, string text) { if (label.Alive()) label.Text = text; }
    static void Show(SceneObject? root, bool on) { if (root.Alive()) root.Active = on; }
}
