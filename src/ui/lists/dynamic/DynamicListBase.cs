using System.Numerics;
using Engine;
using Engine.Scenes;

namespace Client.UI;

/// <summary>Rows of any size, which are measured once.</summary>
public abstract partial class DynamicListBase : Component, IRenewed {
    /// <summary>Every cell is a copy of it, and it measures the rows.</summary>
    [Stored] public DynamicListItem? m_ItemTemplate;

    private protected readonly List<object> m_Datas = [];
    private protected readonly List<Vector2> m_ItemsSize = [];
    bool m_IsDataDirty = true, m_IsLayoutDirty = true;

    /// <summary>The template, which a list can't do without.</summary>
    private protected DynamicListItem Template =>
        m_ItemTemplate.Alive() ? m_ItemTemplate : throw new InvalidOperationException($"The list \"{Name}\" has no m_ItemTemplate");
    /// <summary>There are other rows, which are measured in the next frame.</summary>
    private protected bool IsDataDirty => m_IsDataDirty;
    /// <summary>Rows have changed, and are placed in the next frame.</summary>
    private protected bool IsLayoutDirty => m_IsLayoutDirty;

    /// <summary>How many rows there are.</summary>
    public int DataCount => m_Datas.Count;

    /// <summary>All rows are measured again.</summary>
    public virtual void SetDataDirty() => m_IsDataDirty = m_IsLayoutDirty = true;
    /// <summary>The rows are placed again.</summary>
    public virtual void SetLayoutDirty() => m_IsLayoutDirty = true;

    /// <summary>Shows other rows.</summary>
    public virtual void SetData<T>(List<T>? datas) {
        if (datas == null) return;
        m_Datas.Clear();
        foreach (var data in datas) m_Datas.Add(data!);
        SetDataDirty();
    }

    /// <summary>One more row.</summary>
    public virtual void AddData<T>(T? data) {
        if (data == null) return;
        m_Datas.Add(data);
        if (!m_IsDataDirty) m_ItemsSize.Add(Template.ComputeItemSize(data));
        SetLayoutDirty();
    }

    /// <summary>Some more rows.</summary>
    public virtual void AddData<T>(List<T>? datas) { foreach (var data in datas ?? []) AddData(data); }

    /// <summary>Measures all rows.</summary>
    protected virtual void ComputeItemSize() {
        m_ItemsSize.Clear();
        foreach (object data in m_Datas) m_ItemsSize.Add(Template.ComputeItemSize(data));
    }

    /// <summary>Places the rows.</summary>
    protected abstract void HandleLayout();

    /// <summary>Its cells have gone.</summary>
    private protected virtual void ForgetCells() { }

    void IRenewed.Renew() {
        m_Datas.Clear();
        ForgetCells();
        SetDataDirty();
    }

    protected override void OnUpdate() {
        if (m_IsDataDirty) {
            m_IsDataDirty = false;
            ComputeItemSize();
        }
        if (!m_IsLayoutDirty) return;
        m_IsLayoutDirty = false;                        // first: what is placed may ask for another layout
        HandleLayout();
    }
}
