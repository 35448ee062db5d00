using Engine;
using Engine.Motion;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>A component that makes its object a model of the scene, which scripts know by a number.</summary>
public interface ISceneStaticModelBinding {
    int ModelId { get; set; }
}

/// <summary>What a model is for.</summary>
public enum SceneModelType {
    Normal,
    /// <summary>A sky of its own, which goes along with the camera.</summary>
    SkyboxForRoll
}

/// <summary>A model of the scene. Without a number above 0 scripts don't know it, but it still fades when it hides the player.</summary>
public sealed partial class SceneModelBinding : Component, ISceneStaticModelBinding {
    [Stored] public int m_iId;
    [Stored] public SceneModelType m_kModelType;
    [Stored] public bool m_bEnableOcclusionFade = true;
    /// <summary>Fades to its own value, not to that of the scene.</summary>
    [Stored] public bool m_bCustomFade;
    [Stored] public float m_fFadeIntansity;

    public int ModelId { get => m_iId; set => m_iId = value; }

    protected override void OnEnabled() { if (m_iId > 0) SceneStaticModelManager.Instance.Register(m_iId, this); }

    protected override void OnDisabled() => SceneStaticModelManager.Instance.Leave(this);
}

/// <summary>A model of the scene that moves.</summary>
public sealed partial class GPUSkinningPlayerMonoWithBinding : Animator, ISceneStaticModelBinding {
    [Stored] public int m_kId;

    public int ModelId { get => m_kId; set => m_kId = value; }

    protected override void OnEnabled() {
        base.OnEnabled();
        if (m_kId > 0) SceneStaticModelManager.Instance.Register(m_kId, this);
    }

    protected override void OnDisabled() {
        base.OnDisabled();
        SceneStaticModelManager.Instance.Leave(this);
    }
}
