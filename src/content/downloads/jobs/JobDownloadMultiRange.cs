/*
 * Groups the missing records by their byte range, asks for all ranges at once and gives each
 * arriving part to the records that wait for it. DownloadFileAsync fills kDownLoadDic; a single
 * range is taken straight from the body, while several go through a MultipartStream to
 * ProcessMultipartStream. Each part that arrives removes its entry, so an empty dictionary means
 * that everything has come.
 */
using System.Net.Http.Headers;
using Vexmoor.Base;

namespace Client.Content;

/// <summary>Fetches files that lie apart in one package, in one request for all their ranges. The server sends them as parts, in any order.</summary>
public sealed partial class JobDownloadMultiRange : JobDownload {
    /// <summary>What was asked for and has not come, by range. Several records may want the same bytes.</summary>
    readonly Dictionary<(long From, long To), List<DownloadMeta>> kDownLoadDic = new(64);

    protected override async Task<bool> DownloadFileAsync(string url, List<DownloadMeta> files, CancellationToken stop) {
        // An attempt that failed may have left entries behind.
        kDownLoadDic.Clear();
        foreach (var file in files) {
            if (IsThere(file)) continue;
            // Both ends are inclusive, as in the Content-Range of a part: offset 100 and size 50
            // give 100 to 149. The key must match that header exactly.
            var range = (file.Offset, (long)file.Offset + file.FileSize - 1);
            if (kDownLoadDic.TryGetValue(range, out var same)) same.Add(file);
            else kDownLoadDic.Add(range, [file]);
        }
        if (kDownLoadDic.Count == 0) return true;
        m_kFileMeta = kDownLoadDic.First().Value[0];

        var ranges = new RangeHeaderValue();
        foreach (var (from, to) in kDownLoadDic.Keys) ranges.Ranges.Add(new RangeItemHeaderValue(from, to));
        using var response = await Ask(url, ranges, stop).ConfigureAwait(false);
        if (response == null) return false;
        // A single range comes without part heads, so its beginning has to be checked here. With
        // several, the lookup by range does that.
        if (kDownLoadDic.Count == 1 && BeginOf(response, m_kFileMeta.Offset) != m_kFileMeta.Offset) {
            AssetLogger.ReleaseLogError($"{Tag} {m_kFileMeta.FileName}: the server sends another range");
            return false;
        }
        using var readTimeout = CancellationTokenSource.CreateLinkedTokenSource(stop);
        readTimeout.CancelAfter(ReadTimeout);
        using var stream = await response.Content.ReadAsStreamAsync(readTimeout.Token).ConfigureAwait(false);
        if (kDownLoadDic.Count == 1) return await Take(stream, kDownLoadDic.First().Value, false, readTimeout, stop).ConfigureAwait(false);

        string type = response.Content.Headers.TryGetValues("Content-Type", out var values) ? values.First() : "";
        int boundary = type.IndexOf("boundary=", StringComparison.Ordinal);
        if (boundary >= 0 && type.StartsWith("multipart/byteranges", StringComparison.Ordinal)) {
            // A header ending in "boundary=abc" gives the line "--abc", which stands before each
            // part.
            var parts = new MultipartStream(stream, "--" + type[(boundary + "boundary=".Length)..].Trim(), ReadTimeout);
            return await ProcessMultipartStream(parts, readTimeout, stop).ConfigureAwait(false);
        }
        AssetLogger.ReleaseLogError($"{Tag} Multi-range request ({kDownLoadDic.Count} ranges) but no boundary found, ContentType: {type}");
        return false;
    }

    // A part with wrong bytes is asked for again; the parts after it are taken all the same.
    async Task<bool> ProcessMultipartStream(MultipartStream body, CancellationTokenSource readTimeout, CancellationToken stop) {
        bool isRight = true;
        // Ends with the last range wanted; whatever the body holds after it isn't read.
        while (kDownLoadDic.Count > 0) {
            if (await body.NextPart(readTimeout).ConfigureAwait(false) is not { } range) {
                AssetLogger.ReleaseLogError($"{Tag} {body.Fault}");
                return false;
            }
            // Looks up and ticks off in one step, so a range that comes twice is refused the
            // second time. So is 0-199 when 0-99 and 100-199 were asked for. Without a known range
            // nobody could say whose bytes follow.
            if (!kDownLoadDic.Remove(range, out var wanted)) {
                AssetLogger.ReleaseLogError($"[MultiRange] Cannot find file with offset {range.From} in dictionary");
                return false;
            }
            // This operator doesn't short-circuit: Take runs even after an earlier failure, and
            // one wrong part makes the final result false.
            isRight &= await Take(body, wanted, false, readTimeout, stop).ConfigureAwait(false);
        }
        return isRight;
    }

    public override partial void Renew();
    public override void RecycleToPool() => HObjectPool<JobDownloadMultiRange>.Push(this);
}
