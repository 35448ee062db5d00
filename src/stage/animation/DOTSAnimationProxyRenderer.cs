using Engine;
using Engine.Graphics;
using Engine.Maths;

namespace Vexmoor.DOTSAnimation;

/// <summary>What draws an animated part: its shaders are told where the bones lie.</summary>
public sealed unsafe class DOTSAnimationProxyRenderer(MeshRenderer meshRenderer) {
    IReadOnlyList<Material> materials = [];
    bool hasUpdatedBounds;

    public MeshRenderer MeshRenderer => meshRenderer;

    /// <summary>Its mesh bends with bones; else it is drawn as it was made.</summary>
    public bool IsGPUSkinOn { get; private set; }

    /// <summary>Materials that other passes ask whether it bends.</summary>
    public void SetMaterials(IReadOnlyList<Material> materials) {
        this.materials = materials;
        if (IsGPUSkinOn) TellMaterials();
    }

    // The index of the lightmap stays: it would light the part from there.
    internal void SetGPUSkinState(bool isOn, int firstMatrix) {
        IsGPUSkinOn = isOn && DOTSAnimationManagerSettings.Instance.EnableGPUSkin;
        if (!meshRenderer.Alive()) return;
        meshRenderer.LightmapScaleOffset = new(firstMatrix, IsGPUSkinOn ? 0 : 1, 0, 0);
        TellMaterials();
    }

    void TellMaterials() {
        foreach (var material in materials) if (material.Alive()) material.SetKeyword(DOTSAnimatorConst.ShaderProperty.GpuSkinOn, IsGPUSkinOn);
    }

    internal void WatchSight(int* seenAt) { if (meshRenderer.Alive()) meshRenderer.SeenAt = seenAt; }

    /// <summary>Once: its box holds the mesh at rest, and where the bones have moved. False until there is a mesh.</summary>
    internal bool TryUpdateBounds(Bounds bones) {
        if (hasUpdatedBounds || !meshRenderer.Alive()) return true;
        if (!meshRenderer.Mesh.Alive()) return false;
        var box = meshRenderer.Mesh.Bounds;
        box.Include(bones);
        (meshRenderer.LocalBounds, hasUpdatedBounds) = (box, true);
        return true;
    }
}
