/*
 * Turns a data file into text: the extension picks a reader for the root type, the bytes are
 * opened as a DataFile, and each layer is written under its number. The reader opens the root with
 * checks that throw, so a damaged layer ends the dump after the layers before it are written.
 */
namespace Format;

/// <summary>Any data file as text, field by field, for whoever makes content.</summary>
public static class DataFileText {
    static readonly Dictionary<string, Func<DataLayer, string>> roots = new(StringComparer.OrdinalIgnoreCase) {
        [".zksf"] = TextOf<LevelStreamingData>,
        [".vsf"] = TextOf<SubsceneData>,
        [".vgdf"] = TextOf<GPUDrivenTerrainData>,
        [".vtmpf"] = TextOf<CustomTMP_CoreManifest>,
        [".vskf"] = TextOf<Skeleton>,
        [".vacf"] = TextOf<AnimationClipInfo>
    };

    public static IEnumerable<string> Extensions => roots.Keys;

    /// <summary>Throws for an unknown extension, and what reading throws for a damaged file.</summary>
    public static void Write(string extension, byte[] file, TextWriter to) {
        if (!roots.TryGetValue(extension, out var textOf))
            throw new ArgumentException($"No data file ends in \"{extension}\"; known are {string.Join(", ", Extensions)}");
        // FromBytes copies the bytes into native memory and refuses an empty array.
        using var data = DataFile.FromBytes(file);
        for (int i = 0; i < data.NumDataLayers; i++) {
            using var layer = data.GetDataLayer(i);
            to.WriteLine($"Layer {i}");
            to.WriteLine(textOf(layer));
        }
    }

    static unsafe string TextOf<T>(DataLayer layer) where T : struct, IByteBufferObject {
        var root = layer.OpenRoot<T>();
        // IByteBufferObject has no way to ask whether a root exists, so the stored position is
        // read again; 0 means none.
        bool isEmpty = UnmanagedBufferOp.ReadInt(new Offset(layer.ByteBuffer!.Buffer, layer.ByteBuffer.Length, DataLayer.RootPosition)) == 0;
        return isEmpty ? "\tempty" : root.ToString()!;
    }
}
