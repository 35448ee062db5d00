using Engine;
using Vexmoor.Base;

namespace Client.Content;

/// <summary>A file that the delivery network has, and where its bytes lie in a package there.</summary>
public partial class PatchMeta : IPool, IDisposable, IRenewed {
    int _fileNameIndex, _packageNameIndex;

    public uint FileSize;

    /// <summary>The two halves of its MD5 digest; both 0 when there is none.</summary>
    public ulong Checksum1, Checksum2;

    /// <summary>Written by the content build, for it alone.</summary>
    public uint Version, PatchVersion;

    /// <summary>Of its first byte in the package.</summary>
    public uint Offset;

    /// <summary>The group of content that it belongs to, some of which come later.</summary>
    public ushort DynamicId;

    /// <summary>A relative path; empty for none.</summary>
    public string FileName { get => FileNameCache.GetFileName(_fileNameIndex) ?? ""; set => _fileNameIndex = FileNameCache.GetOrRegisterIndex(value); }

    /// <summary>The file on the delivery network that holds the bytes; empty for none.</summary>
    public string PackageName { get => FileNameCache.GetFileName(_packageNameIndex) ?? ""; set => _packageNameIndex = FileNameCache.GetOrRegisterIndex(value); }

    /// <summary>Its number in <see cref="FileNameCache"/>.</summary>
    public int FileNameIndex { get => _fileNameIndex; set => _fileNameIndex = value; }

    public int PackageNameIndex { get => _packageNameIndex; set => _packageNameIndex = value; }

    /// <summary>Takes over what another record says.</summary>
    protected void Take(PatchMeta from) {
        _fileNameIndex = from._fileNameIndex;
        _packageNameIndex = from._packageNameIndex;
        FileSize = from.FileSize;
        Checksum1 = from.Checksum1;
        Checksum2 = from.Checksum2;
        Version = from.Version;
        PatchVersion = from.PatchVersion;
        Offset = from.Offset;
        DynamicId = from.DynamicId;
    }

    public virtual partial void Renew();
    public virtual void Revive() { }
    public virtual void Dispose() => Renew();
}
