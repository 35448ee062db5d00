/*
 * Holds the sectors that are still on their way and listens to each until it completes or unloads;
 * when none is left, the mark completes and calls OnComplete. AddSectors fills the set, and the
 * sector callbacks empty it through CheckComplete. Dispose stops the listening without completing.
 * The newest mark is also kept in a static field until it ends, so that the wait report can name
 * what is pending.
 */
using System.Globalization;
using System.Text;
using Engine;
using Engine.Graphics;
using ZkQS;

namespace Client.Stage;

/// <summary>Waits until a set of sectors is whole. One that goes before it is there counts as done.</summary>
public sealed class LevelStreamingLoadingMark : IDisposable {
    const float ReportSeconds = 30;
    /// <summary>
    /// Fixed text that the config probe prints; no code is switched by it here.
    /// </summary>
    const string Defines = "TQ5_RECOVERY_TEST54,TQ5_RODAVADEZOV_ANDROID_QA,TQ5_RECOVERY_ANDROID,TQ5_RECOVERY_RECONSTRUCTED_LUA,USE_NEW_LOADER,";

    static LevelStreamingLoadingMark? s_current;
    static double s_nextReport;

    readonly HashSet<LevelStreamingSectorLoader> _sectorLoaders = [];
    /// <summary>
    /// Starts at -1 so that a first count of zero is logged too.
    /// </summary>
    int _lastLoggedPending = -1;

    public LevelStreamingLoadingMark() => s_current = this;

    public bool IsComplete { get; private set; }
    public bool IsDisposed { get; private set; }
    public event Action? OnComplete;

    public void AddSectors(List<LevelStreamingSectorLoader> loaders) {
        foreach (var loader in loaders) {
            // A sector that is already loaded needs no waiting. Add returns false for one that is
            // listed twice, so each is listened to only once.
            if (loader.IsLoaded || !_sectorLoaders.Add(loader)) continue;
            loader.OnComplete += OnSectorLoaderComplete;
            loader.OnUnload += OnSectorLoaderUnloaded;
        }
        // Checked only after the loop, so the mark can't complete between two sectors. If nothing
        // is pending it completes within this call, so OnComplete needs its listeners beforehand.
        CheckComplete();
    }

    void OnSectorLoaderUnloaded(LevelStreamingSectorLoader loader) => OnSectorLoaderComplete(loader);

    void OnSectorLoaderComplete(LevelStreamingSectorLoader loader) {
        // Dispose has emptied the set, so going on would log an error and then complete a disposed
        // mark.
        if (IsDisposed) return;                         // by who heard of this sector first
        // Both events are dropped at the first one heard, so a sector that loads and later unloads
        // counts once.
        if (_sectorLoaders.Remove(loader)) Forget(loader);
        else StreamingLog.Log("Invalidate sector loader callback", LogLevel.Error);
        CheckComplete();
    }

    void Forget(LevelStreamingSectorLoader loader) {
        loader.OnComplete -= OnSectorLoaderComplete;
        loader.OnUnload -= OnSectorLoaderUnloaded;
    }

    void CheckComplete() {
        if (WSDiag.Enabled && _lastLoggedPending != _sectorLoaders.Count) {
            _lastLoggedPending = _sectorLoaders.Count;
            string first = string.Join(",", _sectorLoaders.Take(3).Select(static loader => loader.SectorIndex));
            WSDiag.Log($"mark pending={_sectorLoaders.Count} complete={WSDiag.YN(IsComplete)} first=[{first}]");
        }
        if (IsComplete || _sectorLoaders.Count > 0) return;
        // Set before the callback runs, so a check that comes from within it returns early and
        // OnComplete isn't called twice.
        IsComplete = true;
        End();
        if (OnComplete is { } callback) WorldStreamFacade.Instance.WhileBusy(callback);
        StreamingLog.Log("Sector加载完成 complete", LogLevel.Debug, true);
        RodavadEzovConfigProbe("complete");
    }

    /// <summary>Nobody hears of it any more.</summary>
    public void Dispose() {
        // Forget leaves the set itself alone, so it can be walked here and cleared afterwards.
        foreach (var loader in _sectorLoaders) Forget(loader);
        _sectorLoaders.Clear();
        IsDisposed = true;
        End();
    }

    // Its listeners must not live on.
    void End() { if (s_current == this) s_current = null; }

    // ---- for the log ----

    /// <summary>What the newest mark still waits for, every 30 seconds.</summary>
    public static void RodavadEzovReportWait() {
        // The next time is shared by all marks: after a report at 100 seconds, a newer mark is not
        // reported before 130 either.
        if (s_current is not { IsComplete: false, IsDisposed: false } mark || Time.Real < s_nextReport) return;
        s_nextReport = Time.Real + ReportSeconds;
        var text = new StringBuilder($"[RodavadEzovStreamWait] pending={mark._sectorLoaders.Count}");
        foreach (var loader in mark._sectorLoaders)
            text.Append($" sector={loader.SectorIndex} prefabLoaded={loader.SectorLoaded} subsceneLoaded={loader.SubsceneLoaded} inRange={loader.InRange};");
        Log.Info(text.ToString());
    }

    /// <summary>How pictures are made just now.</summary>
    public static void RodavadEzovConfigProbe(string stage) {
        var (pipeline, environment) = (RenderPipeline.Current, SceneEnvironment.Current);
        var level = QS_DevicesLevel.Graded?.GetQualityLevel() ?? QualityGradeType.None;
        string keywords = string.Concat(ShaderValues.Global.Keywords.Select(static keyword => keyword + ","));
        // Invariant culture keeps the decimal point the same everywhere. Colour space, lodBias,
        // mipLimit and skinWeights are fixed words, not measured; shadows and msaa follow
        // Gpu.SaveWork.
        Log.Info(string.Create(CultureInfo.InvariantCulture,
            $"[RodavadEzovConfigProbe] stage={stage} t={Time.Real:F3} renderScale={pipeline.Scale} quality={(int)level}/{level}"
            + $" colorSpace=Linear globalMaximumLOD={QS_RenderLevel.ShaderDetail} lodBias=1 mipLimit=0"
            + $" shadows={(Gpu.SaveWork ? "Disable" : "All")} shadowDistance={pipeline.ShadowDistance} msaa={(Gpu.SaveWork ? 1 : 4)}"
            + $" skinWeights=FourBones pipeline={pipeline.Name} gfx={App.Device.GraphicsName} screen={Screen.Width}x{Screen.Height}"
            + $" fog={environment.Fog} ambient={environment.SkyColour} dxt5={Gpu.Supports(TextureFormat.Bc3)}"
            + $" defines={Defines} keywords={keywords}"));
    }
}
