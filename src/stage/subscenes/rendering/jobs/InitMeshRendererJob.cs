using Engine.Jobs;
using Engine.Maths;
using Format;
using Vexmoor.CustomScene.Runtime.Rendering;

namespace Vexmoor.CustomScene.Runtime.Jobs;

/// <summary>Works out where the renderers of a new piece stand.</summary>
public unsafe struct InitMeshRendererJob : IItemJob {
    public UnmanagedArrayOffset<UnmanagedOffset<MeshRendererData.Unmanaged>> MeshRendererDataArray;
    public byte* ByteBuffer;
    public MeshRendererProxy* MeshRendererProxies;

    public void Run(int index) {
        var proxy = MeshRendererProxies + index;
        if (proxy->State != MeshRendererProxyState.NotInitialized) return;
        var data = MeshRendererDataArray.GetItem(ByteBuffer, index).GetPtr(ByteBuffer);
        var place = Matrix4.Pose(data->Position, data->Rotation, data->Scale);
        (proxy->ObjectToWorld, proxy->WorldToObject, proxy->State) = (new(place), new(place.Inverse), MeshRendererProxyState.Initialized);
    }
}
