using System.Text;
using Engine;
using Tq5.Security;
using Vexmoor.Runtime.NewRuntimeSystem;

namespace Client.Content;

/// <summary>
/// Where an update lies until all of it is there and right. Only then it takes the place of the patch that players have, which is whole until
/// that moment. When the program ends in the middle of this, the next start goes on with it.
/// </summary>
static class PatchArrivals {
    const string Outdated = "outdated.tmp", Version = "Version.txt";

    static string Coming => RuntimeConst.PatchPath + "_next";
    static string Whole => RuntimeConst.PatchPath + "_whole";

    public static string PathOf(string name) => Path.Combine(Coming, name);

    /// <summary>An earlier attempt has brought it. Any thread.</summary>
    public static bool Has(PatchMeta file) => PatchMetaCalculateUtils.ValidateFile(PathOf(file.FileName), file);

    /// <summary>Why the signed list that came is none for this game and version; none when it is right. Any thread.</summary>
    public static string? FaultOfList(string version) {
        try {
            ReadList(version);
            return null;
        } catch (Exception e) when (IsFault(e)) { return e.Message; }
    }

    /// <summary>
    /// Why all this must not take the place of the patch that is there; none when it may. Any thread. What the signed list doesn't name goes,
    /// and installed files that are none of its any more are added to the outdated ones.
    /// </summary>
    public static string? FindFault(string version, HashSet<string> outdated, Func<string, bool>? mustExist, out PatchManifest? manifest) {
        manifest = null;
        try {
            manifest = ReadList(version);
            foreach (string file in Directory.GetFiles(Coming, "*", SearchOption.AllDirectories)) {
                string name = NameOf(file, Coming);
                if (!PatchPathRules.IsManifestFile(name) && !(manifest.TryGet(name, out var member) && PatchManifestGate.IsFile(member, file)))
                    File.Delete(file);
            }
            foreach (var member in manifest.Members) {
                if (File.Exists(PathOf(member.Path))) continue;
                string installed = LauncherUtils.GetPatchedFilePath(member.Path);
                if (!outdated.Contains(member.Path) && (PatchManifestGate.HasSame(member) || PatchManifestGate.IsFile(member, installed))) continue;
                if (mustExist != null && mustExist(member.Path)) return $"{member.Path} didn't come as the signed list has it";
                if (File.Exists(installed)) outdated.Add(member.Path);
            }
            return null;
        } catch (Exception e) when (IsFault(e)) { return e.Message; }
    }

    static PatchManifest ReadList(string version) {
        var manifest = PatchManifestRuntime.ReadNewList(Read(PatchPathRules.ManifestFileName), Read(PatchPathRules.SignatureFileName));
        return manifest.Version == version
            ? manifest : throw new PatchManifestException(PatchManifestError.VersionMismatch, $"{manifest.Version} came in place of {version}");

        static byte[] Read(string name) => File.ReadAllBytes(File.Exists(PathOf(name)) ? PathOf(name) : LauncherUtils.GetPatchedFilePath(name));
    }

    static bool IsFault(Exception e) => e is IOException or UnauthorizedAccessException or PatchManifestException;

    /// <summary>From now on it is what players have. Throws what files throw; then the next start brings it to its end.</summary>
    public static void Install(IEnumerable<string> outdated) {
        GoOn();
        File.WriteAllLines(PathOf(Outdated), outdated, Encoding.ASCII);
        Directory.Move(Coming, Whole);
        GoOn();
    }

    /// <summary>Brings to its end what an earlier run has begun. Should that fail, what is there is checked like anything else.</summary>
    public static void TryGoOn() {
        try { GoOn(); } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            AssetLogger.ReleaseLogError("An update that was interrupted can't go on: " + e.Message);
        }
    }

    static void GoOn() {
        if (!Directory.Exists(Whole)) return;
        string list = Path.Combine(Whole, Outdated);
        foreach (string name in File.Exists(list) ? File.ReadAllLines(list, Encoding.ASCII) : [])
            if (LauncherUtils.GetPatchedFilePath(name) is var old && File.Exists(old)) File.Delete(old);
        // The version comes last: as long as it is the old one, nobody takes the rest for whole.
        var arrived = Directory.GetFiles(Whole, "*", SearchOption.AllDirectories).Where(file => file != list);
        foreach (string file in arrived.OrderBy(static file => Path.GetFileName(file) == Version)) {
            string name = NameOf(file, Whole), target = LauncherUtils.GetPatchedFilePath(name);
            PatchManifestGate.Forget(name);
            Directory.CreateDirectory(Path.GetDirectoryName(target)!);
            if (!RuntimeUtils.ReplaceFile(file, target)) throw new IOException($"{target} can't be replaced");
        }
        Directory.Delete(Whole, recursive: true);
    }

    /// <summary>Nothing of it is wanted any more.</summary>
    public static void Clear() { foreach (string folder in (string[])[Coming, Whole]) if (Directory.Exists(folder)) Directory.Delete(folder, recursive: true); }

    static string NameOf(string file, string folder) => Path.GetRelativePath(folder, file).Replace('\\', '/');
}
