/*
 * Reads four fields of 250,000 records in three ways and compares the time. Run writes the records
 * to memory, opens them as a data file, and lets Views, Jobs and Plain each return the sum of the
 * same fields. The raw pointers lead into the layer's data, so file and layer have to stay open
 * until the last pass.
 */
using Format;

namespace Bench;

public static unsafe class RecordReads {
    const int Count = 250_000;                          // four fields of each

    [Bench("format/records", "reading a million fields: checked views and job-side reads beside a plain struct pointer")]
    public static void Run(BenchReport report) {
        using var file = DataFile.FromBytes(DataFileWriter.Write(new SubsceneData.Source {
            MeshRenderers = [.. Enumerable.Range(0, Count)
                .Select(i => new MeshRendererData.Source { Layer = i & 31, Quality = 1, LightmapSTIndex = i, SHCoefficientsIndex = -1 })]
        }));
        using var layer = file.GetDataLayer(0);
        var renderers = layer.GetRootObject<SubsceneData>().MeshRenderers;
        // Filled before the timing, so Plain pays for the reads and not for finding the records.
        var plain = new MeshRendererData.Unmanaged*[Count];
        for (int i = 0; i < Count; i++) plain[i] = (MeshRendererData.Unmanaged*)renderers[i].Offset.Ptr;
        long sum = 0;
        report.Compare("checked views", () => Views(renderers), "a struct pointer", () => Plain(plain));
        report.Compare("job-side reads", () => Jobs(new(renderers.Offset), layer.ByteBuffer!.Buffer), "a struct pointer", () => Plain(plain));
        report.Allocated("a pass over the views", () => sum += Views(renderers), 5);
    }

    /// <summary>
    /// For record 33 the fields add up to 1 + 1 + 33 - 1 = 34. The whole sum is about 31 billion,
    /// more than an int can hold.
    /// </summary>
    static long Views(TVexaArray<MeshRendererData, MeshRendererData_TypeInfo> renderers) {
        long sum = 0;
        for (int i = 0; i < renderers.Count; i++) {
            var renderer = renderers[i];
            sum += renderer.Layer + renderer.Quality + renderer.LightmapSTIndex + renderer.SHCoefficientsIndex;
        }
        return sum;
    }

    /// <summary>
    /// The array holds offsets, so a record takes two steps from buffer: GetItem finds its offset,
    /// and GetPtr turns that into a pointer.
    /// </summary>
    static long Jobs(UnmanagedArrayOffset<UnmanagedOffset<MeshRendererData.Unmanaged>> renderers, byte* buffer) {
        long sum = 0;
        int count = renderers.GetLength(buffer);
        for (int i = 0; i < count; i++) sum += Sum(renderers.GetItem(buffer, i).GetPtr(buffer));
        return sum;
    }

    static long Plain(MeshRendererData.Unmanaged*[] renderers) {
        long sum = 0;
        foreach (var renderer in renderers) sum += Sum(renderer);
        return sum;
    }

    /// <summary>
    /// Shared by Jobs and Plain, so those two differ only in how they reach a record.
    /// </summary>
    static long Sum(MeshRendererData.Unmanaged* renderer) =>
        renderer->Layer + renderer->Quality + renderer->LightmapSTIndex + renderer->SHCoefficientsIndex;
}
