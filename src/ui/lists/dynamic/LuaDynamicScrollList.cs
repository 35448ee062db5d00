using Client.Scripts;
using Engine;
using Engine.Scenes;

namespace Client.UI;

/// <summary>A dynamic list whose cells a script fills.</summary>
public sealed class LuaDynamicScrollList : DynamicScrollList {
    /// <summary>Fills a cell with a row, which counts from 0. The cell is its script, if it has one.</summary>
    public delegate void GetCellByIndex(int index, object cell);

    readonly Dictionary<int, int> m_ItemUsingMatchList = [];            // the row that each cell shows
    GetCellByIndex? cellByIndexCallback;

    /// <summary>Shows so many rows and one more; 0 fills those that are there anew.</summary>
    public void SetData(int lens) {
        m_ItemUsingMatchList.Clear();
        if (lens == 0) SetLayoutDirty(); else SetData<int>([.. Enumerable.Range(1, lens + 1)]);
    }

    /// <summary>Who fills the cells.</summary>
    public void SetCellByIndexCallback(GetCellByIndex? callback) {
        cellByIndexCallback = callback;
        m_ItemUsingMatchList.Clear();
        SetLayoutDirty();
    }

    private protected override float Margin => Template.RectTransform.Size[(int)LayoutType];
    private protected override void Made(DynamicListItem cell) => cell.SceneObject.Get<LA_LuaComponent>()?.InitLua(false);
    private protected override void Left(int place) => m_ItemUsingMatchList.Remove(place);

    private protected override void Shows(int place, int row, DynamicListItem cell) {
        if (cellByIndexCallback == null || m_ItemUsingMatchList.TryGetValue(place, out int shown) && shown == row) return;
        m_ItemUsingMatchList[place] = row;
        try { cellByIndexCallback(row, (object?)cell.SceneObject.Get<LA_LuaComponent>()?.GetLuaInstanceTable() ?? cell); } catch (Exception e) {
            Log.Exception(e, this);
        }
    }
}
