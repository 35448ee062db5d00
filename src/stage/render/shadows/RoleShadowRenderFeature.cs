/*
 * Packs the places, turns and sizes of the shadows that RoleShadowManager holds into one buffer,
 * and draws them with one DrawMany call. AddPasses decides for a view whether there is anything to
 * draw and asks for depth; Draw then fills the array, sends it and picks the mesh. Array, buffer
 * and meshes are kept from one draw to the next, and OnDestroyed frees the buffer.
 */
using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Graphics;

namespace Client.Stage;

/// <summary>Draws the soft shadows of all figures at once, on whatever lies below them.</summary>
[Stored]
public sealed partial class RoleShadowRenderFeature : RenderFeature {
    const int maxInstanceCount = 256;

    static readonly ValueName roleBuffer = "RoleTSRBuffer", isFlat = "_IsFlat";

    public Material? instancedMaterial;

    readonly Vector4[] TSRData = new Vector4[maxInstanceCount * 3];         // all places, then all turns, then all sizes
    GpuBuffer? TSRBuffer;
    Mesh? cubeMesh, quadMesh;

    public RoleShadowRenderFeature() => (Name, Position) = ("RoleShadow", PassPosition.BeforeTransparent);

    protected override void OnDestroyed() {
        TSRBuffer?.DestroyNow();
        TSRBuffer = null;
    }

    protected override void AddPasses(RenderView view) {
        if (!view.SeesWorld() || !instancedMaterial.Alive()) return;
        if (RoleShadowManager.Present is not { } manager || manager.GetOrderedShadowList().Count == 0) return;
        view.NeedsDepth = true;
        view.Add(this);
    }

    protected override void Draw(RenderView view, CommandList commands) {
        var shadows = RoleShadowManager.Instance.GetRenderData();
        // Shadows past the 256th are left out, since each block has fixed room. Shadow 5 fills
        // entries 5, 261 and 517.
        int count = Math.Min(shadows.Length, maxInstanceCount);
        for (int i = 0; i < count; i++) {
            TSRData[i] = shadows[i].position;
            TSRData[maxInstanceCount + i] = shadows[i].rotation.AsVector4();
            TSRData[maxInstanceCount * 2 + i] = shadows[i].scale;
        }
        TSRBuffer ??= new(TSRData.Length, 16, "RoleTSRBuffer");
        // The whole array is sent, with stale entries past count; DrawMany gets count, so those
        // aren't drawn.
        commands.Write<Vector4>(TSRBuffer, TSRData);
        instancedMaterial!.SetBuffer(roleBuffer, TSRBuffer);
        bool flat = RoleShadowManager.IsPoorDevice();
        instancedMaterial.SetFloat(isFlat, flat ? 1 : 0);
        var mesh = flat ? quadMesh ??= Asset.BuiltIn<Mesh>("Quad") : cubeMesh ??= Asset.BuiltIn<Mesh>("Cube");
        commands.DrawMany(mesh!, count, instancedMaterial);
    }
}
