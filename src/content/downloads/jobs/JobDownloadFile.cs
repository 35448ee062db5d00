/*
 * Reads one answer front to back for a list of records, so these must be sorted by offset.
 * DownloadFileAsync passes over the files that are there, checks the disk, asks from the first
 * byte still missing, then lets SkipGap and Take use up the stream in turn until MoveNextFMeta
 * finds nothing more. The index into the list and the position in the package must move on
 * together, since the stream can't go back. False ends the attempt, and a later call passes over
 * the files that IsThere finds by then.
 */
using System.Net.Http.Headers;
using Vexmoor.Base;

namespace Client.Content;

/// <summary>
/// Fetches files of one package that lie one after another, in one request. What lies between them is passed over. The first one may
/// resume: then only what is still missing comes.
/// </summary>
public sealed partial class JobDownloadFile : JobDownload {
    /// <summary>
    /// Refilled for each file, so what it holds counts for one call of Take only.
    /// </summary>
    readonly List<DownloadMeta> current = [];

    /// <summary>The common limit for downloads counts for this one.</summary>
    public bool NetLimit = true;

    protected override async Task<bool> DownloadFileAsync(string url, List<DownloadMeta> files, CancellationToken stop) {
        int index = 0;
        if (m_kRemoteMeta.server != null && files is [{ FileSize: 0 } unknown] && !await FindLength(url, unknown, stop).ConfigureAwait(false)) return false;
        if (!MoveNextFMeta(files, ref index)) return true;
        if (!HasRoom(files.Skip(index))) return false;

        // With a twin nothing is taken up: one read from the file's first byte has to serve all
        // records in current.
        uint takenUp = HasTwin(files, index) ? 0 : TakeUp(files[index]);
        // The end is inclusive: offset 1000 and size 500 give 1499. Without a size the range stays
        // open.
        long position = (long)files[index].Offset + takenUp, end = m_kRemoteMeta.offset + m_kRemoteMeta.size - 1;
        long asked = System.Diagnostics.Stopwatch.GetTimestamp();
        using var response = await Ask(url, new RangeHeaderValue(position, m_kRemoteMeta.size >= 1 ? end : null), stop).ConfigureAwait(false);
        if (response == null) return false;
        long begin = BeginOf(response, position);
        // A server may begin at the start of the file instead. With offset 1000 and 200 bytes
        // taken up, 1200 was asked for; an answer from 1000 is accepted, and the file begins anew.
        if (begin == files[index].Offset) (position, takenUp) = (begin, 0);
        if (begin != position) {
            AssetLogger.ReleaseLogError($"{Tag} {m_kFileMeta?.FileName}: asked for the bytes from {position}, the server sends those from {begin}");
            return false;
        }
        using var readTimeout = CancellationTokenSource.CreateLinkedTokenSource(stop);
        readTimeout.CancelAfter(ReadTimeout);
        using var stream = await response.Content.ReadAsStreamAsync(readTimeout.Token).ConfigureAwait(false);
        ZkAsset.GlobalDownRateLimiter.Instance.SetDownRtt((long)System.Diagnostics.Stopwatch.GetElapsedTime(asked).TotalMilliseconds);

        do {
            var file = files[index];
            // After a file at 100 with 50 bytes the position is 150, so a next file at 180 leaves
            // a gap of 30. For the first file it is 0.
            if (!await SkipGap(stream, file.Offset + takenUp - position, readTimeout, stop).ConfigureAwait(false)) return false;
            current.Clear();
            current.Add(file);
            // Stops at the first record with another offset or size, so twins must be neighbours
            // in the list.
            for (int i = index + 1; i < files.Count && (files[i].Offset, files[i].FileSize) == (file.Offset, file.FileSize); i++)
                if (!IsThere(files[i])) current.Add(files[i]);
            if (!await Take(stream, current, NetLimit, readTimeout, stop, takenUp).ConfigureAwait(false)) return false;
            takenUp = 0;
            // The index still points at this file. MoveNextFMeta leaves it only if IsThere now
            // holds; otherwise the gap would be minus its size, and SkipGap would refuse.
            position = (long)file.Offset + file.FileSize;
        } while (MoveNextFMeta(files, ref index));
        return true;
    }

    // Equal files lie in a package once, and come together.
    static bool HasTwin(List<DownloadMeta> files, int index) =>
        index + 1 < files.Count && (files[index + 1].Offset, files[index + 1].FileSize) == (files[index].Offset, files[index].FileSize);

    // Some records don't know how long their file is. One that lies there tells it, if its bytes are known to be right, or no server says otherwise.
    async Task<bool> FindLength(string url, DownloadMeta file, CancellationToken stop) {
        var here = new FileInfo(file.GetLocalPersistentPath());
        // A missing file, or one too long for a uint, counts as 0.
        uint length = here is { Exists: true, Length: <= uint.MaxValue } ? (uint)here.Length : 0;
        // Two zero checksums mean that there is nothing to compare with.
        bool isSure = (file.Checksum1 | file.Checksum2) != 0;
        if (length > 0 && isSure && PatchMetaCalculateUtils.ValidateFile(here.FullName, length, file.Checksum1, file.Checksum2)) {
            file.FileSize = length;
            return true;
        }
        try {
            // A failed request is forgiven only for an unverifiable file that lies there, and not
            // after a stop. With a checksum the exception goes on to the caller.
            if (await AskLength(url, file, stop).ConfigureAwait(false)) return true;
        } catch (Exception e) when (length > 0 && !isSure && !stop.IsCancellationRequested
            && e is HttpRequestException or IOException or OperationCanceledException) {
            AssetLogger.ReleaseLogWarning($"{Tag} {file.FileName} stays as it is: {e.Message}");
        }
        // Here the server gave no length. An unverifiable file of 300 bytes keeps its 300; a file
        // that failed its checksum stays at 0, which means failure.
        if (!isSure) file.FileSize = length;
        return file.FileSize > 0;
    }

    async Task<bool> AskLength(string url, DownloadMeta file, CancellationToken stop) {
        using var response = await HttpRequestUtils.ReqDataAsync(url, null, stop).ConfigureAwait(false);
        // A refusal or a missing length becomes 0 and is logged below; the body isn't read here.
        long length = response.IsSuccessStatusCode ? response.Content.Headers.ContentLength ?? 0 : 0;
        if (length is > 0 and <= uint.MaxValue) file.FileSize = (uint)length;
        else AssetLogger.ReleaseLogError($"{Tag} {file.FileName}: the server doesn't tell its length ({response.StatusCode})");
        return file.FileSize > 0;
    }

    // For these files, with as much again left over.
    bool HasRoom(IEnumerable<DownloadMeta> files) {
        // Sizes count in full, even for a file that is partly there. The sum may pass 4 GB, hence
        // ulong.
        ulong total = 0;
        foreach (var file in files) total += file.FileSize;
        if (DiskSpaceUtils.IsEnoughDiskSpaceAvailable(total, total, false)) return true;
        AssetLogger.ReleaseLogError($"{Tag} Insufficient disk space for {m_kFileMeta?.FileName}, required: {total >> 20}MB");
        GiveUp(EDownloadError.InsufficientDisk);
        return false;
    }

    // The next file that has to be fetched.
    bool MoveNextFMeta(List<DownloadMeta> files, ref int index) {
        while (index < files.Count && IsThere(files[index])) index++;
        // Error messages take the file name from here; after the last file the old record stays.
        if (index < files.Count) m_kFileMeta = files[index];
        return index < files.Count;
    }

    async Task<bool> SkipGap(Stream stream, long gapSize, CancellationTokenSource readTimeout, CancellationToken stop) {
        if (gapSize == 0) return true;
        if (gapSize < 0) {
            AssetLogger.ReleaseLogError($"{Tag} {m_kFileMeta?.FileName} begins within the file before it");
            return false;
        }
        var gapBlock = await AllocateMemoryBlock(0, null, stop).ConfigureAwait(false);
        try {
            while (gapSize > 0) {
                // Never reads beyond the gap, or the first bytes of the next file would be lost.
                var gap = gapBlock.Data.AsMemory(0, (int)Math.Min(gapSize, gapBlock.Size));
                int count = await ReadWithTimeoutResetAsync(stream, gap, readTimeout).ConfigureAwait(false);
                if (count == 0) {
                    AssetLogger.ReleaseLogError($"{Tag} Unexpected end of stream while skipping gap");
                    return false;
                }
                gapSize -= count;
            }
            // The block only served as a scratch buffer and never goes to the writing thread, so
            // it is given back here on every way out.
            return true;
        } finally { RecycleBlock(gapBlock); }
    }

    public override partial void Renew();
    public override void RecycleToPool() => HObjectPool<JobDownloadFile>.Push(this);
}
