using System.Globalization;
using Engine;
using Vexmoor;

namespace Client.Content;

/// <summary>The folders of one run. Whatever is known of their files belongs to this object, and goes with it.</summary>
sealed class ContentFolders(string? vfs = null, string? patch = null) {
    readonly Lazy<HashSet<string>?> listed = new(static () => ContentTree.NamesIn(Folders.Shipped, "VFS/"));
    string? madePatch, madeTemporary;

    public string Vfs { get; } = vfs ?? Path.Combine(Folders.Shipped, "VFS");
    public string Patch => Made(ref madePatch, patch ?? Path.Combine(AppConst.ExternalDataPath, "patch"));

    /// <summary>It belongs to this game, and not to an older one that it was copied over.</summary>
    public bool Has(string vfsFile) => listed.Value?.Contains(vfsFile) != false;

    /// <summary>Apart for each process.</summary>
    public string TemporaryPatch => Made(ref madeTemporary, patch != null ? patch + "_temp"
        : Path.Combine(AppConst.ExternalDataPath, string.Create(CultureInfo.InvariantCulture, $"patch_temp_{Environment.ProcessId}")));

    /// <summary>The same with shipped content from elsewhere.</summary>
    public ContentFolders With(string otherVfs) => new(otherVfs, patch);

    static string Made(ref string? made, string path) {
        if (made == null) Directory.CreateDirectory(path);
        return made ??= path;
    }
}
