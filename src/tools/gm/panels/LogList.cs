using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.Tools;

/// <summary>Lines of text of which only those in view have a row.</summary>
public sealed partial class LogList : CellScrollView, ICellSource {
    /// <summary>The row that all others are copies of; it has a label.</summary>
    [Stored] public UIRect? Row { get; set; }

    readonly List<string> lines = [];
    readonly Stack<SceneObject> idle = new();

    public int DataCount => lines.Count;

    /// <summary>Shows other lines, from the last one on.</summary>
    public void SetData(List<string> data) {
        lines.Clear();
        lines.AddRange(data);
        (Source, Count) = (this, lines.Count);
        FillFromEnd();
    }

    public void AddData(string line) => AddData([line]);

    /// <summary>More lines at the end. Who looks at the last one goes on seeing the last one.</summary>
    public void AddData(IEnumerable<string> more) {
        bool followsEnd = DistanceToEnd < 8;
        lines.AddRange(more);
        (Source, Count) = (this, lines.Count);
        if (followsEnd) FillFromEnd(); else Refresh();
    }

    float DistanceToEnd => Content is { } content && Viewport is { } view ? content.Size.Y - view.Size.Y - content.AnchoredPosition.Y : 0;

    public SceneObject? Take(int index) => idle.TryPop(out var row) ? row : Row.Alive() ? Row.SceneObject.Copy(Content) : null;

    public void Return(Transform cell) {
        cell.SceneObject.Active = false;
        idle.Push(cell.SceneObject);
    }

    public void Fill(Transform cell, int index) { if (cell.SceneObject.GetBelow<Label>(true) is { } label) label.Text = lines[index]; }
}
