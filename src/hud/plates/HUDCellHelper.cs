using Engine;
using Engine.Graphics;
using Engine.Native;
using Engine.UI;

namespace Client.Hud;

/// <summary>Has the elements of one kind, each in a cell of somebody's, and draws them in one mesh. Until it gets its mesh it has room for none.</summary>
public abstract unsafe class HUDCellHelper<TCell>(string name) : HUDBaseHelper(name) where TCell : unmanaged, ICell {
    /// <summary>How many quads a new cell may have.</summary>
    protected byte m_iMaxUVNum;
    protected NativeArray<TCell> cells;
    (BaseHUDComponent? Owner, CellIndexRecorder? Index)[] m_kHUDCompList = [];
    TCell none;                                         // takes what is meant for a cell that isn't there

    /// <summary>Gives it a mesh, and room for so many cells of so many quads.</summary>
    internal void Open(MMeshGraphic? mesh, int most, byte quads, Camera worldCam, Camera? uiCam, UIRect root) {
        if (mesh == null) return;
        _init(mesh, most, worldCam, uiCam, root);
        (m_iMaxLen, m_iMaxUVNum, cells, m_kHUDCompList) = (most, quads, new(most), new (BaseHUDComponent?, CellIndexRecorder?)[most]);
    }

    /// <summary>Cells in use.</summary>
    internal int Count => m_iCellDataNum;

    protected bool Create(BaseHUDComponent owner, CellIndexRecorder index) {
        index.SetValue(-1);
        if (m_iCellDataNum >= m_iMaxLen) Compact();
        if (m_iCellDataNum >= m_iMaxLen) return false;
        WaitForJob();
        cells.Pointer[m_iCellDataNum].Init(m_iMaxUVNum);
        m_kHUDCompList[m_iCellDataNum] = (owner, index);
        index.SetValue(m_iCellDataNum++);
        return true;
    }

    /// <summary>The cell itself goes with the next picture.</summary>
    protected void Remove(CellIndexRecorder index) {
        if ((uint)index.m_iIndex < (uint)m_iCellDataNum) m_kHUDCompList[index] = default;
        index.SetValue(-1);
    }

    /// <summary>A cell to change. A wrong number is told, and what is done to it has no effect.</summary>
    protected ref TCell At(int index) {
        WaitForJob();
        if (Has(index)) return ref cells.Pointer[index];
        Log.Error("不合法");
        none.Init(0);
        return ref none;
    }

    protected bool Has(int index) => (uint)index < (uint)m_iCellDataNum;

    /// <summary>Drops what belongs to nobody, and gives each cell that can be seen its place in the mesh. False: there is nothing to draw.</summary>
    protected bool _preDraw(in DrawView view) {
        WaitForJob();
        (m_bStartJob, m_iPrimOffset) = (false, 0);
        Compact();
        m_iCountOfJob = m_iCellDataNum;
        for (int i = 0; i < m_iCellDataNum; i++) {
            ref var cell = ref cells.Pointer[i];
            var (owner, index) = (m_kHUDCompList[i].Owner!, m_kHUDCompList[i].Index);
            float shown = owner.ShownOf(index);
            var (at, isSeen) = owner.Anchor(cell.IsOverHead, view);
            if (isSeen && 4 * (m_iPrimOffset + cell.Quads) >= MostVertices) {
                m_iCountOfJob = i;
                break;
            }
            cell.Place(at, owner.Shift, m_iPrimOffset, isSeen ? shown : 0);
            if (isSeen && shown > 0) m_iPrimOffset += cell.Quads;
        }
        EnsureMeshCapacity(4 * m_iPrimOffset);
        m_bStartJob = m_iCellDataNum > 0;
        return m_bStartJob;
    }

    /// <summary>Somebody who has an element here is no longer there.</summary>
    protected virtual void Tell(BaseHUDComponent lost) { }

    // The last one takes the place of one that goes; their lists change places too, to be used again.
    void Compact() {
        for (int i = 0; i < m_iCellDataNum;) {
            var (owner, index) = m_kHUDCompList[i];
            if (owner is { IsFinish: false } && owner.IsValidate()) {
                i++;
                continue;
            }
            if (owner is { IsFinish: false }) Tell(owner);
            if (index?.m_iIndex == i) index.SetValue(-1);
            WaitForJob();
            int last = --m_iCellDataNum;
            (cells.Pointer[i], cells.Pointer[last]) = (cells.Pointer[last], cells.Pointer[i]);
            m_kHUDCompList[i] = m_kHUDCompList[last];
            if (i != last) m_kHUDCompList[i].Index?.SetValue(i);
            m_kHUDCompList[last] = default;
        }
    }

    /// <summary>Gives everything back. Owners lose their cells.</summary>
    public override void UnInit() {
        base.UnInit();
        foreach (var (_, index) in m_kHUDCompList) index?.SetValue(-1);
        foreach (ref var cell in cells.Span) cell.Dispose();
        none.Dispose();
        cells.Dispose();
        (m_kHUDCompList, m_iMaxLen, m_iCellDataNum, m_iPrimOffset, m_kMeshGraphic) = ([], 0, 0, 0, null);
    }

    public override string ToString() => $"HUDCompList count = {m_iCellDataNum}";
}
