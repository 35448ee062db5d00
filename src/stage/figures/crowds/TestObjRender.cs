using Engine;
using Engine.Graphics;
using Engine.Maths;

namespace Client.Stage;

/// <summary>A thing on the ground that looks different in every frame, to see whether changes arrive.</summary>
public sealed partial class TestObjRender : RD_ExtraRenderObject {
    [Stored] public List<Sprite> m_kTestSprites = [];

    readonly RandomSource random = new(1);

    protected override void OnStart() => RD_Utils.RegisterExtraRender(this);
    protected override void OnDestroyed() => RD_Utils.UnRegisterExtraRender(this);

    public override RenderInstanceData? GetRenderInstanceData() {
        if (m_kTestSprites.Count > 0) m_kSprite = m_kTestSprites[random.Range(0, m_kTestSprites.Count)];
        return base.GetRenderInstanceData();
    }
}
