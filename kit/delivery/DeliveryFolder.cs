using System.Globalization;
using System.Text;
using Builder;
using Client.Content;
using Client.Game;
using Tq5.Security;

namespace Delivery;

/// <summary>Makes what a server of the delivery network has: package files, where each file lies in them, and the signed list.</summary>
sealed class DeliveryFolder(string folder) {
    const string Package = "p-content.pkg";

    readonly SortedDictionary<string, (byte[] Data, ushort DynamicId)> files = new(StringComparer.Ordinal);

    /// <summary>Offers every file of a built game, packed ones one by one.</summary>
    public void AddGame(string vfs) {
        foreach (var meta in PackIndex.Read(vfs))
            if (!files.ContainsKey(meta.FileName) && PackIndex.FileOf(vfs, meta) is { } data) Add(meta.FileName, data, meta.DynamicResId);
    }

    /// <summary>Offers one more file, or another one of that name.</summary>
    public void Add(string name, byte[] data, ushort dynamicId = 0) => files[name] = (data, dynamicId);

    /// <summary>Writes all of it. The version has three numbers; the last one is that of the patch.</summary>
    public void Write(string version = "1.1.1") {
        uint[] numbers = Array.ConvertAll(version.Split('.'), static part => uint.Parse(part, CultureInfo.InvariantCulture));
        string packages = new DeliveryTree(folder, zone: LauncherConfig.ZoneName).PackageFolder(numbers[1], numbers[2]);
        Directory.CreateDirectory(packages);
        var records = new PatchMetaContainer("delivery");
        using (var package = File.Create(Path.Combine(packages, Package)))
            foreach (var (name, (data, id)) in files) {
                var record = GameFiles.RecordOf(new(name, id, name, () => data), data);
                (record.PackageName, record.Offset) = (Package, (uint)package.Position);
                records.AddData(record);
                package.Write(data);
            }
        records.SaveToPath(Path.Combine(folder, PatchMetaContainer.FileName));
        Sign(PatchBuild.ListOf(version, numbers[2], files.Select(static f => PatchBuild.MemberOf(f.Key, f.Value.Data))));
    }

    internal void Sign(string list) {
        byte[] text = Encoding.ASCII.GetBytes(list);
        File.WriteAllBytes(Path.Combine(folder, PatchPathRules.ManifestFileName), text);
        File.WriteAllBytes(Path.Combine(folder, PatchPathRules.SignatureFileName), new PatchKeys().Sign(text));
    }
}
