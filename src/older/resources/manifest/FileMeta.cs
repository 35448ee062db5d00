using System.Globalization;
using Client.Content;
using Engine;
using Vexmoor.Base;

namespace Vexmoor.ZkAsset;

/// <summary>A file that the older manifest lists: what it is called, what lies in it, and where its bytes are on the network and on this device.</summary>
public sealed partial class FileMeta : IPool, IDisposable, IRenewed {
    const string Temporary = ".temp";

    public string name = "", variantName = "", longName = "", pkgName = "", md5 = "", dynamicResKey = "", version = "";
    public uint offset, crc, len;
    public bool user, loaded;
    public int loadType;
    public string[] fileNames = [];
    public ushort[] loadTypes = [];

    /// <summary>Hears of the end of its download.</summary>
    public Action<FileMeta>? callback;

    string? _localPersistPath, _remoteCachePath;
    string m_prefixPath = "";

    public string GetLongName() => longName.Length > 0 ? longName : md5.Length > 0 ? md5 : name;
    public string SetLongName(string newName) => longName = newName;

    /// <summary>Its name says which language or quality it is for; others ask for it without that.</summary>
    public bool IsBundleVariant() => name != variantName;

    public int GetLoadTypeByPath(string path) {
        int place = Array.IndexOf(fileNames, path);
        return place >= 0 && place < loadTypes.Length ? loadTypes[place] : loadType;
    }

    // ---- places ----

    /// <summary>Where it lies when it is whole.</summary>
    public string GetLocalPersistentPath() => _localPersistPath ??= FileNames.Below(m_prefixPath.Length > 0 ? m_prefixPath : AppConst.ABPath, GetLongName());

    /// <summary>Where it lies while it comes. Slots may have different files of one name.</summary>
    public string GetRemoteCachePath() => _remoteCachePath ??= FileNames.Below(AppConst.RemotePath, GetLongName());

    /// <summary>Lies under another name while it comes.</summary>
    internal void ComeAs(string file) => _remoteCachePath = FileNames.Below(AppConst.RemotePath, file);

    public void SetLocalPathPrefix(string pathPrefix) => m_prefixPath = pathPrefix;
    public void SetLocalPersistPath(string path) => _localPersistPath = path;
    public bool ExistPersistent() => File.Exists(GetLocalPersistentPath());
    public bool CheckExistInLocal() => loaded || ExistPersistent();
    public bool CheckExistInRemoteCache() => File.Exists(GetRemoteCachePath());

    public void ReSetName(string newName) {
        (name, longName) = (newName, "");
        _localPersistPath = _remoteCachePath = null;
    }

    /// <summary>A name, or a path, without the ending of files that are still on their way.</summary>
    internal static string Whole(string name) {
        bool isPartial = name.EndsWith(Temporary, StringComparison.OrdinalIgnoreCase) && Path.GetFileName(name).Length > Temporary.Length;
        return isPartial ? name[..^Temporary.Length] : name;
    }

    /// <summary>It has come, and lies under its whole name.</summary>
    internal void DropTemporaryEnding() {
        string path = GetLocalPersistentPath();
        if (Whole(name) == name && Whole(path) == path) return;
        Log.Info("Normalized temp file: " + path);
        (name, longName, _localPersistPath, _remoteCachePath) = (Whole(name), Whole(longName), Whole(path), Whole(GetRemoteCachePath()));
    }

    /// <summary>How much of it has come, 0 to 1. Large files come in pieces, which begin with its name.</summary>
    public float GetDynamicResProcess() {
        if (len == 0) return 0;
        try {
            string path = GetRemoteCachePath();
            var files = new DirectoryInfo(Path.GetDirectoryName(path)!).EnumerateFiles(Path.GetFileName(path) + "*");
            return Math.Min(1, (float)files.Sum(static file => file.Length) / len);
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) { return 0; }          // nothing has come, or it has just been moved
    }

    // ---- as a line of a manifest in text ----

    /// <summary>Throws for a line that is none.</summary>
    public static FileMeta ParseString(string line) {
        string[] parts = line.Split('|');
        if (parts.Length < 9) throw new FormatException($"A file has at least 9 fields, not {parts.Length}: {line}");
        return new() {
            name = FileNames.Check(parts[0]), variantName = parts[0], md5 = FileNames.Check(parts[1]), pkgName = FileNames.Check(parts[6]),
            loadType = int.Parse(parts[2], CultureInfo.InvariantCulture),
            len = uint.Parse(parts[3], CultureInfo.InvariantCulture), offset = uint.Parse(parts[7], CultureInfo.InvariantCulture),
            user = parts[4] == "1", loaded = parts[5] == "1",
            fileNames = parts[8].Length == 0 ? [] : parts[8].Split('*'), dynamicResKey = parts.Length > 9 ? parts[9] : ""
        };
    }

    /// <summary>As <see cref="ParseString"/> reads it.</summary>
    public string ToLine() => $"{Start}|{string.Join('*', fileNames)}|{dynamicResKey}";

    /// <summary>For logs.</summary>
    public override string ToString() => $"{Start}|{dynamicResKey}|{string.Join('*', fileNames)}";

    string Start => string.Create(CultureInfo.InvariantCulture, $"{name}|{md5}|{loadType}|{len}|{(user ? 1 : 0)}|{(loaded ? 1 : 0)}|{pkgName}|{offset}");

    public FileMeta Clone() => new() {
        name = name, md5 = md5, longName = longName, pkgName = pkgName, offset = offset, crc = crc, len = len, loadType = loadType, user = user,
        dynamicResKey = dynamicResKey, version = version, fileNames = fileNames, loadTypes = loadTypes, loaded = loaded
    };

    public partial void Renew();
    public void Revive() { }
    public void Dispose() => Renew();
}
