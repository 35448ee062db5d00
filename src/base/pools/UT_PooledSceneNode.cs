using System.Numerics;
using Client.Base;
using Engine;
using Engine.Scenes;

namespace Vexmoor.Base;

/// <summary>
/// What the template pool knows of one copy: whose it is, whether somebody has it, and where it goes next.
/// It never destroys the scene object; the owner unloads that by its number.
/// </summary>
public partial class UT_PooledSceneNode : IRenewed {
    const int MaxSleepFrame = 2400;

    /// <summary>Below this lie the idle copies of the newer pool.</summary>
    public const string PrefabPool = "[PrefabPool]";

    /// <summary>Where pooled objects are parked out of sight.</summary>
    public static Vector3 hidePosition = new(10000, 10000, 10000);
    public static SceneNodePool<UT_PooledSceneNode> pool = new(0);

    public Transform? m_trans;
    public SceneObject? m_go;
    protected int m_loadType;
    public bool m_inUse;
    public string? m_resName;
    public long m_resId = -1;
    public int lastUseFrame;
    public Transform? m_parent;
    public bool m_needReparent;
    protected int maxExistInPool = 5;
    protected bool m_alreadyClear;
    protected Vector3 _mPos;
    protected Quaternion _mRot = Quaternion.Identity;

    /// <summary>Whoever has it, if they may end before they give it back.</summary>
    public ICanEnd? Owner;

    public int loadType => m_loadType;

    // ---- Records

    /// <summary>Makes the record pool with so many records in it.</summary>
    public static void InitializePool(int initialCapacity) => pool = new SceneNodePool<UT_PooledSceneNode>(initialCapacity);

    public static UT_PooledSceneNode GetPooledObject() => pool.Get();

    /// <summary>Empties the record, and gives it back unless told otherwise.</summary>
    public virtual void Release(bool release = true) {
        if (release) pool.Release(this); else Renew();
    }

    public virtual partial void Renew();

    // ---- Loading

    /// <summary>For a copy that is still loading.</summary>
    public virtual void PreInitialize(int loadType, string resName) {
        m_loadType = loadType;
        m_resName = resName;
    }

    public virtual void Initialize(int loadType, string resName, EngineObject obj, int id) {
        PreInitialize(loadType, resName);
        OnInstanceInit(obj, id);
        m_inUse = false;
        m_needReparent = false;
    }

    /// <summary>The load is complete.</summary>
    public virtual void OnInstanceInit(EngineObject obj, long id) {
        m_resId = id;
        m_go = (SceneObject)obj;
        m_trans = m_go.Transform;
        m_alreadyClear = false;
    }

    public void SetResId(long id) => m_resId = id;

    public long GetResId() => m_resId;

    /// <summary>The owner no longer wants what is still loading.</summary>
    public void SetAlreadyClear() => m_alreadyClear = true;

    public bool IsAlreadyClear() => m_alreadyClear;

    // ---- Handing out and taking back

    /// <summary>Where the object goes when it is handed out; without a parent it stays where it is.</summary>
    public void PreSetParent(Transform? parent, Vector3 pos, Quaternion rot) {
        _mPos = pos;
        _mRot = rot;
        if (!parent.Alive()) return;
        m_parent = parent;
        m_needReparent = true;
    }

    /// <summary>It lies in a pool, or below something that does: whose it was, has gone.</summary>
    public static bool IsIdle(Transform place) {
        if (place.SceneObject.ActiveInTree) return false;
        while (place.Parent is { } parent) {
            if (parent == CoreSetting.m_kPoolNode) return true;
            place = parent;
        }
        return place.Name == PrefabPool;
    }

    /// <summary>Its object comes to its user: it hangs where it belongs and is as new before it is switched on.</summary>
    public virtual void OnGet() {
        OnGetResetParent();
        if (m_go.Alive()) m_go.Active = true;
    }

    /// <summary>It isn't switched on and off for each user.</summary>
    protected virtual bool SwitchesItself => false;

    public void OnGetResetParent() {
        m_inUse = true;
        if (!m_go.Alive()) return;
        if (m_needReparent) m_trans!.SetParent(m_parent.Alive() ? m_parent : null, false);
        m_go.Renew(SwitchesItself);
        if (m_needReparent) m_trans!.SetLocalPose(_mPos, _mRot);
    }

    public virtual void OnRecycle() {
        OnRecycleResetData();                           // first: it may try to come back once more as it goes
        if (m_go.Alive() && m_go.Active) m_go.Active = false;
    }

    /// <summary>Marks the record idle from now on, without touching the object.</summary>
    public void OnRecycleResetData() {
        m_inUse = false;
        m_parent = null;
        m_needReparent = false;
        Owner = null;
        ResetLastUseFrame();
    }

    public virtual void ReParentToPool() {
        var node = CoreSetting.m_kPoolNode.Alive() ? CoreSetting.m_kPoolNode : null;
        if (m_trans.Alive() && m_trans.Parent != node) m_trans.SetParent(node, false);
    }

    // ---- Idle time

    public void ResetLastUseFrame() => lastUseFrame = Time.Frame;

    /// <summary>True when it has been idle for more than so many frames.</summary>
    public bool ReleaseByTime(int frameCount, int maxSleepFrame = MaxSleepFrame) =>
        !m_inUse && frameCount - lastUseFrame > maxSleepFrame;

    public virtual bool OnCheckRecycle(int frameCount) => ReleaseByTime(frameCount);

    public virtual int GetMaxExistInPool() => maxExistInPool;

    /// <summary>Records for one thread.</summary>
    public class SceneNodePool<T> where T : UT_PooledSceneNode, new() {
        readonly Pool<T> objects = new(static () => new());

        public SceneNodePool(int initialCapacity) => PreInitialize(initialCapacity);

        public void PreInitialize(int initialCapacity) {
            for (int i = 0; i < initialCapacity; i++) objects.GiveBack(new T());
        }

        public T Get() => objects.Take();

        /// <summary>An idle record; none when there is none.</summary>
        public T? MoveNext() => objects.TakeOldest();

        public void Release(T obj) => objects.GiveBack(obj);
    }
}
