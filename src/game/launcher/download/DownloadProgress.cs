/*
 * Turns the byte counts of a run into the bar, the texts and the reports of the pipeline. Each
 * Update takes one count and uses it for all three, renewing the speed before the text that shows
 * it. Complete sends the last report that is due and fills the bar.
 */
using System.Globalization;
using Engine;
using ZkAsset;

namespace Client.Game;

/// <summary>What the player sees of a download, and what is reported of it on the way.</summary>
sealed class DownloadProgress(PatchPipeline pipeline, DownloadRun run) {
    const float KiB = 1024, MiB = KiB * KiB;
    /// <summary>
    /// 999 hours, 59 minutes and 59 seconds; it also serves as the time left while the speed is 0.
    /// </summary>
    const ulong LongestSeconds = 3_599_999;

    double _lastSpeedUpdateTime = Time.Real;
    ulong _lastDownloadedSize, _downloadSpeedSmooth, _lastReportSize;
    long _lastReportTime = Now;
    int _lastReportPercent;

    /// <summary>
    /// The limiter's total doesn't begin with this run, so what it held at the start is taken off.
    /// </summary>
    readonly long before = GlobalDownRateLimiter.Instance.GetTotalDownloadedBytes();

    static long Now => DateTimeOffset.UtcNow.ToUnixTimeMilliseconds();

    // Also of files that aren't whole yet. What has to come again counts again, but never as more than there is.
    ulong Done => Math.Max(run.Downloaded, Math.Min(run.Size, (ulong)(GlobalDownRateLimiter.Instance.GetTotalDownloadedBytes() - before)));

    /// <summary>Once a frame.</summary>
    public void Update() {
        ulong done = Done;
        UpdateSpeed(done);
        pipeline.OnSetUpdateProgress(run.Size == 0 ? 0 : Math.Min(1, (float)done / run.Size), Sizes(done), SpeedText(done));
        Report(done);
    }

    public void Complete() {
        Report(run.Downloaded);
        pipeline.OnSetUpdateProgress(1, Sizes(run.Size), LauncherLanguage.Get("PATCH_DOWNLOAD_COMPLETE"));
    }

    // ---- texts ----

    string Sizes(ulong done) => run.Size == 0 ? "" : Fill("PATCH_PROGRESS_FORMAT", done / MiB, run.Size / MiB);

    void UpdateSpeed(ulong done) {
        double elapsed = Time.Real - _lastSpeedUpdateTime;
        if (elapsed < 1) return;
        ulong speed = (ulong)((done - _lastDownloadedSize) / elapsed);
        // A new speed counts half: 4000 and then 2000 give 3000. After 0 it is taken as it is, so
        // the first figure isn't halved.
        _downloadSpeedSmooth = _downloadSpeedSmooth == 0 ? speed : (_downloadSpeedSmooth + speed) / 2;
        (_lastSpeedUpdateTime, _lastDownloadedSize) = (Time.Real, done);
    }

    string SpeedText(ulong done) {
        var (speed, unit) = _downloadSpeedSmooth < MiB ? (_downloadSpeedSmooth / KiB, "KB") : (_downloadSpeedSmooth / MiB, "MB");
        string number = speed.ToString("F2", CultureInfo.InvariantCulture);
        // Limiting done to the size keeps the unsigned subtraction from wrapping round to a huge
        // number.
        ulong left = _downloadSpeedSmooth == 0 ? LongestSeconds : Math.Min(LongestSeconds, (run.Size - Math.Min(done, run.Size)) / _downloadSpeedSmooth);
        // 125 seconds show as 2 and 5, 45 as seconds alone; from an hour on, only the speed is
        // filled in.
        return left > 3599 ? Fill("PATCH_PROGRESS_FORMAT2H", number, unit)
            : left < 60 ? Fill("PATCH_PROGRESS_FORMAT2S", number, unit, left)
            : Fill("PATCH_PROGRESS_FORMAT2M", number, unit, left / 60, left % 60);
    }

    internal static string Fill(string key, params object[] values) => string.Format(CultureInfo.InvariantCulture, LauncherLanguage.Get(key), values);

    // ---- reports: one for each tenth ----

    void Report(ulong done) {
        int percent = run.Size == 0 ? 0 : (int)(done * 100 / run.Size), tenth = percent / 10;
        // A jump from 8 to 34 percent sends one report, for 30, and the next is due at 40. An
        // empty run stays at 0 and sends none.
        if (percent < _lastReportPercent + 10) return;
        long now = Now, elapsed = now - _lastReportTime;
        // Bytes a second, from milliseconds. The wall clock can stand still or go back, which
        // gives 0 here.
        long speed = elapsed < 1 ? 0 : (long)(done - _lastReportSize) * 1000 / elapsed;
        // The codes of the ten steps must follow one another: tenth 3 is the first code plus 2.
        if (tenth is >= 1 and <= 10)
            pipeline.ReportActionData(ReportActionDefine.game_patch_down_percent_10 + tenth - 1, new() { ["download_speed"] = speed, ["duration"] = elapsed });
        (_lastReportSize, _lastReportTime, _lastReportPercent) = (done, now, tenth * 10);
    }
}
