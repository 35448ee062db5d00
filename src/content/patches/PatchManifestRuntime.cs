using System.Collections.Concurrent;
using System.Security.Cryptography;
using System.Text;
using System.Text.Json;
using Client.Content;
using Engine;

namespace Vexmoor.Runtime.NewRuntimeSystem;

/// <summary>
/// Decides which files of the patch folder may be used: those that a signed list names with exactly their content.
/// Without a list that verifies, none. Any thread.
/// </summary>
public static class PatchManifestRuntime {
    public const string ManifestFileName = "tq5-patch-manifest.json", SignatureFileName = "tq5-patch-manifest.sig";
    const string Schema = "tq5-android-patch-manifest/v1";

    static volatile Layer? s_active;

    // What an earlier run of the program has checked says nothing about this one.
    static Layer? Active => s_active is { } layer && layer.Run == App.Options ? layer : null;

    /// <summary>PEM text of the key that lists are signed for; the practice key unless it is set before the start.</summary>
    public static string? Key;

    /// <summary>Reads the list, and hashes every file of the folder that it names.</summary>
    public static void VerifyAtStart() {
        s_active = null;
        string list = RuntimeUtils.CombinationFullPatchPath(ManifestFileName), signature = RuntimeUtils.CombinationFullPatchPath(SignatureFileName);
        if (!File.Exists(list)) return;
        if (!TryRead(list, signature, out var members)) return;
        var layer = new Layer(members);
        Parallel.ForEach(members.Keys, name => { if (Matches(layer, name, RuntimeUtils.CombinationFullPatchPath(name))) layer.Present.TryAdd(name, 0); });
        s_active = layer;
        AssetLogger.ReleaseLog($"[PatchManifest] start outcome=Ok present {layer.Present.Count} of {members.Count}");
    }

    /// <summary>Puts a list that was just downloaded in the place of the old one; false leaves that as it is.</summary>
    public static bool ReplaceManifest(string list, string signature) {
        if (!TryRead(list, signature, out var members)) return false;
        if (!RuntimeUtils.ReplaceFile(signature, RuntimeUtils.CombinationFullPatchPath(SignatureFileName))
            || !RuntimeUtils.ReplaceFile(list, RuntimeUtils.CombinationFullPatchPath(ManifestFileName))) return false;
        var (old, next) = (Active, new Layer(members));
        foreach (string name in old?.Present.Keys ?? [])
            if (members.TryGetValue(name, out var member) && member == old!.Members[name]) next.Present.TryAdd(name, 0);
        s_active = next;
        return true;
    }

    /// <summary>The signed list names it; it may still have to be fetched.</summary>
    public static bool IsListed(string fileName) => Active?.Members.ContainsKey(fileName) ?? false;

    public static bool IsPatched(string fileName) => Active?.Present.ContainsKey(fileName) ?? false;

    /// <summary>Hashes a file that has come to the folder; from then on it counts as patched if the list names it so.</summary>
    public static bool Admit(string fileName) {
        if (Active is not { } layer || !Matches(layer, fileName, RuntimeUtils.CombinationFullPatchPath(fileName))) return false;
        layer.Present.TryAdd(fileName, 0);
        return true;
    }

    public static void Forget(string fileName) => Active?.Present.TryRemove(fileName, out _);
    public static void ForgetAll() => s_active = null;

    // ---- at every reading of a patched file as it is: what was there at the start may have changed ----

    public static unsafe bool CheckLoadedMemory(string fileName, nint pointer, long length) =>
        Allow(fileName, "load", member => pointer != 0 && length == member.Size && Is(member, SHA256.HashData(new ReadOnlySpan<byte>((void*)pointer, (int)length))));

    public static bool CheckLoadedBytes(string fileName, byte[]? bytes) =>
        Allow(fileName, "load", member => bytes != null && bytes.Length == member.Size && Is(member, SHA256.HashData(bytes)));

    public static bool CheckFileBeforeMap(string fileName, string fullPath) => Allow(fileName, "map", member => IsFile(member, fullPath));

    static bool Allow(string fileName, string what, Func<Member, bool> check) {
        if (Active is not { } layer) return true;
        if (layer.Members.TryGetValue(fileName, out var member) && check(member)) return true;
        AssetLogger.ReleaseLogError($"[PatchManifest] {what} refused (digest): {fileName}");
        return false;
    }

    static bool Matches(Layer layer, string fileName, string path) => layer.Members.TryGetValue(fileName, out var member) && IsFile(member, path);

    static bool IsFile(Member member, string path) {
        try {
            using var file = File.OpenRead(path);
            return file.Length == member.Size && Is(member, SHA256.HashData(file));
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) { return false; }      // it isn't there
    }

    static bool Is(Member member, byte[] digest) => Convert.ToHexStringLower(digest) == member.Sha256;

    // ---- the list ----

    static bool TryRead(string list, string signature, out Dictionary<string, Member> members) {
        members = new(StringComparer.Ordinal);
        try {
            byte[] text = File.ReadAllBytes(list);
            using var key = RSA.Create();
            key.ImportFromPem(Key ?? PracticeKey());
            if (!key.VerifyData(text, File.ReadAllBytes(signature), HashAlgorithmName.SHA256, RSASignaturePadding.Pkcs1)) throw new InvalidDataException("the signature does not verify");
            using var json = Json.Parse(Encoding.UTF8.GetString(text));
            if (json.RootElement.GetProperty("schema").GetString() != Schema) throw new InvalidDataException("unknown schema");
            foreach (var item in json.RootElement.GetProperty("members").EnumerateArray()) {
                string path = TextOf(item, "path");
                if (path.Split('/').Any(static part => part is "" or "." or "..") || path.Contains('\\') || Path.IsPathRooted(path)) throw new InvalidDataException($"bad path {path}");
                members.Add(path, new(item.GetProperty("size").GetInt64(), TextOf(item, "sha256")));
            }
            return true;
        } catch (Exception e) when (e is IOException or InvalidDataException or UnauthorizedAccessException or JsonException or KeyNotFoundException or InvalidOperationException or FormatException or ArgumentException or CryptographicException) {
            AssetLogger.ReleaseLogError($"[PatchManifest] {list} is refused: {e.Message}");
            return false;
        }
    }

    static string TextOf(JsonElement item, string name) => item.GetProperty(name).GetString() ?? throw new InvalidDataException($"no text for {name}");

    static string PracticeKey() {
        using var file = new StreamReader(typeof(PatchManifestRuntime).Assembly.GetManifestResourceStream("patch-practice-key.pem")!);
        return file.ReadToEnd();
    }

    readonly record struct Member(long Size, string Sha256);

    sealed class Layer(Dictionary<string, Member> members) {
        public readonly AppOptions Run = App.Options;
        public readonly Dictionary<string, Member> Members = members;
        public readonly ConcurrentDictionary<string, byte> Present = new(StringComparer.Ordinal);
    }
}
