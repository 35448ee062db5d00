using Engine;
using Engine.Graphics;
using Engine.Scenes;

namespace Vexmoor;

/// <summary>Tells an effect's material how long the effect has been running.</summary>
public partial class HVFXShaderHelper : Component {
    static readonly ValueName c_Prop_PastTime = "_PastTime";

    [Stored] public Material? m_Mat;
    double? m_StartTime;                                // none until the first frame of each use

    protected override void OnEnabled() {
        if (!m_Mat.Alive()) m_Mat = SceneObject.Get<Renderer>()?.OwnMaterial();
        m_StartTime = null;
    }

    protected override void OnUpdate() {
        m_StartTime ??= Time.Game;
        if (m_Mat.Alive()) m_Mat.SetFloat(c_Prop_PastTime, (float)(Time.Game - m_StartTime));
    }
}
