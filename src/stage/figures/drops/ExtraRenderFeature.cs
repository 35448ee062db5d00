/*
 * Draws the Drop batches of ExtraRender2DManager in a pass of its own, one step after
 * PassPosition.BeforeTransparent. AddPasses queues the feature for views that see the world; Draw
 * then asks the manager for its batches, passing the camera's forward direction. Nothing is
 * registered here: RD_Utils.TickDropItem does that in the late frame.
 */
using Engine;
using Engine.Graphics;
using Vexmoor;

namespace Client.Stage;

/// <summary>Draws what lies on the ground: one draw for each picture.</summary>
[Stored]
public sealed partial class ExtraRenderFeature : RenderFeature {
    static readonly ValueName mainTexture = "_MainTex";

    public Mesh? m_kMesh;
    public Material? m_kMaterial;

    public ExtraRenderFeature() => (Name, Position) = ("ExtraRender", PassPosition.BeforeTransparent + 1);

    protected override void OnCreated() { if (!m_kMesh.Alive() || !m_kMaterial.Alive()) GS_Debug.LogError("kMesh or kMaterial is null"); }

    protected override void AddPasses(RenderView view) { if (view.SeesWorld()) view.Add(this); }

    protected override void Draw(RenderView view, CommandList commands) {
        // Tested at each draw, since OnCreated only logs what is missing and leaves the feature in
        // place.
        if (!m_kMesh.Alive() || !m_kMaterial.Alive()) return;
        const int kind = (int)CharacterAnimationEnum.ExtraRender_Type_Enum.Drop;
        if (ExtraRender2DManager.Instance.GetExtraRenderData(kind, view.Camera.Transform.Forward) is not { } config) return;
        foreach (var batch in config.m_kAtlasBatches) {
            if (!batch.m_kAtlasTexture.Alive()) continue;
            batch.m_kBlock.SetTexture(mainTexture, batch.m_kAtlasTexture);
            commands.DrawMany(m_kMesh, batch.m_kMatrixs, batch.m_iCount, m_kMaterial, values: batch.m_kBlock);
        }
    }
}
