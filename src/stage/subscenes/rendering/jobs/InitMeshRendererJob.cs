using Engine.Jobs;
using Engine.Maths;
using Format;
using Vexmoor.CustomScene.Runtime.Rendering;

namespace Vexmoor.CustomScene.Runtime.Jobs;

/// <summary>Works out where the renderers of a new piece stand; the memory may hold anything before.</summary>
public unsafe struct InitMeshRendererJob : IItemJob {
    public UnmanagedArrayOffset<UnmanagedOffset<MeshRendererData.Unmanaged>> MeshRendererDataArray;
    public byte* ByteBuffer;
    public MeshRendererProxy* MeshRendererProxies;

    public void Run(int index) {
        var data = MeshRendererDataArray.GetItem(ByteBuffer, index).GetPtr(ByteBuffer);
        var place = Matrix4.Pose(data->Position, data->Rotation, data->Scale);
        MeshRendererProxies[index] = new() { ObjectToWorld = new(place), WorldToObject = new(place.Inverse), State = MeshRendererProxyState.Initialized };
    }
}
