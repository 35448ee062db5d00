using Engine.Graphics;

namespace Vexmoor.CustomScene.Runtime.Rendering;

/// <summary>Gathers what changes in a buffer of the GPU, and brings it there in one go.</summary>
public unsafe interface IBufferUploader : IDisposable {
    /// <summary>Notes bytes for an address; both numbers are multiples of 16.</summary>
    void AddData(void* src, int bufferAddress, int sizeInBytes);
    void Upload();
    void UpdateGraphicsBuffer(GpuBuffer buffer);
}
