namespace Engine.UI;

/// <summary>A component that says how large its object wants to be. Axis 0 is horizontal, 1 vertical.</summary>
public interface ILayoutInput {
    /// <summary>Works out its answers; the children have theirs already. Heights may follow from widths.</summary>
    void Measure(int axis);
    /// <summary>Never smaller than this.</summary>
    float MinSize(int axis);
    /// <summary>If there is room.</summary>
    float PreferredSize(int axis);
    /// <summary>Its share of what is left.</summary>
    float FlexibleSize(int axis);
}

/// <summary>A component that sets the rectangles of its children, or its own.</summary>
public interface ILayoutControl {
    /// <summary>Sets them along one axis; parents come first.</summary>
    void Arrange(int axis);
}
