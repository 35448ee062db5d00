namespace Vexmoor.Base;

/// <summary>An object that <see cref="HObjectPool{T}"/> can hold.</summary>
public interface IPool {
    /// <summary>Called when the object leaves the pool; its Dispose runs when it comes back.</summary>
    void Revive();
}
