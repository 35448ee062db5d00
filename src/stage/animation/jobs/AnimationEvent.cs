namespace Vexmoor.DOTSAnimation;

/// <summary>A moment of a clip, or a while, at which somebody wants to be told two numbers. Times are shares of the clip.</summary>
public struct AnimationEvent {
    public float NormalizeTime, NormalizeEndTime;
    public int Value1, Value2;
    /// <summary>In every pass, not only in the first.</summary>
    public bool IsLoopTrigger;
    /// <summary>In every frame from its start to its end.</summary>
    public bool IsContinuousTrigger;
    internal bool HasTriggered;
}

/// <summary>One that has happened, until the main thread tells it.</summary>
struct PendingAnimationEvent { public int UpdateIndex, Value1, Value2; }
