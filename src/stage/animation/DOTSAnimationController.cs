using Engine.Scenes;

namespace Vexmoor.DOTSAnimation;

/// <summary>What a part shall do from the next round of jobs on; until then they read the values of before.</summary>
public sealed class DOTSAnimationController {
    readonly DOTSAnimationProxy proxy;
    internal DataFileHandle? Skeleton, Clip;            // on their way in, each held once
    internal Dictionary<string, Transform>? BoneMap;
    internal bool IsBoneMapNew;
    internal float? Time, Speed;
    internal bool? Loop;
    internal int? UniversalAnimatorID, UpdateFrequency;
    internal readonly List<AnimationEvent> Events = [];

    internal DOTSAnimationController(DOTSAnimationProxy proxy) => this.proxy = proxy;

    /// <summary>Seconds from the start of the clip, of the one that is about to begin if there is one.</summary>
    public void SetTime(float time) {
        float length = GetCurrentClipDuration();
        Time = IsLoop && length > 0 ? ProxyAnimationStateJob.WrapTime(time, length) : time;
        MarkInPending();
    }

    /// <summary>1 as it was made, 0 stands still, below 0 backwards.</summary>
    public void SetSpeed(float speed) {
        Speed = speed;
        MarkInPending();
    }

    public void SetLoop(bool loop) {
        Loop = loop;
        MarkInPending();
    }

    /// <summary>With a frequency of 2 it gets a new pose in every second frame; its number says in which.</summary>
    public void SetUpdateFrequency(int updateFrequency, int universalAnimatorID) {
        (UpdateFrequency, UniversalAnimatorID) = (Math.Max(1, updateFrequency), universalAnimatorID);
        MarkInPending();
    }

    /// <summary>The nodes that follow bones, by the names of those.</summary>
    public void SetBoneMap(Dictionary<string, Transform> boneMap) {
        (BoneMap, IsBoneMapNew) = (boneMap, true);
        MarkInPending();
    }

    /// <summary>The callback of the part hears of it while <see cref="DOTSAnimationManagerSettings.EnableAnimationEvents"/> is on.</summary>
    public void RegisterEvent(in AnimationEvent moment) {
        if (!(moment.NormalizeTime >= 0)) {
            DOTSDebug.LogError($"A moment of a clip can't lie before its start: {moment.NormalizeTime}, {moment.Value1}, {moment.Value2}");
            return;
        }
        Events.Add(moment);
        MarkInPending();
    }

    public bool IsLoop => Loop ?? proxy.IsLoop;

    /// <summary>0 without a clip.</summary>
    public float GetCurrentClipDuration() => (Clip ?? proxy.Clip)?.Clip is { IsValid: true } clip ? clip.time : 0;

    internal void TakeSkeleton(DataFileHandle file) {
        Exchange(ref Skeleton, file);
        MarkInPending();
    }

    internal void TakeClip(DataFileHandle file) {
        Exchange(ref Clip, file);
        MarkInPending();
    }

    static void Exchange(ref DataFileHandle? slot, DataFileHandle file) {
        DOTSAnimationManager.Instance!.Loader.UnloadProxyData(slot);
        slot = file;
    }

    void MarkInPending() => DOTSAnimationManager.Instance?.Updater.EnqueueProxyToPendingIndexQueue(proxy);
}
