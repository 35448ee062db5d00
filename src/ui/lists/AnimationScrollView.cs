using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>A <see cref="Carousel"/>, on the same object, whose cells belong to scripts.</summary>
public partial class AnimationScrollView : Component {
    const float SelectSeconds = 0.35f;

    /// <summary>Its copies are the cells.</summary>
    [Stored] public SceneObject? cellPrefab {
        get;
        set {
            field = value;
            TakeTemplate();
        }
    }

    Action<int>? onSelectionChanged, onRenderWidget;
    Action<Transform, int>? onCreateWidget;
    Carousel? scroller;

    /// <summary>The item in the middle, -1 before there is one.</summary>
    public int SelectedIndex => Find()?.SelectedItem ?? -1;

    /// <summary>How many items there are.</summary>
    public void SetItemNum(int num) { if (Find() is { } carousel) carousel.Count = num; }

    /// <summary>Called with a new cell and the number of cells with it.</summary>
    public void SetCreateWidegtFunc(Action<Transform, int>? callBack) => onCreateWidget = callBack;
    /// <summary>Called with the item that a cell shows from now on.</summary>
    public void SetRenderWidegtFunc(Action<int>? callBack) => onRenderWidget = callBack;
    /// <summary>Called with the item that has come to the middle.</summary>
    public void SetSelectionChanged(Action<int>? callback) => onSelectionChanged = callback;

    /// <summary>Brings an item to the middle.</summary>
    public void SelectCell(int index) { if (index != SelectedIndex && Find() is { } carousel) carousel.ScrollTo(index, SelectSeconds); }

    /// <summary>Destroys the cells. There are no items until somebody says how many.</summary>
    public void ClearChilds() {
        SetItemNum(0);
        Find()?.ClearCells();
    }

    /// <summary>Nobody is called any more. Whoever comes next hears of the first item in the middle.</summary>
    public void Clear() {
        Find()?.ForgetSelected();
        (onSelectionChanged, onRenderWidget) = (null, null);
        onCreateWidget = null;
    }

    // Scripts may fill a carousel that has never been active.
    Carousel? Find() {
        if (scroller.Alive()) {
            if (!scroller.CellTemplate.Alive()) TakeTemplate();        // a copy that is used again has forgotten it
            return scroller;
        }
        scroller = SceneObject.Get<Carousel>();
        if (scroller == null) return null;
        scroller.CellMade = (cell, number) => onCreateWidget.Tell(cell, number);
        scroller.CellFilled = (_, item) => onRenderWidget.Tell(item);
        scroller.Selected.Add(UpdateSelection);
        TakeTemplate();
        return scroller;
    }

    // Scripts can only give one when the component is there, and maybe the items, too.
    void TakeTemplate() {
        if (!scroller.Alive() || !cellPrefab.Alive() || scroller.CellTemplate == cellPrefab) return;
        if (scroller.CellTemplate.Alive()) scroller.ClearCells();        // they are copies of another one
        scroller.CellTemplate = cellPrefab;
        scroller.Refresh();
    }

    void UpdateSelection(int index) {
        scroller!.Refresh();
        DrawNearestLast(index);
        onSelectionChanged.Tell(index, this);
    }

    // An item's cell is the one with its number, counted round and round.
    void DrawNearestLast(int index) {
        var cells = scroller!.Cells;
        for (int away = cells.Count / 2; away >= 0; away--)
            for (int i = 0; i < cells.Count; i++) {
                int steps = Math.Abs(i - index % cells.Count);
                if (Math.Min(steps, cells.Count - steps) == away && cells[i].Alive()) cells[i].SiblingIndex = int.MaxValue;
            }
    }

    /// <inheritdoc/>
    protected override void OnCreated() => Find();
}
