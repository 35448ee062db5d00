namespace Client.UI;

/// <summary>How an atlas finds places for its pictures.</summary>
public enum BOX_PACKER_TYPE {
    /// <summary>As low as possible. It fills the size that it has, and never grows while pictures are added.</summary>
    Skellan = 0,
    /// <summary>Where the least room is wasted; never grows while pictures are added.</summary>
    MAX_RECT = 1,
    /// <summary>In rows that are divided into columns; grows.</summary>
    GreedyCol = 2,
    /// <summary>In columns that are divided into rows; grows.</summary>
    GreedyRow = 3,
    /// <summary>All at once, the tallest first; nothing can be added later.</summary>
    Engine = 4
}
