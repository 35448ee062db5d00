using Engine.Graphics;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>Animates the parts of a figure by jobs. Whoever builds that sets <see cref="Make"/>; without it the graphs of <see cref="RD_Utils"/> animate everybody.</summary>
public abstract class DOTSAnimator {
    /// <summary>For a renderer and the name of its object.</summary>
    internal static Func<MeshRenderer, string, DOTSAnimator>? Make;

    /// <summary>Loads a skeleton, and tells whether it is there.</summary>
    public abstract void InitAnimatorAsync(string skeletonPath, Action<bool>? onCompleteCallBack, string? boneRootPath, string? clipRootPath);
    public abstract void SetBoneMap(Dictionary<string, Transform> boneMap);
    public abstract void SetUniversalAnimatorID(int universalAnimatorID, bool recursively);
    public abstract void SetProxyUpdateFrequency(int updateFrequency, bool recursively);
    public abstract void SetMaterials(List<Material> mats, bool bUserPersistentGPUSkinOn);
    public abstract void SetMaterial(Material mat);
    public abstract void AddChildAnimator(DOTSAnimator childAnimator);
    public abstract void RemoveChildAnimator(DOTSAnimator childAnimator);
    public abstract void Play(string clipPath, bool playImmediately);
    public abstract void SetLoop(bool loop);
    public abstract void SetTime(float time);
    public abstract void SetSpeed(float speed);
    /// <summary>It shows the clip; without one, whatever it was last told to play.</summary>
    public abstract bool CheckLoaded(string? clipPath);
    /// <summary>Lets go of everything; it can be made ready again.</summary>
    public abstract void Dispose();
}
