using Engine.Graphics;
using Engine.Jobs;
using Engine.Native;
using Vexmoor.CustomScene.Runtime.Jobs;

namespace Vexmoor.CustomScene.Runtime.Rendering;

// What a view sees.
public sealed unsafe partial class BatchManager {
    readonly List<JobHandle> running = [];
    NativeList<BatchRange> ranges;                      // as every view gets them
    NativeList<DrawSource> draws;                       // one for each window, range by range
    int instances;
    bool drawsChanged;

    // Jobs read the records in place.
    void WaitForJobs() {
        foreach (var job in running) job.Wait();
        running.Clear();
    }

    void ListDraws() {
        drawsChanged = false;
        ranges.Clear();
        draws.Clear();
        instances = 0;
        foreach (var (key, range) in _drawRangeInfo) {
            int first = draws.Count;
            foreach (var batch in range.Ptr->BatchInfos) {
                int firstInBatch = 0;
                for (int window = 0; window < batch.Ptr->HeapBlocks.Count; window++) {
                    int count = InstancesInWindow(batch.Ptr, window);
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

        var inputs = new NativeArray<CullingInput>(proxies.Count, Lifetime.Frame, clear: false);
        for (int i = 0; i < inputs.Length; i++) inputs[i] = proxies[i].CullingInput with { ClearVisibleOnly = (proxies[i].LayerCullingMask & layers) == 0 };
        var visible = (ulong*)NativeHeap.Allocate((nint)(VisibilityMaskAllocator.OnePastHighestUsedAddress / 8), Lifetime.Frame, clear: false);
        var planes = (PlanesSideBySide*)NativeHeap.Allocate(sizeof(PlanesSideBySide), Lifetime.Frame, clear: false);
        *planes = new(view.Planes.Span);
        int* seesAny = (int*)NativeHeap.Allocate(sizeof(int), Lifetime.Frame);
        var culling = Job.Each(new MeshRendererCullingJob { SeesAny = seesAny, CullingInputs = inputs, CullingOutputs = visible, CullingFrustumPlanes = planes, CullingLayerMask = layers }, inputs.Length, 4);

        (output->RangeCount, output->DrawCount, output->VisibleCount) = (ranges.Count, draws.Count, instances);
        output->Ranges = Copied(ranges);
        output->Draws = (BatchDraw*)NativeHeap.Allocate(draws.Count * sizeof(BatchDraw), Lifetime.Frame, clear: false);
        output->Visible = (int*)NativeHeap.Allocate(instances * sizeof(int), Lifetime.Frame, clear: false);
        var job = Job.Each(new GenerateDrawCommandsJob { SeesAny = seesAny, Draws = draws.Pointer, Visibles = visible, DrawCommands = output, IsShadow = view.IsShadow }, draws.Count, 8, culling);
        running.RemoveAll(static job => job.IsDone);
        running.Add(job);
        return job;
    }

    static T* Copied<T>(NativeList<T> from) where T : unmanaged {
        var copy = (T*)NativeHeap.Allocate(from.Count * sizeof(T), Lifetime.Frame, clear: false);
        from.Span.CopyTo(new(copy, from.Count));
        return copy;
    }
}
