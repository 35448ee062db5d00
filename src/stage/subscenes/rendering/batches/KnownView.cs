using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Jobs;
using Engine.Native;

namespace Vexmoor.CustomScene.Runtime.Rendering;

/// <summary>What a view saw. From the same place it sees the same again, as long as nothing comes or goes.</summary>
sealed unsafe class KnownView : IDisposable {
    readonly Vector4[] planes = new Vector4[6];
    LayerMask layers;
    bool isShadow, isKnown;
    int horizon;
    byte* memory;
    int room;
    BatchOutput output;
    JobHandle job;

    /// <summary>Whoever got its lists in this frame may still read them.</summary>
    public int LastFrame { get; private set; }

    /// <summary>Gives what it saw, if it is that view.</summary>
    public bool Answer(in BatchView view, BatchOutput* into, out JobHandle job) {
        job = this.job;
        if (!isKnown || (isShadow, horizon, layers) != (view.IsShadow, view.Horizon.Mark, view.Layers)) return false;
        if (!view.Planes.Span.SequenceEqual(planes)) return false;
        (*into, LastFrame) = (output, Time.Frame);
        return true;
    }

    /// <summary>Memory for its lists, that stays until another view takes its place.</summary>
    public void* Take(int bytes) {
        (isKnown, LastFrame) = (false, Time.Frame);
        if (bytes <= room) return memory;
        NativeHeap.Free(memory);
        room = bytes + bytes / 4;                       // a few more may come
        return memory = (byte*)NativeHeap.Allocate(room, clear: false);
    }

    /// <summary>The lists in its memory belong to this view; the job fills them.</summary>
    public void Keep(in BatchView view, in BatchOutput seen, JobHandle by) {
        if (view.Planes.Length != planes.Length) return;
        view.Planes.Span.CopyTo(planes);
        (layers, isShadow, horizon, output, job, isKnown) = (view.Layers, view.IsShadow, view.Horizon.Mark, seen, by, true);
    }

    public void Forget() => isKnown = false;

    public void Dispose() => NativeHeap.Free(memory);
}
