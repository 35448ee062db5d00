using Client.Content;

namespace Builder;

/// <summary>The list of all files that come with a game, packed or not, which updates are compared with.</summary>
sealed class ShippedList {
    readonly PatchMetaContainer all = new("shipped");
    readonly HashSet<string> names = [];

    public void Add(string name, byte[] data, ushort package) {
        if (!names.Add(name)) return;
        ChecksumUtils.CalculateChecksum(data, 0, data.Length, out ulong first, out ulong second);
        all.AddData(new() { FileName = name, FileSize = (uint)data.Length, Checksum1 = first, Checksum2 = second, DynamicId = package });
    }

    /// <summary>Adds what else lies in the folder, but for the packs, whose files are known by now, and writes the list beside it.</summary>
    public void Write(string folder) {
        foreach (string file in Directory.EnumerateFiles(folder, "*", SearchOption.AllDirectories).Order(StringComparer.Ordinal)) {
            string name = Path.GetRelativePath(folder, file).Replace('\\', '/');
            bool isPack = !name.Contains('/') && Path.GetExtension(name) is ".bundle" or ".bytes";
            if (!isPack) Add(name, File.ReadAllBytes(file), GameAsset.Base);
        }
        all.SaveToPath(Path.Combine(folder, PatchMetaContainer.BuiltInFileName));
    }
}
