using Engine.Assets;
using Engine.Jobs;

namespace Engine.Graphics;

/// <summary>Says what of the batches one view sees: starts a job that fills the output. A default handle means: nothing.</summary>
public unsafe delegate JobHandle BatchCulling(BatchView view, BatchOutput* output);

/// <summary>Draws static worlds of any size by instancing: what their instances look like lies in buffers, and jobs decide what is seen.</summary>
public sealed unsafe class BatchRenderer : IDisposable {
    static readonly List<BatchRenderer> all = [];

    readonly BatchCulling culling;
    readonly Registry<Mesh> meshes = new();
    readonly Registry<Material> materials = new();
    readonly Dictionary<uint, Batch> batches = [];
    readonly Dictionary<int, Batch> forms = [];         // the first with the same values; their shaders have the same programs
    uint lastBatch;

    /// <summary>The function is called on the main thread for each camera, each shadow view, and each time somebody culls.</summary>
    public BatchRenderer(BatchCulling culling) {
        MainThread.Check();
        this.culling = culling;
        all.Add(this);
    }

    /// <summary>
    /// The id of a mesh. Again: the same id, counted. One call draws neighbours of a batch with the same material, as long as nobody changes their meshes.
    /// </summary>
    public uint Register(Mesh mesh) {
        mesh.MayShare = true;
        return meshes.Add(mesh, out _);
    }
    /// <summary>The id of a material. Again: the same id, counted.</summary>
    public uint Register(Material material) {
        uint id = materials.Add(material, out bool isNew);
        if (isNew) foreach (var form in forms.Values) Expect(material, form);
        return id;
    }
    /// <summary>Takes back one registration.</summary>
    public void UnregisterMesh(uint id) => meshes.Remove(id);
    /// <summary>Takes back one registration.</summary>
    public void UnregisterMaterial(uint id) => materials.Remove(id);
    /// <summary>None for an unknown id.</summary>
    public Material? GetMaterial(uint id) => materials.Find(id);

    /// <summary>
    /// A batch: arrays of instance values in one buffer, counted from the offset. Gives its id, never 0. Who says with which material alone it will be drawn
    /// spares the driver the programs of all others.
    /// </summary>
    public uint Add(ReadOnlySpan<BatchValue> values, GpuBuffer data, int offset = 0, uint material = 0) {
        MainThread.Check();
        if (offset < 0 || offset % 16 != 0) throw new ArgumentException("The data of a batch begin at a multiple of 16 bytes");
        foreach (var v in values)
            if (v.Address < 0 || v.Address % 16 != 0)
                throw new ArgumentException($"The array of {ValueName.TextOf(v.Name)} begins at byte {v.Address}: multiples of 16 are possible");
        var batch = new Batch(values.ToArray(), data, offset);
        batches.Add(++lastBatch, batch);
        if (material != 0) {
            if (materials.Find(material) is { } only) Expect(only, batch);
            return lastBatch;
        }
        int names = 0;
        foreach (var v in values) names = names * 31 + v.Name;
        if (forms.TryAdd(names, batch)) foreach (var one in materials.All) Expect(one, batch);
        return lastBatch;
    }

    // The driver begins with the programs, before a view sees the first instance.
    static void Expect(Material material, Batch form) {
        if (GlContext.Current is not { } context || !material.Alive()) return;
        var programs = material.Shader.Programs;
        ulong keywords = new ValueSource(null, null, material).Keywords(programs.File) | ShaderFile.Listed | form.Keywords(programs.File);
        for (int pass = 0; pass < programs.File.Passes.Count; pass++) programs.Expect(context, pass, keywords, LoadTime.Endless);
    }

    /// <summary>Takes a batch out; an unknown one is passed over.</summary>
    public void Remove(uint batch) => batches.Remove(batch);

    /// <summary>Gives a batch another buffer with the same content, usually a larger one.</summary>
    public void SetData(uint batch, GpuBuffer data) {
        if (!batches.TryGetValue(batch, out var b)) throw new ArgumentException($"There is no batch {batch}");
        b.SetData(data);
    }

    /// <summary>Nothing of it is drawn any more.</summary>
    public void Dispose() {
        all.Remove(this);
        batches.Clear();
    }

    internal static void Forget() => all.Clear();

    /// <summary>Asks every batch renderer what a view sees.</summary>
    internal static void Cull(ReadOnlySpan<Vector4> planes, LayerMask layers, bool isShadow, List<Seen> into, in Horizon horizon = default) {
        if (all.Count == 0) return;
        var view = new BatchView { Planes = new(planes.Length, Lifetime.Frame, clear: false), Layers = layers, IsShadow = isShadow, Horizon = horizon };
        planes.CopyTo(view.Planes.Span);
        foreach (var renderer in all.Snapshot()) {
            if (!renderer.HasBatches) continue;
            var output = (BatchOutput*)NativeHeap.Allocate(sizeof(BatchOutput), Lifetime.Frame);
            try { into.Add(new(renderer, output, renderer.culling(view, output))); } catch (Exception e) { Log.Exception(e); }
        }
    }

    /// <summary>Without any, nothing that it said before is worth a look; the memory may be gone with it.</summary>
    internal bool HasBatches => batches.Count > 0;
    internal Mesh? GetMesh(uint id) => meshes.Find(id);
    internal Batch? GetBatch(uint id) => batches.GetValueOrDefault(id);

    /// <summary>What one view sees of one renderer, as soon as the job is done.</summary>
    internal readonly struct Seen(BatchRenderer renderer, BatchOutput* output, JobHandle job) {
        public readonly BatchRenderer Renderer = renderer;
        public readonly JobHandle Job = job;
        public BatchOutput* Output => output;
    }

    /// <summary>Where shaders find the instance values of a batch.</summary>
    internal sealed class Batch(BatchValue[] values, GpuBuffer data, int offset) : InstanceData {
        static readonly int place = ValueName.IdOf("engine_ObjectToWorld"), probes = ValueName.IdOf("engine_SHCoefficients");

        GpuBuffer data = data;

        public void SetData(GpuBuffer next) => data = next;

        public bool IsThere => data.Alive();
        public override uint Buffer => data.GlId;
        public override uint Places => AddressOf(place);
        public override uint Probes => AddressOf(probes);
        public override uint AddressOf(ShaderValue value) => AddressOf(value.Id);

        uint AddressOf(int name) {
            foreach (var v in values) if (v.Name == name) return (uint)(offset + v.Address) / 16;
            return GlslWriter.NoAddress;
        }
    }

    // Counted registrations, found by number.
    sealed class Registry<T> where T : Asset {
        public sealed class Entry(T asset, uint id) {
            public readonly T Asset = asset;
            public readonly uint Id = id;
            public int Count;
        }

        readonly Dictionary<T, Entry> byAsset = [];
        readonly Dictionary<uint, Entry> byId = [];
        Entry? latest;                                  // thousands come at once, and neighbours are mostly alike
        uint last;

        public uint Add(T asset, out bool isNew) {
            MainThread.Check();
            isNew = false;
            if (latest?.Asset != asset && !byAsset.TryGetValue(asset, out latest)) {
                latest = new(asset, ++last);
                byAsset.Add(asset, latest);
                byId.Add(latest.Id, latest);
                isNew = true;
            }
            latest.Count++;
            return latest.Id;
        }

        public void Remove(uint id) {
            MainThread.Check();
            var known = latest?.Id == id ? latest : byId.GetValueOrDefault(id);
            if (known == null || --known.Count > 0) return;
            byId.Remove(id);
            byAsset.Remove(known.Asset);
            if (latest == known) latest = null;
        }

        public Dictionary<T, Entry>.KeyCollection All => byAsset.Keys;

        public T? Find(uint id) => byId.TryGetValue(id, out var known) && known.Asset.Alive() ? known.Asset : null;
    }
}
