using Client.Base;
using Engine;

namespace Vexmoor.Base;

/// <summary>Keeps used objects of a class that is chosen at run time. Any thread; the hooks for idle objects run under the lock.</summary>
public sealed class SceneNodePool(Type referenceType, double delay = 0) {
    readonly Pool<object> m_kObjects = new(static () => throw new NotSupportedException());      // made outside of the lock
    readonly Type m_ReferenceType = referenceType;

    public int m_iUsingReferenceCount;
    public int m_iGetObjectCount;
    public int m_iPushObjectCount;
    public int m_iCreateObjectCount;
    public int m_iRemoveReferenceCount;
    public readonly double m_dAutoReleaseDelay = delay;
    public double m_dLastUsedTime;

    /// <summary>Called with each object that the pool makes.</summary>
    public Action<object>? OnCreateObject;
    /// <summary>Called with each idle object that is handed out.</summary>
    public Action<object>? OnGetObject;
    /// <summary>Called with each object that comes back.</summary>
    public Action<object>? OnPushObject;
    /// <summary>Called with each idle object that <see cref="RemoveAll"/> drops.</summary>
    public Action<object>? OnReleaseObject;

    /// <summary>T must be exactly the class of the pool.</summary>
    public T GetObject<T>() where T : class =>
        typeof(T) == m_ReferenceType ? (T)GetObject() : throw new Exception("Type is invalid.");

    public object GetObject() {
        m_iUsingReferenceCount++;
        m_iGetObjectCount++;
        m_dLastUsedTime = Time.Game;
        lock (m_kObjects) {
            if (m_kObjects.TakeIdle() is { } idle) {
                OnGetObject.Tell(idle);
                return idle;
            }
        }
        m_iCreateObjectCount++;
        var made = Activator.CreateInstance(m_ReferenceType)!;
        OnCreateObject.Tell(made);
        return made;
    }

    /// <summary>Takes an object back; one that is idle already is refused.</summary>
    public void PushItem(object reference) {
        lock (m_kObjects) {
            if (!m_kObjects.GiveBack(reference)) throw new Exception("The reference has been released.");
            OnPushObject.Tell(reference);
        }
        m_iPushObjectCount++;
        m_iUsingReferenceCount--;
        m_dLastUsedTime = Time.Game;
    }

    /// <summary>Drops every idle object.</summary>
    public void RemoveAll() {
        lock (m_kObjects) {
            m_iRemoveReferenceCount += m_kObjects.Count;
            while (m_kObjects.TakeOldest() is { } idle) OnReleaseObject.Tell(idle);
        }
    }
}
