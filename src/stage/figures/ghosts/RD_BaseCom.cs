namespace Client.Stage;

/// <summary>What more a visual can have, by kind.</summary>
public enum VisibleCom_Type_Enum { Ghost }

/// <summary>Something that a visual carries along, and that gets its ticks.</summary>
public class RD_BaseCom {
    protected bool m_bCanUpdate, m_bActive;
    protected RD_VisibleBase? m_kRoot;

    public virtual void Build(RD_VisibleBase root, object[] objs) {
        m_kRoot = root;
        Active();
    }

    public void Active() => m_bCanUpdate = m_bActive = true;

    public bool IsActive() => m_bActive;

    /// <summary>Ends it; at once, or when it is through with what it does.</summary>
    public virtual void DeActive(bool needDestroy) {
        m_bCanUpdate = false;
        if (needDestroy) Release();
        m_bActive = false;
    }

    public virtual void Tick() { }
    public virtual void Release() { }
}
