/*
 * Gives each piece's grass its places in one texture, then culls and draws it for one camera after
 * another. Culling first brings places and pixels of dirty pieces up to date, then starts jobs
 * that mark and list what is seen; GenerateCommandBuffer waits for them and turns the lists into
 * draws. The jobs use native arrays that the main thread replaces and frees, so that may only
 * happen once _cullingJobHandle is done. Cameras share these arrays, so one has to be drawn before
 * the next is culled.
 */
using System.Numerics;
using System.Runtime.InteropServices;
using Engine;
using Engine.Graphics;
using Engine.Jobs;
using Engine.Maths;
using Engine.Native;
using Format;

namespace Vexmoor.CustomScene.Runtime.Grass;

// Where grass lies in the texture, and how what a camera sees of it is drawn.
public unsafe partial class GrassRenderer {
    const int ListLength = 4096, FirstSide = 256;       // numbers that one draw can read, pixels of the texture at first

    GpuBuffer _visibilityBuffer = null!;
    Texture2D _grassDataTexture = null!;
    readonly int[] _tempArray = new int[ListLength];
    readonly List<(int Batch, int First, int Count)> draws = [];            // of the numbers in that array
    NativeArray<int> _visibilityData;
    NativeArray<byte> _visibilityMask;
    NativeArray<Vector4> _frustumPlanes;
    NativeArray<VisibilityRange> _visibilityRange;
    JobHandle _cullingJobHandle;
    bool hasTold;                                       // that there is no room

    void CreateBuffers() {
        _frustumPlanes = new(6);
        (_visibilityData, _visibilityMask) = (new(InitialBufferCount), new(InitialBufferCount));
        _visibilityBuffer = new(ListLength, sizeof(int), "Grass in view");
        CreateTexture(FirstSide);
    }

    void CreateTexture(int side) {
        if (_grassDataTexture.Alive()) _grassDataTexture.DestroyNow();
        // Each pixel holds one Vector4 just as Write lays it down. Point filtering matters: a mix
        // of neighbours would blend matrix rows and ruin the packed halves.
        _grassDataTexture = new(side, side, TextureFormat.Rgba32Float, linear: true) {
            Name = "GrassDataTexture", Filter = TextureFilter.Point, Wrap = TextureWrap.Clamp,
        };
        // The old texture is gone by now, so each material's values need the new one. Initialize
        // therefore makes these values before it calls CreateBuffers.
        foreach (var values in _materialPropertyBlocks) values.SetTexture(GrassShaderPropertyId.GrassDataTexture, _grassDataTexture);
    }

    void DisposeBuffers() {
        _grassDataTexture.DestroyNow();
        _visibilityBuffer.DestroyNow();
        _frustumPlanes.Dispose();
        _visibilityData.Dispose();
        _visibilityMask.Dispose();
        _visibilityRange.Dispose();
    }

    // ---- places ----

    void UpdateGrassProxies() {
        if (_dirtyProxies.Count == 0) return;
        // Room comes first for all dirty pieces, because the sizes below depend on the highest
        // place in use; pixels are written only when the texture has its final size.
        foreach (var proxy in _dirtyProxies) GiveRoom(proxy.Ptr);
        int used = (int)_heapAllocator.OnePastHighestUsedAddress, all = 0;
        foreach (var batch in _batches) all += batch.Ptr->NumGrasses;
        // The mask is indexed by place, gaps included, and the list needs room for each batch's
        // full count, so the larger of the two decides. With 600 the length becomes 1024. Old
        // contents are dropped, which is fine only because Culling has waited for the jobs.
        if (Math.Max(used, all) > _visibilityMask.Length) {
            int length = (int)BitOperations.RoundUpToPowerOf2((uint)Math.Max(used, all));
            _visibilityData.Dispose();
            _visibilityMask.Dispose();
            (_visibilityData, _visibilityMask) = (new(length), new(length));
        }
        // A grass takes four pixels, so a side of 256 has room for 16384. With 20000 places in use
        // the side doubles once, to 512, which holds 65536.
        int side = _grassDataTexture.Width;
        while (side * side / 4 < used) side *= 2;
        if (side > _grassDataTexture.Width) {           // other places for all
            CreateTexture(side);
            foreach (var proxy in _grassProxies.Values) _dirtyProxies.Add(proxy);
        }
        foreach (var proxy in _dirtyProxies) Write(proxy.Ptr);
        _dirtyProxies.Clear();
    }

    void GiveRoom(GrassProxy* proxy) {
        // A piece that has its block keeps it, so a dirty one is merely written again at the same
        // places.
        if (!proxy->HeapBlock.Empty || proxy->GrassCount == 0) return;
        proxy->HeapBlock = _heapAllocator.Allocate((ulong)proxy->GrassCount, 1);
        // A piece without room stays in _grassProxies; Culling passes over its layers, and it gets
        // another try when some other piece is removed.
        if (!proxy->HeapBlock.Empty || hasTold) return;
        hasTold = true;
        Log.Error($"There is room for {MaxGrassCount} grasses: some pieces of the world stay bare");
    }

    // Each has two pixels by two: three rows of its matrix, and its colour and the ground's slope in half the bits.
    void Write(GrassProxy* proxy) {
        if (proxy->HeapBlock.Empty) return;
        int width = _grassDataTexture.Width, across = width / 2, slot = (int)proxy->HeapBlock.begin;
        var pixels = (Vector4*)_grassDataTexture.Pixels.Pointer;
        for (int i = 0; i < proxy->GrassCount; i++, slot++) {
            var grass = proxy->Grasses[i];
            // Places run along rows of grasses, each two pixels high. With a width of 256, 128 fit
            // across, so slot 300 is in row 2 at 44, and its first pixel is at x 88, y 4.
            var to = pixels + slot / across * 2 * width + slot % across * 2;
            // Transposing turns rows into columns that can be stored whole. The grass's position,
            // the fourth column before, ends up as the last number of each of the three pixels.
            var rows = grass.Matrix.Transposed;
            (to[0], to[1], to[width]) = (rows.C0, rows.C1, rows.C2);
            var (colour, normal) = (grass.Color, grass.Normal);
            to[width + 1] = new(
                PackTwoHalves(colour.R, colour.G), PackTwoHalves(colour.B, colour.A),
                PackTwoHalves(normal.X, normal.Y), PackTwoHalves(normal.Z, 0));
        }
        // Only the pixel rows that the block touches are uploaded. With 128 across, a block from
        // 100 up to 300 touches grass rows 0 to 2, so first is 0 and end is 6.
        int first = (int)proxy->HeapBlock.begin / across * 2, end = ((int)proxy->HeapBlock.end - 1) / across * 2 + 2;
        _grassDataTexture.Upload(new(0, first, width, end - first));
    }

    /// <summary>
    /// The first half goes into the low 16 bits, the second into the high ones: 1 and 0.5 give the
    /// bits 0x38003C00. The result only carries bits and means nothing as a number.
    /// </summary>
    static float PackTwoHalves(float half1, float half2) =>
        BitConverter.Int32BitsToSingle(BitConverter.HalfToUInt16Bits((Half)half2) << 16 | BitConverter.HalfToUInt16Bits((Half)half1));

    // ---- what a camera sees ----

    /// <summary>Begins to look; the drawing of the same camera waits for that.</summary>
    public void Culling(Camera camera) {
        // Jobs of an earlier camera may still read the arrays that UpdateGrassProxies is about to
        // replace.
        _cullingJobHandle.Wait();
        UpdateGrassProxies();
        int layers = 0;
        foreach (var batch in _batches) layers += batch.Ptr->Elements.Count;
        if (layers == 0) return;
        Runtime.FrustumPlanes.FromCamera(camera, _frustumPlanes);
        // One range for each batch, at the same index; GenerateCommandBuffer relies on that to
        // find the batch.
        if (_visibilityRange.Length != _batches.Count) {
            _visibilityRange.Dispose();
            _visibilityRange = new(_batches.Count);
        }
        // Sized for all layers but not cleared; layers without room are skipped, so only the first
        // count entries are filled, and the job runs over just those.
        var inputs = new NativeArray<GrassCullingJobInput>(layers, Lifetime.Frame, clear: false);
        int count = 0, first = 0;
        for (int i = 0; i < _batches.Count; i++) {
            var batch = _batches[i].Ptr;
            var box = _meshes[batch->MeshIndex]!.Bounds;
            float far = _materials[batch->MaterialIndex].GetFloat(GrassShaderPropertyId.Far) * Reach;
            foreach (var layer in batch->Elements) {
                if (layer.Proxy->HeapBlock.Empty) continue;
                inputs[count++] = new() {
                    Layer = layer, GrassDataOffset = (int)layer.Proxy->HeapBlock.begin,
                    GrassBoundsCenter = box.Centre, GrassBoundsExtent = box.Extents, Far = far,
                };
            }
            // Each batch gets a stretch as long as all its grasses, so lists can't run into each
            // other even when everything is seen. Batches of 100 and 50 begin at 0 and 100.
            _visibilityRange[i] = new() { Offset = first };
            first += batch->NumGrasses;
        }
        var cull = new GrassCullingJob {
            CullingMode = GrassCullingMode.Chunk, Inputs = inputs, FrustumPlanes = _frustumPlanes, Eye = camera.Transform.Position,
            CullingOutput = _visibilityMask.Pointer,
        };
        var list = new GrassVisibilityJob {
            GrassBatches = _batches, GrassVisibilityMask = _visibilityMask.Pointer,
            VisibilityRanges = _visibilityRange, Visibilities = _visibilityData.Pointer,
        };
        // Listing reads the marks, so it starts only after all layers have been culled.
        _cullingJobHandle = Job.Each(list, _batches.Count, 1, after: Job.Each(cull, count, 4));
    }

    /// <summary>A draw for each batch, and further ones when a list is full.</summary>
    public void GenerateCommandBuffer(CommandList commandBuffer) {
        _cullingJobHandle.Wait();
        if (_batches.Count == 0) return;
        int listed = 0;
        for (int i = 0; i < _visibilityRange.Length; i++) {
            var range = _visibilityRange[i];
            // A long range is split over several lists. With 1000 listed and a range of 5000, 3096
            // numbers fill the list and are drawn, and the other 1904 begin the next one at 0.
            // Drawing as soon as it is full keeps count above 0, so the loop ends.
            while (range.Count > 0) {
                int count = Math.Min(range.Count, ListLength - listed);
                _visibilityData.Span.Slice(range.Offset, count).CopyTo(_tempArray.AsSpan(listed));
                draws.Add((i, listed, count));
                (range.Offset, range.Count, listed) = (range.Offset + count, range.Count - count, listed + count);
                if (listed == ListLength) Draw(commandBuffer, ref listed);
            }
        }
        Draw(commandBuffer, ref listed);
    }

    void Draw(CommandList commandBuffer, ref int listed) {
        if (listed == 0) return;
        commandBuffer.Write<int>(_visibilityBuffer, _tempArray.AsSpan(0, listed));
        foreach (var (index, first, count) in draws) {
            var batch = _batches[index].Ptr;
            var values = _materialPropertyBlocks[batch->MaterialIndex];
            // The batches of one list share the buffer; this tells the shader where the numbers of
            // this one begin.
            values.SetInt(GrassShaderPropertyId.VisibleOffset, first);
            values.SetBuffer(GrassShaderPropertyId.VisibilityBuffer, _visibilityBuffer);
            commandBuffer.DrawMany(_meshes[batch->MeshIndex]!, count, _materials[batch->MaterialIndex], values: values);
        }
        draws.Clear();
        listed = 0;
    }
}
