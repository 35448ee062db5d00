/*
 * Gives read access to one folder by logical path. Every request is normalized, resolved below the
 * root, checked for links on the way and held against the optional list before a file is touched.
 * The reading methods share Read, which also reports failures to BaseContentHealth, while Exists
 * and GetPhysicalPath called directly report nothing.
 */
using System.Text;
using Tq5.Security;

namespace Client.Content;

/// <summary>The content of one folder. Nothing outside is ever read, not even through a link, nor what isn't listed, if there is a list. Any thread.</summary>
public sealed class RecoveryFileContentReader : IRecoveryContentReader {
    readonly string root, rootPrefix;
    readonly IReadOnlySet<string>? listed;

    public RecoveryFileContentReader(string? root, bool requireExistingRoot = true, IReadOnlySet<string>? listed = null) {
        if (string.IsNullOrWhiteSpace(root)) throw new RecoveryPolicyException("recovery_content_root_missing");
        this.listed = listed;
        this.root = Path.GetFullPath(root).TrimEnd('/', '\\');
        rootPrefix = this.root + Path.DirectorySeparatorChar;
        // With requireExistingRoot false the folder may be absent; Exists then answers false until
        // it appears.
        if (Directory.Exists(this.root)) RefuseLink(this.root);
        else if (requireExistingRoot) throw new RecoveryPolicyException("recovery_content_root_missing");
    }

    public bool Exists(string logicalPath) {
        string path = Resolve(logicalPath);
        // Only absence gives false. A malformed path has already thrown in Resolve, and a link
        // throws below.
        if (!Directory.Exists(root) || !IsListed(logicalPath)) return false;
        RefuseLinks(path);
        return File.Exists(path);
    }

    public string GetPhysicalPath(string logicalPath) {
        string path = Resolve(logicalPath);
        RefuseLinks(path);
        // An unlisted file gets the same code as a missing one.
        return IsListed(logicalPath) && File.Exists(path) ? path : throw new RecoveryPolicyException("recovery_content_file_missing");
    }

    public long GetLength(string logicalPath) => Read("length ", logicalPath, static path => new FileInfo(path).Length);
    public byte[] ReadAllBytes(string logicalPath) => Read("bytes ", logicalPath, File.ReadAllBytes);
    public string ComputeSha256(string logicalPath) => Read("sha256 ", logicalPath, static path => Sha256Util.ToHex(Sha256Util.HashFile(path).Digest));

    public string ReadAllText(string logicalPath, Encoding encoding) {
        ArgumentNullException.ThrowIfNull(encoding);
        return Read("text ", logicalPath, path => File.ReadAllText(path, encoding));
    }

    /// <summary>The digest of the whole content, as whoever has checked it says.</summary>
    public string ComputeTreeSha256() => BaseContentHealth.Take(root);

    // A file that must be there and can't be read has the next start check everything.
    T Read<T>(string what, string logicalPath, Func<string, T> read) {
        // Locating the file lies inside the try, so a missing one is reported too. The type is
        // compared exactly: exceptions derived from RecoveryPolicyException pass through
        // unreported.
        try { return read(GetPhysicalPath(logicalPath)); }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException || e.GetType() == typeof(RecoveryPolicyException)) {
            BaseContentHealth.ReportBaseReadFailure(what + e.GetType().Name);
            throw;
        }
    }

    /// <summary>
    /// Without a list the result is null, which is not false, so everything counts as listed.
    /// Normalizing lets "a\b" match a listed "a/b".
    /// </summary>
    bool IsListed(string logicalPath) => listed?.Contains(RecoveryPathRules.NormalizeRelativeFile(logicalPath)) != false;

    string Resolve(string logicalPath) {
        string path = Path.GetFullPath(Path.Combine(root, RecoveryPathRules.NormalizeRelativeFile(logicalPath).Replace('/', Path.DirectorySeparatorChar)));
        return path.StartsWith(rootPrefix, StringComparison.OrdinalIgnoreCase) ? path : throw new RecoveryPolicyException("recovery_content_path_outside_root");
    }

    void RefuseLinks(string path) {
        if (!Directory.Exists(root)) return;
        RefuseLink(root);
        // Checks each folder below the root, then the file. For root "/r" and path "/r/a/b", end
        // starts at 3, becomes 5 and checks "/r/a"; then no separator is left, end becomes 0, the
        // whole path is checked and the loop stops.
        for (int end = rootPrefix.Length; end > 0;) {
            end = path.IndexOf(Path.DirectorySeparatorChar, end) + 1;
            RefuseLink(end == 0 ? path : path[..(end - 1)]);
        }
    }

    static void RefuseLink(string path) {
        // Null attributes count as no link, which leaves a missing part for the callers'
        // File.Exists to find.
        if (PatchTreeAudit.TryGetAttributes(path)?.HasFlag(FileAttributes.ReparsePoint) == true)
            throw new RecoveryPolicyException("recovery_content_symlink_unsupported");
    }
}
