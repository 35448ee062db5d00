using Engine.UI;

namespace Client.Showcase;

/// <summary>What was said lately, in small lines of a window for developers. The last one stands out.</summary>
sealed class SaidLines(int count) {
    readonly List<string> lines = [];
    GuiStyle? small, last;

    public void Add(string line) {
        lines.Add(line);
        if (lines.Count > count) lines.RemoveAt(0);
    }

    /// <summary>What is told of somebody who has left can't be seen any more.</summary>
    public void Forget(string name) => lines.RemoveAll(line => line.Contains(name));

    /// <summary>Inside OnGui.</summary>
    public void Draw() {
        if (small == null) {
            small = new(GuiStyle.Label) { FontSize = 14 };
            small.Margin.Top = small.Margin.Bottom = small.Padding.Top = small.Padding.Bottom = 1;
            last = new(small);
            last.Normal.Text = Pieces.Accent;
        }
        for (int i = 0; i < count; i++) Gui.Label(i < lines.Count ? lines[i] : "", i == lines.Count - 1 ? last : small);
    }
}
