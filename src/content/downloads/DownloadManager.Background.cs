/*
 * Keeps a queue of content files that can wait and hands it to StartDownload in small batches.
 * LoadDownloadSequence fills the queue and StartBackgroundDownload turns the feeding on.
 * FillBackgroundQueue adds up elapsed time, so it has to be called over and over, and starts a
 * batch about once a second. OnBackgroundComplete puts failed files back and makes the next batch
 * wait.
 */
using Engine;
using ZkAsset;

namespace Client.Content;

// What comes by and by while nothing more urgent is wanted.
public partial class DownloadManager {
    const string SequenceName = "downloadSequence.data";
    const ushort LaterContent = 999;
    const float _backgroundCheckInterval = 1, FirstPause = 30, LongestPause = 600;        // seconds

    readonly Queue<int> _downloadSequence = [];
    readonly HashSet<int> _downloadSet = [];            // never twice
    /// <summary>
    /// The timer counts up to the check interval and is below zero while a pause after a failure
    /// runs.
    /// </summary>
    float _backgroundCheckTimer, pause = FirstPause;

    // In the order that the content gives, then what it has put off.
    void LoadDownloadSequence(PatchMetaContainer container) {
        if (AssetMetaMapper.Instance.GetAssetMeta(SequenceName, false) != null) {
            var data = LoadBytesUtils.LoadDataFromByHash(MurmurHash.GetLowerHashCode(SequenceName));
            if (!data.IsNull()) {
                using (var reader = new PtrBufferReader(data)) {
                    uint count = reader.ReadUInt32();
                    // Each name takes at least the two bytes of its length, so 100 bytes hold 50
                    // names at most; with a larger count none is taken.
                    if (count > data.length / sizeof(ushort)) AssetLogger.ReleaseLogError($"[LoadDownloadSequence] {SequenceName} can't hold {count} names");
                    else for (; count > 0 && reader.GetPtrOffset() < data.length; count--) Consider(FileNameCache.GetOrRegisterIndex(reader.ReadAscii()));
                }
                // Only after the reader is disposed, as the keys of its string cache point into
                // this block.
                LoadBytesUtils.ReleaseUnmanagedView(ref data);
            }
        }
        foreach (var (index, summary) in container.PathMetaSummaries) if (summary.DynamicId == LaterContent) Consider(index);
        foreach (var (index, meta) in container.PatchMetas) if (meta.DynamicId == LaterContent) Consider(index);

        void Consider(int index) {
            if (index > 0 && _downloadSet.Add(index) && !LauncherUtils.IsFilePatched(FileNameCache.GetFileName(index))) _downloadSequence.Enqueue(index);
        }
    }

    void ClearDownloadSequence() {
        _downloadSequence.Clear();
        // Without this, a later load would turn down the names queued before.
        _downloadSet.Clear();
        pause = FirstPause;
    }

    // Also what is on its way, which may fail and have to come again.
    bool IsBackgroundDone => _downloadSequence.Count == 0 && !_fileDownloadJobs.Values.Any(static file => file.IsBackground);

    public void StartBackgroundDownload() {
        if (IsBackgroundDone) {
            AssetLogger.ReleaseLogWarning("[DownloadManager] Download sequence is empty, cannot start background download");
            return;
        }
        DownloadConst.SequenceDownloadEnabled = true;
        _backgroundCheckTimer = 0;
        AssetLogger.ReleaseLog($"[DownloadManager] Started background download with {_downloadSequence.Count} files");
    }

    /// <summary>What is on its way still comes.</summary>
    public void StopBackgroundDownload() => DownloadConst.SequenceDownloadEnabled = false;

    // Nobody would ask for it again. A server that can't be reached is left alone for a while.
    void OnBackgroundComplete(string fileName, EDownloadError error) {
        if (error == EDownloadError.NoError) pause = FirstPause;
        if (error is not (EDownloadError.RetryFailed or EDownloadError.MergeError)) return;
        // Straight into the queue, since _downloadSet still holds the name and Consider would
        // refuse it.
        _downloadSequence.Enqueue(FileNameCache.GetOrRegisterIndex(fileName));
        // A pause is running already, so files that fail together lengthen it only once.
        if (_backgroundCheckTimer < 0) return;
        // The timer climbs from here to the check interval: the first failure holds batches back
        // about 31 seconds, and later pauses are 60, 120, 240, 480 and 600 unless a file succeeds
        // in between.
        _backgroundCheckTimer = -pause;
        pause = Math.Min(2 * pause, LongestPause);
    }

    void FillBackgroundQueue() {
        if (!DownloadConst.SequenceDownloadEnabled || (_backgroundCheckTimer += Time.RealDelta) < _backgroundCheckInterval) return;
        _backgroundCheckTimer = 0;
        var batch = new List<PatchMeta>();
        while (batch.Count < DownloadConst.BackgroundBatchSize && _downloadSequence.TryDequeue(out int index)) {
            string name = FileNameCache.GetFileName(index)!;
            // Either may have come true since the name was queued; such names leave the queue
            // without counting towards the batch.
            if (LauncherUtils.IsFilePatched(name) || _fileDownloadJobs.ContainsKey(name)) continue;
            if (GetPatchMeta(name) is { } meta) batch.Add(meta);
            else AssetLogger.ReleaseLogWarning("[BackgroundDownload] PatchMeta not found: " + name);
        }
        if (batch.Count > 0) StartDownload(batch, null, PRIORITY_BACKGROUND);
        if (!IsBackgroundDone) return;
        AssetLogger.ReleaseLog("[BackgroundDownload] All files in download sequence have been queued and completed");
        DownloadConst.SequenceDownloadEnabled = false;
    }
}
