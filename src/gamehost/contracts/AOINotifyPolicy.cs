namespace Kestrix.GameHost;

/// <summary>How the entities that see another one hear of its changes.</summary>
public enum AOINotifyPolicy {
    /// <summary>They ask at their own pace, and the changes wait for them.</summary>
    PULL,

    /// <summary>At once.</summary>
    PUSH,
}
