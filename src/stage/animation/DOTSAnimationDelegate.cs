namespace Vexmoor.DOTSAnimation;

/// <summary>What somebody wants to hear of the animation by jobs. Each may be left out.</summary>
public sealed class DOTSAnimationDelegate {
    /// <summary>An animator can move its part, or lets go of it.</summary>
    public Action<DOTSAnimator>? OnAnimatorInited, OnAnimatorDisposed;
    /// <summary>A file is asked for.</summary>
    public Action<DOTSAnimator>? OnSkeletonStartLoad, OnAnimationClipStartLoad;
    /// <summary>It has come, or not.</summary>
    public Action<DOTSAnimator, bool>? OnSkeletonLoaded, OnAnimationClipLoaded;
    /// <summary>Jobs can get a part, or have lost it.</summary>
    public Action<DOTSAnimationProxy>? OnDOTSProxyCreated, OnDOTSProxyDisposed;
}
