using Silk.NET.OpenGL;

namespace Engine.Graphics;

/// <summary>
/// Tells when the GPU is through with what it was asked for. A driver that draws with the processor gives the lock behind each of its pictures back as soon
/// as that is done, while the thread that has opened it may still write there: into memory that is somebody else's by then, which ends the process.
/// So all of them are held here for some frames.
/// </summary>
internal sealed class GpuFences(GL gl, bool isSoftware) {
    const int Frames = 2;

    readonly Queue<(int Frame, nint Fence)> held = [];

    /// <summary>How many there are.</summary>
    public int Held => held.Count;

    /// <summary>Passed once all is done that was asked for until now.</summary>
    public nint Make() => gl.FenceSync(SyncCondition.SyncGpuCommandsComplete, SyncBehaviorFlags.None);

    /// <summary>Waits so many nanoseconds at most.</summary>
    public bool IsPassed(nint fence, ulong wait = 0) => gl.ClientWaitSync(fence, SyncObjectMask.Bit, wait) is not GLEnum.TimeoutExpired;

    public void Give(nint fence) {
        if (!isSoftware) { gl.DeleteSync(fence); return; }
        int now = Time.Frame;                           // another thread's
        held.Enqueue((now, fence));
        while (now - held.Peek().Frame > Frames) gl.DeleteSync(held.Dequeue().Fence);
    }

    /// <summary>Such a driver ends its picture here: before another target, and before anything that the picture may need is written or copied.</summary>
    public void Hold() { if (isSoftware) Give(Make()); }
}
