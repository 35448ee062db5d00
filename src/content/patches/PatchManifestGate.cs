using System.Collections.Concurrent;
using System.Diagnostics.CodeAnalysis;
using Client.Content;
using Engine;
using Tq5.Security;

namespace Vexmoor.Runtime.NewRuntimeSystem;

/// <summary>The signed list that is in force, and which of its files are here and right. Without one, no patched file may be used. Any thread.</summary>
public static class PatchManifestGate {
    // What an earlier run of the program has accepted says nothing about this one.
    static readonly PerRun<Layer?> active = new();
    static int loadFailures;

    sealed record Layer(PatchManifest Manifest, ConcurrentDictionary<string, bool> Present);

    static Layer? Current => active.Value;

    public static void Activate(PatchManifest manifest, IEnumerable<string> verifiedPresent) {
        ArgumentNullException.ThrowIfNull(manifest);
        var present = verifiedPresent.Where(manifest.Contains).Distinct().Select(static path => KeyValuePair.Create(path, true));
        active.Value = new(manifest, new(present, StringComparer.Ordinal));
    }

    public static void Deactivate() => active.Value = null;

    public static bool IsActive => Current != null;
    public static PatchManifest? Active => Current?.Manifest;

    /// <summary>How many files were refused when they were read.</summary>
    public static int LoadFailures => Volatile.Read(ref loadFailures);

    /// <summary>The list names it; it may still have to be fetched.</summary>
    public static bool IsListed(string? path) => TryGetMember(path, out _);

    public static bool IsPatched(string? path) => path != null && Current?.Present.ContainsKey(path) == true;

    public static bool TryGetMember(string? path, [NotNullWhen(true)] out PatchManifestMember? member) {
        member = null;
        return Current?.Manifest.TryGet(path, out member) == true;
    }

    // ---- files that come and go while the game runs ----

    /// <summary>Hashes a file that has just arrived; from then on it counts as patched, if it is what the list says.</summary>
    internal static PatchManifestMember? Admit(string path, string fullPath) {
        if (Current is not { } layer || !layer.Manifest.TryGet(path, out var member)) return null;
        if (IsFile(member, fullPath)) {
            layer.Present[path] = true;
            return member;
        }
        layer.Present.TryRemove(path, out _);           // it may have taken the place of a right one
        return null;
    }

    internal static void Forget(string path) => Current?.Present.TryRemove(path, out _);

    // ---- what was read, or is about to be: it may have changed since it was accepted ----

    public static bool CheckBytes(string path, byte[]? data) =>
        Passes(TryGetMember(path, out var member) && data != null && data.Length == member.Size && member.Matches(Sha256Util.Hash(data), data.Length));

    public static bool CheckMemory(string path, nint pointer, long length) =>
        Passes(TryGetMember(path, out var member) && pointer != 0 && length == member.Size && member.Matches(Sha256Util.Hash(pointer, length), length));

    public static bool CheckFile(string path, string fullPath) => Passes(TryGetMember(path, out var member) && IsFile(member, fullPath));

    static bool Passes(bool isRight) {
        if (!isRight) Interlocked.Increment(ref loadFailures);
        return isRight;
    }

    /// <summary>The patch in force has the same file, and it was found right.</summary>
    internal static bool HasSame(PatchManifestMember member) =>
        IsPatched(member.Path) && TryGetMember(member.Path, out var known) && known.Sha256Hex == member.Sha256Hex;

    internal static bool IsFile(PatchManifestMember member, string fullPath) {
        try {
            var (digest, length) = Sha256Util.HashFile(fullPath);
            return member.Matches(digest, length);
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) { return false; }      // it isn't there, or can't be read
    }
}
