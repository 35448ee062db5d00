using Client.Base;
using Vexmoor.Base;

namespace HUDUber;

/// <summary>Keeps the nodes of panels that have gone, for the next ones. What nobody has wanted for long is dropped.</summary>
public sealed class MeshUINodePool : SingletonBehaviour<MeshUINodePool> {
    /// <summary>Frames.</summary>
    public const int ExpireFrame = 600;

    readonly Pool<Graphic> m_kTextPool = new(static () => new Text()), m_kImagePool = new(static () => new Image());
    readonly Pool<Graphic> m_kPanelPool = new(static () => new Panel()), m_kLayoutPool = new(static () => new Layout());
    int m_iCurFrame;

    public override void Uninit() {
        m_kTextPool.Clear();
        m_kImagePool.Clear();
        m_kPanelPool.Clear();
        m_kLayoutPool.Clear();
    }

    /// <summary>An idle one, or a new one.</summary>
    public Graphic? GetNode(GraphicType type) => type switch {
        GraphicType.Text => m_kTextPool.Take(),
        GraphicType.Image => m_kImagePool.Take(),
        GraphicType.Panel => m_kPanelPool.Take(),
        GraphicType.Layout => m_kLayoutPool.Take(),
        _ => null
    };

    public void ReleaseNode(Graphic node) {
        node.m_iRecycleFrame = m_iCurFrame;
        (node switch { Text => m_kTextPool, Image => m_kImagePool, Panel => m_kPanelPool, _ => m_kLayoutPool }).GiveBack(node);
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
    void Trim(Pool<Graphic> pool) { while (pool.Oldest is { } oldest && IsExpired(oldest)) pool.TakeOldest(); }
}
