using Vexmoor.Base;

namespace Client.Content;

/// <summary>
/// Requests that wait for their turn, made out of the files that somebody wants: urgent ones, others, and what comes in the background. Main thread.
/// </summary>
sealed class DownloadQueues {
    readonly Queue<DownloadQueue> _readyQueuesHigh = [], _readyQueuesLow = [], _backgroundQueues = [];
    int QueueIndex = 1;

    /// <summary>The next request that may run beside so many others. A few places are only for urgent ones, and one at least for the rest.</summary>
    public bool TryTake(int running, out DownloadQueue? next) {
        int most = DownloadConst.MaxConcurrentJobsDm, forOthers = Math.Max(most - DownloadConst.HighPriorityReservedSlots, 1);
        next = null;
        return running < most && _readyQueuesHigh.TryDequeue(out next)
            || running < forOthers && (_readyQueuesLow.TryDequeue(out next) || DownloadConst.SequenceDownloadEnabled && _backgroundQueues.TryDequeue(out next));
    }

    /// <summary>
    /// Makes requests: each large file has one of its own, neighbours in a package share one, and so do some that lie apart.
    /// </summary>
    public void OrganizeFilesByPriority(IReadOnlyList<PatchMeta> metas, string priorityTag) {
        foreach (var large in metas.Where(IsLarge)) Add(DownloadQueueType.LargeFile, [large], priorityTag);
        var apart = new List<List<PatchMeta>>();
        foreach (var package in metas.Where(static meta => !IsLarge(meta)).GroupBy(static meta => meta.PackageNameIndex)) {
            var run = new List<PatchMeta>();
            var alone = new List<PatchMeta>();
            foreach (var meta in package.OrderBy(static meta => meta.Offset)) {
                if (run.Count > 0 && unchecked(run[^1].Offset + run[^1].FileSize) != meta.Offset) Close();
                run.Add(meta);
            }
            Close();
            if (alone.Count > 0) apart.Add(alone);

            void Close() {
                if (run.Count > 1) Add(DownloadQueueType.ContinuousBlock, run, priorityTag); else alone.AddRange(run);
                run.Clear();
            }
        }
        var (type, most) = DownloadConst.EnableMultiRange ? (DownloadQueueType.MultiRange, DownloadConst.MaxMultiRangeCount)
            : (DownloadQueueType.SingleFile, 1);
        foreach (var alone in apart) foreach (var batch in alone.Chunk(most)) Add(type, batch, priorityTag);
    }

    static bool IsLarge(PatchMeta meta) => meta.FileSize >= (uint)DownloadConst.LargeFileThreshold;

    void Add(DownloadQueueType type, IReadOnlyCollection<PatchMeta> files, string priorityTag) {
        var queue = HObjectPool<DownloadQueue>.Pop();
        (queue.QueueId, queue.Type) = (QueueIndex++, type);
        queue.IsHigh = priorityTag == DownloadManager.PRIORITY_HIGH;
        queue.Files = ListPool<PatchMeta>.Pop(files.Count);
        queue.Files.AddRange(files);
        queue.PackageName = queue.Files[0].PackageName;
        (priorityTag switch {
            DownloadManager.PRIORITY_HIGH => _readyQueuesHigh,
            DownloadManager.PRIORITY_BACKGROUND => _backgroundQueues,
            _ => _readyQueuesLow
        }).Enqueue(queue);
    }

    /// <summary>Takes files out of every queue, and gives their records. Requests without a file left are gone.</summary>
    public List<PatchMeta> Remove(HashSet<string> fileNames) {
        var removed = new List<PatchMeta>();
        foreach (var waiting in new[] { _readyQueuesHigh, _readyQueuesLow, _backgroundQueues }) {
            for (int left = waiting.Count; left > 0; left--) {
                var queue = waiting.Dequeue();
                queue.Files!.RemoveAll(file => {
                    if (!fileNames.Contains(file.FileName)) return false;
                    removed.Add(file);
                    return true;
                });
                if (queue.Files.Count > 0) waiting.Enqueue(queue); else HObjectPool<DownloadQueue>.Push(queue);
            }
        }
        return removed;
    }

    public void Clear() {
        foreach (var waiting in new[] { _readyQueuesHigh, _readyQueuesLow, _backgroundQueues })
            while (waiting.TryDequeue(out var queue)) HObjectPool<DownloadQueue>.Push(queue);
    }
}
