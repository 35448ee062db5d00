using System.Numerics;
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>A cell that is as high as its text.</summary>
public sealed partial class TextListItem : DynamicListItem {
    [Stored] public Label? text;

    /// <inheritdoc/>
    public override Vector2 ComputeItemSize(object? data) => new(text!.Rect.Size.X, text.Measure(data as string ?? "", text.Rect.Size.X).Y);

    /// <inheritdoc/>
    public override void RefreshItem(object? data, Vector2 size) {
        text!.Text = data as string ?? "";
        base.RefreshItem(data, size);
    }
}
