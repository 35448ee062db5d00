/*
 * Answers each view with the draws and instances it sees. OnPerformCulling first brings buffers
 * and lists up to date, then reuses the answer of a known view or schedules two jobs: one writes a
 * mask of visible bits, the next turns it into draw commands. ListDraws prepares the ranges and
 * draws that all views share. The jobs read these lists and the batch records in place, so
 * WaitForJobs has to run before either changes.
 */
using Engine;
using Engine.Graphics;
using Engine.Jobs;
using Engine.Native;
using Vexmoor.CustomScene.Runtime.Jobs;

namespace Vexmoor.CustomScene.Runtime.Rendering;

// What a view sees.
public sealed unsafe partial class BatchManager {
    const int MostKnownViews = 16;

    readonly List<JobHandle> running = [];
    readonly List<KnownView> knownViews = [];
    NativeList<BatchRange> ranges;                      // as every view gets them
    NativeList<DrawSource> draws;                       // one for each window, range by range
    /// <summary>
    /// The sum over all listed windows, and so the length of the Visible list that a view gets.
    /// </summary>
    int instances;
    /// <summary>
    /// Set when windows come, go or get their batch ID; ListDraws clears it.
    /// </summary>
    bool drawsChanged;

    // Jobs read the records in place.
    void WaitForJobs() {
        foreach (var job in running) job.Wait();
        running.Clear();
    }

    void ListDraws() {
        drawsChanged = false;
        // Kept answers were built from the lists that are replaced here.
        foreach (var view in knownViews) view.Forget();
        ranges.Clear();
        draws.Clear();
        instances = 0;
        foreach (var (key, range) in _drawRangeInfo) {
            int first = draws.Count;
            foreach (var batch in range.Ptr->BatchInfos) {
                int firstInBatch = 0;
                for (int window = 0; window < batch.Ptr->HeapBlocks.Count; window++) {
                    int count = InstancesInWindow(batch.Ptr, window);
                    // FirstInstance starts again in each batch, FirstVisible runs on through all
                    // of them. With 60 instances listed before, a batch with windows of 100 and 40
                    // gets FirstInstance 0 and 100, FirstVisible 60 and 160.
                    draws.Add(new() { BatchInfo = batch, Window = window, FirstInstance = firstInBatch, Count = count, FirstVisible = instances });
                    firstInBatch += count;
                    instances += count;
                }
            }
            ranges.Add(new() {
                FirstDraw = first, DrawCount = draws.Count - first, Layer = key.Layer, RenderLayers = key.RenderingLayerMask,
                Shadows = (ShadowMode)key.ShadowCastingMode, TakesShadows = key.ReceiveShadows
            });
        }
    }

    /// <summary>The engine asks this for every camera, and for every light that casts shadows.</summary>
    JobHandle OnPerformCulling(BatchView view, BatchOutput* output) {
        UpdateBatchBuffers();
        var proxies = Renderer!.GetSubsceneProxies();
        uint layers = (uint)view.Layers.Bits, all = 0;
        foreach (var proxy in proxies) all |= proxy.LayerCullingMask;
        if ((all & layers) == 0 || draws.Count == 0) return default;

        foreach (var known in knownViews) if (known.Answer(view, output, out var before)) return before;

        var inputs = new NativeArray<CullingInput>(proxies.Count, Lifetime.Frame, clear: false);
        // A proxy on other layers still gets an entry: the mask below is allocated uncleared, so
        // its bits have to be cleared by the job.
        for (int i = 0; i < inputs.Length; i++) inputs[i] = proxies[i].CullingInput with { ClearVisibleOnly = (proxies[i].LayerCullingMask & layers) == 0 };
        var visible = (ulong*)NativeHeap.Allocate((nint)(VisibilityMaskAllocator.OnePastHighestUsedAddress / 8), Lifetime.Frame, clear: false);
        var planes = (PlanesSideBySide*)NativeHeap.Allocate(sizeof(PlanesSideBySide), Lifetime.Frame, clear: false);
        *planes = new(view.Planes.Span);
        int* seesAny = (int*)NativeHeap.Allocate(sizeof(int), Lifetime.Frame);
        var cull = new MeshRendererCullingJob {
            SeesAny = seesAny, CullingInputs = inputs, CullingOutputs = visible,
            CullingFrustumPlanes = planes, CullingLayerMask = layers, Horizon = view.Horizon,
        };
        var culling = Job.Each(cull, inputs.Length, 4);

        // In the memory of a known view the answer can serve again; without one the lists last for
        // this frame only.
        var place = PlaceForView();
        int rangeBytes = ranges.Count * sizeof(BatchRange), drawBytes = draws.Count * sizeof(BatchDraw);
        int bytes = rangeBytes + drawBytes + instances * sizeof(int);
        var lists = (byte*)(place == null ? NativeHeap.Allocate(bytes, Lifetime.Frame, clear: false) : place.Take(bytes));
        *output = new() {
            Ranges = (BatchRange*)lists, Draws = (BatchDraw*)(lists + rangeBytes), Visible = (int*)(lists + rangeBytes + drawBytes),
            RangeCount = ranges.Count, DrawCount = draws.Count, VisibleCount = instances
        };
        ranges.Span.CopyTo(new(output->Ranges, ranges.Count));
        var generate = new GenerateDrawCommandsJob {
            SeesAny = seesAny, Draws = draws.Pointer, Visibles = visible, DrawCommands = output, IsShadow = view.IsShadow,
        };
        // Depends on culling, because it reads the mask that culling writes.
        var job = Job.Each(generate, draws.Count, 8, culling);
        running.RemoveAll(static job => job.IsDone);
        running.Add(job);
        place?.Keep(view, *output, job);
        return job;
    }

    // That of the view that nobody has asked for longest. None when a single frame has more views than are worth keeping.
    KnownView? PlaceForView() {
        KnownView? oldest = null;
        // Views already asked for in this frame are passed over, as their lists may still be in
        // use. Only if that leaves none is a new place made, up to the limit.
        foreach (var known in knownViews) if (known.LastFrame != Time.Frame && (oldest == null || known.LastFrame < oldest.LastFrame)) oldest = known;
        if (oldest == null && knownViews.Count < MostKnownViews) knownViews.Add(oldest = new());
        return oldest;
    }
}
