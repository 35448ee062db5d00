using Engine;
using Vexmoor.Base;

namespace Client.Content;

/// <summary>
/// Fetches single files that are missing on this device, at the moment they are needed. Collects what is asked for within a tenth of a second.
/// </summary>
public class OnDemandResManager : Singleton<OnDemandResManager> {
    const float BatchInterval = 0.1f;

    HashSet<string> _waitDownloadFiles = new(128), taken = new(128);
    readonly HashSet<string> _downloadingFiles = new(64);
    readonly Dictionary<string, Action<bool>?> _downloadCallbacks = new(64);
    float _batchTimer;

    /// <summary>The callback hears whether the file is here now. Several requests for one file share its download.</summary>
    public void RequestDownloadFile(string file, Action<bool>? callback) {
        if (!_downloadingFiles.Contains(file)) _waitDownloadFiles.Add(file);
        if (callback != null) _downloadCallbacks[file] = _downloadCallbacks.GetValueOrDefault(file) + callback;
    }

    public void Update(float deltaTime) {
        _batchTimer += deltaTime;
        if (_batchTimer < BatchInterval) return;
        _batchTimer = 0;
        if (_waitDownloadFiles.Count == 0) return;
        try { StartBatch(); } catch (Exception e) {
            AssetLogger.ReleaseLogError("OnDemandResManager Update Error: " + e.Message);
            _waitDownloadFiles.UnionWith(taken);        // they come with the next batch
            _downloadingFiles.ExceptWith(taken);
            taken.Clear();
        }
    }

    // A report may ask for the same file again: that goes into the next batch.
    void StartBatch() {
        (taken, _waitDownloadFiles) = (_waitDownloadFiles, taken);
        var records = ListPool<PatchMeta>.Pop(taken.Count);
        foreach (string file in taken) {
            if (DownloadManager.Instance.GetPatchMeta(file) is { } record) {
                _downloadingFiles.Add(record.FileName);
                records.Add(record);
            } else if (PatchedCache.Instance.IsFilePatched(file)) {
                AssetLogger.ReleaseLog("[OnDemandResManager] Already Downloaded: " + file);
                Report(file, true);
            } else {
                AssetLogger.ReleaseLogError("[OnDemandResManager] PatchMeta not found: " + file);
                Report(file, false);
            }
        }
        if (records.Count > 0) DownloadManager.Instance.StartDownload(records, OnFileCompleted, "HIGH");
        taken.Clear();
        ListPool<PatchMeta>.Push(records);
    }

    void OnFileCompleted(string file, int size, bool hasError) {
        _downloadingFiles.Remove(file);
        bool isHere = !hasError && PatchedCache.Instance.IsFilePatched(file);
        if (!isHere) AssetLogger.ReleaseLogError($"[OnDemandResManager] File {(hasError ? "download failed" : "not found after download")}: {file}");
        Report(file, isHere);
    }

    void Report(string file, bool success) {
        if (_downloadCallbacks.Remove(file, out var callbacks)) callbacks.Tell(success, $"[OnDemandResManager] Callback exception for {file}: ");
    }

    /// <summary>Stops the downloads. Nobody is called back.</summary>
    public override void Uninit() {
        if (_downloadingFiles.Count > 0) DownloadManager.Instance.StopDownloadFiles(_downloadingFiles);
        _waitDownloadFiles.Clear();
        _downloadingFiles.Clear();
        _downloadCallbacks.Clear();
        base.Uninit();
    }
}
