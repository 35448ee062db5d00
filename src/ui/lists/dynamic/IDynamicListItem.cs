using System.Numerics;

namespace Client.UI;

/// <summary>What a cell of a dynamic list can do.</summary>
public interface IDynamicListItem {
    /// <summary>The room that a row takes.</summary>
    Vector2 ComputeItemSize(object? data);
    /// <summary>Shows a row.</summary>
    void RefreshItem(object? data, Vector2 size);
}
