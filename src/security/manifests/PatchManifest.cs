/*
 * Holds the content of a patch list and answers lookups by path from a dictionary that is built
 * once over the members, so the list handed to the constructor, which isn't copied, mustn't change
 * afterwards.
 */
using System.Diagnostics.CodeAnalysis;

namespace Tq5.Security;

/// <summary>The signed list of all files of a patch layer.</summary>
public sealed class PatchManifest {
    public const string SchemaV1 = "tq5-android-patch-manifest/v1";

    readonly Dictionary<string, PatchManifestMember> byPath;

    internal PatchManifest(string version, uint engine, uint game, long patch, List<PatchManifestMember> members, byte[] jsonSha256) {
        (Version, VersionEngine, VersionGame, Patch, Members, JsonSha256) = (version, engine, game, patch, members, jsonSha256);
        byPath = new(members.Count, StringComparer.Ordinal);
        // Throws on a path that comes twice; the parser has refused those before. Case matters:
        // "a" doesn't find "A".
        foreach (var member in members) byPath.Add(member.Path, member);
    }

    public string Schema => SchemaV1;

    /// <summary>"engine.game.patch".</summary>
    public string Version { get; }
    public uint VersionEngine { get; }
    public uint VersionGame { get; }
    public long Patch { get; }

    /// <summary>Sorted by path.</summary>
    public IReadOnlyList<PatchManifestMember> Members { get; }

    /// <summary>Of the whole file.</summary>
    public byte[] JsonSha256 { get; }

    /// <summary>
    /// A null path counts as not listed, and the member is then null.
    /// </summary>
    public bool TryGet(string? path, [NotNullWhen(true)] out PatchManifestMember? member) {
        member = null;
        return path != null && byPath.TryGetValue(path, out member);
    }

    public bool Contains(string? path) => path != null && byPath.ContainsKey(path);
}
