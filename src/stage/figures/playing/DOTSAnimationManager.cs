namespace Client.Stage;

/// <summary>The clips of animation by jobs. There is none until somebody builds it.</summary>
public abstract class DOTSAnimationManager {
    public static DOTSAnimationManager? Instance;

    public abstract bool IsResourceExisted(string clipPath);
    /// <summary>Answers the number of the load, with which the callback comes; 0 when there is no such clip.</summary>
    public abstract long PreLoadAnimation(string clipPath, Action<long>? onComplete);
    public abstract void UnloadPersistentResource(string resourcePath);
}

/// <summary>What of it is on.</summary>
public sealed class DOTSAnimationManagerSettings {
    public static DOTSAnimationManagerSettings Instance { get; } = new();

    /// <summary>Figures play at all while it is in use, and parts may have animators of their own.</summary>
    public bool EnableCustom2 = true, EnableCustom3 = true;
}

public static class DOTSAnimatorConst {
    public static class Ext {
        /// <summary>The ending of its clips, in place of ".anim".</summary>
        public const string AnimationClip = ".vacf";
    }
}
