using System.Security.Cryptography;
using System.Text;
using Client.Content;
using Engine;
using Engine.Assets;
using Engine.Scenes;
using Vexmoor;
using Vexmoor.ZkAsset;
using ZkAsset;

namespace Builder;

/// <summary>
/// Makes what games fetch that use the older resource manager: bundles in their slots, the manifests of a version, and the way to it
/// from the versions before. All of it lies in the folder that those games know as their platform's.
/// </summary>
sealed class OlderRelease(string folder, PatchKeys keys) {
    readonly Dictionary<string, List<(FileMeta Meta, byte[] Data, string[] Needs)>> slots = [];

    /// <summary>Adds a bundle. In the slot of a language others ask for it by its name without that.</summary>
    public void Add(string slot, string name, byte[] bundle, params string[] needs) {
        var assets = new BundleFile(bundle).Items.GroupBy(static item => item.RequestName)
            .Select(static same => (Name: same.Key, Type: same.Min(static item => TypeOf(item.Kind)))).ToList();
        string ending = "." + slot;
        var meta = new FileMeta {
            name = name, variantName = name.EndsWith(ending, StringComparison.Ordinal) ? name[..^ending.Length] : name,
            md5 = Checksum(bundle), len = (uint)bundle.Length, loadType = (int)LoadType.AssetBundle,
            fileNames = [.. assets.Select(static asset => asset.Name)], loadTypes = [.. assets.Select(static asset => (ushort)asset.Type)]
        };
        if (!slots.TryGetValue(slot, out var all)) slots.Add(slot, all = []);
        all.Add((meta, bundle, needs));
    }

    static LoadType TypeOf(string kind) => kind switch {
        nameof(Scene) => LoadType.Engine,
        nameof(TextAsset) => LoadType.Bytes,
        _ => Enum.GetValues<LoadType>().Where(type => RuntimeUtils.ConvertLoadType(type).Name == kind).FirstOrDefault(LoadType.Asset)
    };

    static string Checksum(byte[] data) => Convert.ToHexStringLower(MD5.HashData(data));

    /// <summary>Writes the version, which builds on the newest that the folder has. Answers its manifest.</summary>
    public ResourceManifest Write(string version) {
        var number = new AppVersion(version);
        var manifest = new ResourceManifest(number.GetVersionInteger(), slots.ToDictionary(static slot => slot.Key, static slot => Slot(slot.Key, slot.Value)));
        var files = new List<(string Name, byte[] Data)>();
        foreach (var (slot, bundles) in slots) {
            foreach (var (meta, data, _) in bundles) {
                Put($"{number.GetMainVersion()}/{slot}/{meta.md5}", data);
                files.Add((meta.name, data));
            }
            var (index, records) = AssetManifestTools.SerializeSlot((AssetManifestSlot)manifest.GetSlotByKey(slot)!, manifest.GetBuildVersion());
            files.Add((AssetManifestTools.GetManifestIndexFileName(slot), index));
            files.Add((AssetManifestTools.GetManifestFileName(slot), records));
        }
        foreach (var (name, data) in files) if (name.EndsWith(AppConst.BundleManifestExt, StringComparison.Ordinal)) Put($"{version}/{name}", data);
        Put($"{version}/{AppConst.BundleManifest}", AssetManifestTools.SerializeToBytes(manifest));
        WritePatch(version, files);
        return manifest;
    }

    static AssetManifestSlot Slot(string name, List<(FileMeta Meta, byte[] Data, string[] Needs)> bundles) {
        FileMeta[] records = [.. bundles.Select(static bundle => bundle.Meta)];
        var needs = bundles.Where(static bundle => bundle.Needs.Length > 0)
            .ToDictionary(static bundle => bundle.Meta.variantName, static bundle => bundle.Needs);
        return new(name, records, needs, [], AssetManifestSlot.NumberNames(records));
    }

    // What no version before has had goes into the package; equal files lie there once. Games find bundles by their checksum, but some files by
    // their plain name: of these they have what the last version said.
    void WritePatch(string version, List<(string Name, byte[] Data)> files) {
        var before = Versions().Where(old => new AppVersion(old.version) < new AppVersion(version)).ToArray();      // it may be made once more
        var known = new HashSet<string>();
        var latest = new Dictionary<string, string>();
        foreach (var old in before)
            foreach (var file in old.patch.SelectMany(patch =>
                VersionUpdateInfo.OnReadPatchByteInfo(File.ReadAllBytes($"{folder}/{old.version}/{patch.md5}")))) {
                known.Add(file.md5);
                latest[file.name] = file.md5;
            }
        var package = new MemoryStream();
        var places = new Dictionary<string, uint>();
        var list = new List<VersionData>();
        foreach (var (name, data) in files) {
            string md5 = Checksum(data);
            bool isNamed = AppConst.PreLoadBundle.Contains(name) || name.EndsWith(AppConst.BundleManifestExt, StringComparison.Ordinal);
            if (isNamed ? latest.GetValueOrDefault(name) == md5 : known.Contains(md5)) continue;
            if (places.TryAdd(md5, (uint)package.Position)) package.Write(data);
            list.Add(new(name, places[md5], (uint)data.Length, md5, version));
        }
        byte[] bytes = VersionUpdateInfo.WritePatchByteInfo(list);
        var patch = new PatchInfo { name = "files", md5 = Checksum(bytes), len = bytes.Length, offset = bytes.Length };
        Put($"{version}/{AppConst.PkgPatchName}", package.ToArray());
        Put($"{version}/{patch.md5}", bytes);
        VersionInfo[] versions = [
            .. before,
            new() { version = version, lastVersion = before.LastOrDefault()?.version ?? "", size = package.Length, patch = [patch] }
        ];
        byte[] tree = Encoding.UTF8.GetBytes(Json.Write(new VersionInfoTree { versions = versions }));
        Put($"{version}/{AppConst.PatchTree}", tree);
        Put($"{version}/{AppConst.PatchTree}.sig", keys.Sign(tree));
    }

    // Of the newest version that was written here.
    VersionInfo[] Versions() {
        if (!Directory.Exists(folder)) return [];
        string? newest = Directory.GetFiles(folder, AppConst.PatchTree, SearchOption.AllDirectories)
            .MaxBy(static file => new AppVersion(Path.GetFileName(Path.GetDirectoryName(file))).GetVersionInteger());
        return newest == null ? [] : Json.Read<VersionInfoTree>(File.ReadAllText(newest), newest).versions;
    }

    void Put(string name, byte[] data) {
        string path = Path.Combine(folder, name);
        Directory.CreateDirectory(Path.GetDirectoryName(path)!);
        File.WriteAllBytes(path, data);
    }
}
