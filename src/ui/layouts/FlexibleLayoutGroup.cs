using Engine.UI;

namespace Client.UI;

/// <summary>A row that can become a column while it is shown.</summary>
public partial class FlexibleLayoutGroup : LineLayout {
    /// <summary>Which way the children follow each other.</summary>
    public enum Direction {
        /// <summary>A row.</summary>
        Horizontal,
        /// <summary>A column.</summary>
        Vertical
    }

    /// <summary>Row or column. Content files say it with "vertical".</summary>
    public Direction m_Direction { get => Vertical ? Direction.Vertical : Direction.Horizontal; set => Vertical = value == Direction.Vertical; }

    /// <summary>Collects the children and works out the widths.</summary>
    public void CalculateLayoutInputHorizontal() => Measure(0);
    /// <summary>Works out the heights.</summary>
    public void CalculateLayoutInputVertical() => Measure(1);
    /// <summary>Places the children from left to right.</summary>
    public void SetLayoutHorizontal() => Arrange(0);
    /// <summary>Places them from top to bottom.</summary>
    public void SetLayoutVertical() => Arrange(1);
}
