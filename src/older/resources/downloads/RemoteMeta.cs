using System.Security.Cryptography;
using System.Text;
using Client.Content;

namespace Vexmoor.ZkAsset;

/// <summary>Where a file of the older layer comes from, and which bytes of it are wanted.</summary>
public record struct RemoteMeta() {
    public string? url, filename, savePath;
    public DateTime? time;

    /// <summary>Where the range ends, the first byte after it; 0 for the end of the file.</summary>
    public long size;

    public long offset;
    public bool loaded;

    /// <summary>The folder of a language or quality on the server.</summary>
    public string variant = "";

    /// <summary>Without a name, one that is made of the address.</summary>
    public string GetFileName() {
        if (!string.IsNullOrEmpty(filename)) return filename;
        if (string.IsNullOrEmpty(url)) return "";
        return filename = Convert.ToHexString(MD5.HashData(Encoding.UTF8.GetBytes(url))) + Path.GetExtension(url[(url.LastIndexOf('/') + 1)..]);
    }

    public string GetSavePath() => string.IsNullOrEmpty(savePath) ? savePath = FileNames.Below(AppConst.RemotePath, GetFileName()) : savePath;
    public void SetSavePathName(string fileName) => savePath = FileNames.Below(AppConst.RemotePath, fileName);
    public void SetDownLoadUrl(string downUrl) => url = downUrl;

    public string GetDownLoadUrl() => string.IsNullOrEmpty(url) ? url = MainVersionUrl : url;

    /// <summary>The same for packages that are fetched when they are wanted.</summary>
    public string GetDynamicDownUrl() => string.IsNullOrEmpty(url) ? url = $"{CdnNetManager.Instance.GetMainVersionDownUrl()}/{variant}/{filename}" : url;

    readonly string MainVersionUrl => CdnNetManager.Instance.GetMainVersionDownUrl() + (variant.Length > 0 ? $"/{variant}/" : "/") + filename;

    public override readonly string ToString() => $"{url}|{time}";
}
