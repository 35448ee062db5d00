using System.Security.Cryptography;
using System.Text;
using Engine;

namespace Client.Chat;

// Voices lie in two folders of the cache, which don't grow for ever.
public sealed unsafe partial class TencentImAdapter {
    const long m_lMaxCacheSize = 500 << 20;
    const int LongestName = 100;

    static readonly TimeSpan m_kRetentionPeriod = TimeSpan.FromDays(7);

    readonly string m_kAudioCachePath = Folders.Cache + "/IMAudioCache/", m_kAudioDownloadPath = Folders.Cache + "/IMAudioDownloadDir/";

    void OpenFolders() {
        foreach (string folder in new[] { m_kAudioCachePath, m_kAudioDownloadPath }) {
            Directory.CreateDirectory(folder);
            ClearAudioCachePath(folder);
        }
    }

    /// <summary>Ids come from others: only a plain one names a file as it is.</summary>
    static string FileName(string id) =>
        id.Length is > 0 and <= LongestName && id.All(static c => char.IsAsciiLetterOrDigit(c) || c is '-' or '_')
            ? id : Convert.ToHexStringLower(SHA256.HashData(Encoding.UTF8.GetBytes(id)));

    /// <summary>Deletes what is older than a week, then the oldest until the rest has room.</summary>
    public static void ClearAudioCachePath(string cachePath) {
        if (!Directory.Exists(cachePath)) return;
        try {
            var files = new DirectoryInfo(cachePath).GetFiles().OrderBy(static file => file.LastWriteTime).ToList();
            long left = files.Sum(static file => file.Length);
            foreach (var file in files) {
                if (left <= m_lMaxCacheSize && DateTime.Now - file.LastWriteTime <= m_kRetentionPeriod) break;
                left -= file.Length;
                file.Delete();
            }
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) { Log.Info($"Old voices stay in {cachePath}: {e.Message}"); }
    }
}
