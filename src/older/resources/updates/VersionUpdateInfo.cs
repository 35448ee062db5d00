using Client.Content;
using Engine;
using Vexmoor.ZkAsset;
using ZkAsset;

namespace Vexmoor;

/// <summary>Plans an update: which versions lead from the installed one to another, and which bytes of their packages are needed.</summary>
public static class VersionUpdateInfo {
    /// <summary>A range of a package, with the files in it.</summary>
    public sealed record DownloadRange(ZkAsset.RemoteMeta Source, List<FileMeta> Files);

    /// <summary>The versions on the way, the newest first; none when there is nothing to do. Throws when the way has a gap or goes in a circle.</summary>
    public static List<VersionInfo> AnalyzeVersionInfo(string treesStr, AppVersion from, AppVersion to) {
        Log.Info($"AnalyzeVersionInfo from {from.GetShowVersion()} to {to.GetShowVersion()}");
        var chain = new List<VersionInfo>();
        var tree = Json.Read<VersionInfoTree>(treesStr);
        if (tree.versions is not { Length: > 0 } || from >= to) return chain;
        var known = new Dictionary<AppVersion, VersionInfo>();
        foreach (var version in tree.versions) {
            if (version?.patch == null) throw new InvalidDataException("a version has no lists of files");
            known[new(version.version)] = version;
        }

        for (var present = tree.versions[^1]; ;) {
            var number = new AppVersion(present.version);
            if (number > from && number <= to) chain.Add(present);
            if (present.lastVersion.Length == 0) break;
            var last = new AppVersion(present.lastVersion);
            if (last >= number) throw new InvalidDataException($"version {present.version} builds on {present.lastVersion}, which is not older");
            if (last <= from) break;
            present = known.GetValueOrDefault(last)
                ?? throw new InvalidDataException($"version {present.version} builds on {present.lastVersion}, which is not listed");
        }
        return chain.Count > 0 && new AppVersion(chain[0].version) == to
            ? chain : throw new InvalidDataException($"no way leads to version {to.GetShowVersion()}");
    }

    /// <summary>Reads a list of files, packed or not. Throws when it is damaged, or a name leaves its folder.</summary>
    public static List<VersionData> OnReadPatchByteInfo(byte[] patchInfo) {
        using var reader = new ByteBufferReader(patchInfo);
        var files = new List<VersionData>();
        for (uint left = reader.ReadUInt32(); left > 0; left--) {
            string name = FileNames.Check(reader.ReadUTF8());
            uint offset = reader.ReadUInt32(), length = reader.ReadUInt32();
            files.Add(new(name, offset, length, FileNames.Check(reader.ReadUTF8()), FileNames.Check(reader.ReadUTF8())));
        }
        return files;
    }

    /// <summary>As <see cref="OnReadPatchByteInfo"/> reads it.</summary>
    public static byte[] WritePatchByteInfo(IReadOnlyCollection<VersionData> files) {
        var writer = new ByteBufferWriter(1 << 16);
        writer.WriteUInt32((uint)files.Count);
        foreach (var file in files) {
            writer.WriteUTF8(file.name);
            writer.WriteUInt32(file.offset);
            writer.WriteUInt32(file.len);
            writer.WriteUTF8(file.md5);
            writer.WriteUTF8(file.version);
        }
        return writer.GetOutByteBuffer();
    }

    /// <summary>
    /// Each file once, from the first version of the chain that has it. Files that follow each other come in one range; equal files
    /// may share their bytes. Throws when others overlap.
    /// </summary>
    public static List<DownloadRange> MergeDownLoadData(List<VersionInfo> chain, Dictionary<string, List<VersionData>> content, out long total) {
        var names = new HashSet<string>();
        var all = chain.SelectMany(version => content.GetValueOrDefault(version.version, []));
        var wanted = all.Where(file => !RemoveInvaildData(file) && names.Add(file.name)).ToList();
        total = wanted.Sum(static file => (long)file.len);
        var ranges = new List<DownloadRange>();
        foreach (var package in wanted.GroupBy(static file => file.version)) {
            VersionData before = default;
            foreach (var file in package.OrderBy(static file => file.offset).ThenBy(static file => file.len)) {
                long end = (long)file.offset + file.len, endBefore = (long)before.offset + before.len;
                bool isSame = (file.offset, file.len, file.md5) == (before.offset, before.len, before.md5);
                if (before.len > 0 && file.offset < endBefore && !isSame)
                    throw new InvalidDataException($"{file.name} lies over {before.name} in the package of version {file.version}");
                if (before.len == 0 || file.offset > endBefore) {
                    ranges.Add(new(new() { url = PackageUrl(file.version), filename = file.version, offset = file.offset }, []));
                }
                var range = ranges[^1];
                range.Files.Add(new() { name = file.name, md5 = file.md5, len = file.len, version = file.version, offset = file.offset });
                ranges[^1] = range with { Source = range.Source with { size = end } };
                before = file;
            }
        }
        return ranges;
    }

    /// <summary>Where the package of a version is, on the server in use.</summary>
    public static string PackageUrl(string version) => $"{CdnNetManager.Instance.GetPlatformCdnUrl()}/{version}/{AppConst.PkgPatchName}";

    // Nothing to fetch, or a package of its own that is here already.
    static bool RemoveInvaildData(VersionData file) {
        if (file.len > 0) return file.dynamicResKey.Length > 0 && ResourceManager.Instance.IsDynamicResDownLoaded(file.dynamicResKey);
        Log.Warning(file.name + " len is 0 please check ");
        return true;
    }
}
