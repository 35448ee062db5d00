using Client.Content;
using System.Security.Cryptography;
using System.Text;
using Builder;
using Client.Game;
using Tq5.Security;

namespace Delivery;

/// <summary>Makes what a server of the delivery network has: package files, where each file lies in them, and the signed list.</summary>
sealed class DeliveryFolder(string folder) {
    const string Package = "content1.pkg";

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
        Directory.CreateDirectory(folder);
        using (var package = File.Create(Path.Combine(folder, Package)))
        using (var meta = new BinaryWriter(File.Create(Path.Combine(folder, PatchMetaContainer.FileName)))) {
            meta.Write(files.Count);
            foreach (var (name, (data, id)) in files) {
                WriteText(meta, name);
                meta.Write(data.Length);
                meta.Write(MD5.HashData(data));
                meta.Write(1);
                meta.Write(1);
                WriteText(meta, Package);
                meta.Write((uint)package.Position);
                meta.Write(id);
                package.Write(data);
            }
        }
        var members = files.Select(static f => $$"""{"path":"{{f.Key}}","size":{{f.Value.Data.Length}},"sha256":"{{Convert.ToHexStringLower(SHA256.HashData(f.Value.Data))}}"}""");
        Sign($$"""{"schema":"tq5-android-patch-manifest/v1","version":"{{version}}","patch":{{version.Split('.')[^1]}},"members":[{{string.Join(",\n", members)}}]}""");
    }

    internal void Sign(string list) {
        byte[] text = Encoding.ASCII.GetBytes(list);
        File.WriteAllBytes(Path.Combine(folder, PatchPathRules.ManifestFileName), text);
        File.WriteAllBytes(Path.Combine(folder, PatchPathRules.SignatureFileName), new PatchKeys().Sign(text));
    }

    static void WriteText(BinaryWriter to, string text) {
        to.Write((ushort)text.Length);
        to.Write(Encoding.ASCII.GetBytes(text));
    }
}
