using Vexmoor.Base;

namespace HUDUber;

/// <summary>Keeps the nodes of panels that have gone, for the next ones. What nobody has wanted for long is dropped.</summary>
public sealed class MeshUINodePool : SingletonBehaviour<MeshUINodePool> {
    /// <summary>Frames.</summary>
    public const int ExpireFrame = 600;

    readonly Queue<Graphic> m_kTextPool = new(128), m_kImagePool = new(512), m_kPanelPool = new(128), m_kLayoutPool = new(128);
    int m_iCurFrame;

    public override void Uninit() {
        m_kTextPool.Clear();
        m_kImagePool.Clear();
        m_kPanelPool.Clear();
        m_kLayoutPool.Clear();
    }

    /// <summary>An idle one, or a new one.</summary>
    public Graphic? GetNode(GraphicType type) => type switch {
        GraphicType.Text => m_kTextPool.TryDequeue(out var text) ? text : new Text(),
        GraphicType.Image => m_kImagePool.TryDequeue(out var image) ? image : new Image(),
        GraphicType.Panel => m_kPanelPool.TryDequeue(out var panel) ? panel : new Panel(),
        GraphicType.Layout => m_kLayoutPool.TryDequeue(out var layout) ? layout : new Layout(),
        _ => null
    };

    public void ReleaseNode(Graphic node) {
        node.m_iRecycleFrame = m_iCurFrame;
        (node switch { Text => m_kTextPool, Image => m_kImagePool, Panel => m_kPanelPool, _ => m_kLayoutPool }).Enqueue(node);
    }

    public void LateUpdateEveryThreeFrame() {
        m_iCurFrame += 3;
        Trim(m_kTextPool);
        Trim(m_kImagePool);
        Trim(m_kPanelPool);
        Trim(m_kLayoutPool);
    }

    /// <summary>It has been idle for too long.</summary>
    public bool IsExpired(Graphic node) => unchecked((uint)(m_iCurFrame - node.m_iRecycleFrame)) > ExpireFrame;

    // The oldest come first.
    void Trim(Queue<Graphic> pool) { while (pool.TryPeek(out var oldest) && IsExpired(oldest)) pool.Dequeue(); }
}
