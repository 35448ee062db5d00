/*
 * Lets either the base class or an IPoolObject on the copy handle its coming and going.
 * UT_PrefabPoolManager calls OnInstanceInit once a copy is loaded, OnGet as it is delivered and
 * OnRecycle as it is given back. Release returns the record, not the copy, to the static pool.
 */
using Engine;
using Vexmoor.Base;

namespace Client.Content;

/// <summary>A pooled effect or model. One with an <see cref="IPoolObject"/> is told when it comes and goes, and isn't switched on and off.</summary>
public partial class UT_PooledGFX : UT_PooledSceneNode {
    const int maxFrame = 600, maxInPool = 10;

    /// <summary>
    /// InitializePool puts a new pool here; records taken before that go back to the new one, since
    /// Release reads the field when called.
    /// </summary>
    static SceneNodePool<UT_PooledGFX> gfxPool = new(0);

    IPoolObject? m_poolObject;

    public static new void InitializePool(int initialCapacity) => gfxPool = new(initialCapacity);
    public static new UT_PooledGFX GetPooledObject() => gfxPool.Get();

    public override void OnInstanceInit(EngineObject obj, long id) {
        base.OnInstanceInit(obj, id);
        m_poolObject = m_go!.Get<IPoolObject>();
    }

    protected override bool SwitchesItself => m_poolObject != null;

    public override void OnGet() {
        if (m_poolObject == null) {
            base.OnGet();
            return;
        }
        OnGetResetParent();
        m_poolObject.OnGetFromPool();
    }

    public override void OnRecycle() {
        if (m_poolObject == null) {
            base.OnRecycle();
            return;
        }
        OnRecycleResetData();
        m_poolObject.OnReleaseToPool();
    }

    /// <summary>Stays where it is to the eye.</summary>
    public override void ReParentToPool() {
        // A dead pool node counts as null, so the copy ends up without a parent, not under a
        // destroyed one.
        var node = CoreSetting.m_kPoolNode.Alive() ? CoreSetting.m_kPoolNode : null;
        if (m_trans.Alive() && m_trans.Parent != node) m_trans.SetParent(node, true);
    }

    public override bool OnCheckRecycle(int frameCount) => ReleaseByTime(frameCount, maxFrame);
    public override int GetMaxExistInPool() => maxInPool;

    public override void Release(bool release = true) => gfxPool.Release(this);

    public override partial void Renew();
}
