using Engine.Motion;

namespace Client.Stage;

/// <summary>A visual with an animator. Visuals are not built yet.</summary>
public class RD_Visible_Animator : RD_VisibleBase {
    /// <summary>The model is drawn with its depth pressed flat, as figures of the interface are.</summary>
    public bool m_bIs2DSimulation = true;

    public Animator? m_kAnimatorComponent;
}

/// <summary>The one that serves all models.</summary>
public class RD_Visible_UniversalAnimator : RD_Visible_Animator;
