using Engine.Graphics;
using Engine.Maths;

namespace Client.UI;

/// <summary>Many pictures side by side in one texture that is filled while the game runs. Each has a cell, which it is known by.</summary>
public interface IDynamicAtlas : IDisposable {
    /// <summary>How many cells there are.</summary>
    int count { get; }
    /// <summary>The manager finds it by this; none once it is disposed.</summary>
    string? name { get; }
    /// <summary>None before the first picture or pack.</summary>
    Texture? atlas { get; }
    int width { get; }
    int height { get; }
    TextureFilter filterMode { get; set; }
    /// <summary>Free pixels between two cells.</summary>
    int padding { get; set; }
    ATLAS_SIZE minSize { get; set; }
    ATLAS_SIZE maxSize { get; set; }

    /// <summary>It has another texture: cells may lie elsewhere.</summary>
    Action? OnRebuild { get; set; }

    /// <summary>Exchanges all cells for empty ones. False: they don't fit, and everything is as before.</summary>
    bool Pack(IReadOnlyList<Vector2Int> subRectsSize);

    /// <summary>Exchanges all cells for these pictures. False: they don't fit, and everything is as before.</summary>
    bool Pack(IReadOnlyList<Texture> textures);

    /// <summary>One more empty cell; -1 when it doesn't fit.</summary>
    int Add(Vector2Int subRectSize);

    /// <summary>One more picture; the number of its cell, or -1.</summary>
    int Add(Texture texture);

    /// <summary>Where a picture lies, in pixels; none for an unknown cell.</summary>
    RectInt? GetCell(int index);

    /// <summary>Always false: room comes back with the next pack.</summary>
    bool Remove(int index);

    /// <summary>Forgets all cells.</summary>
    void Clear();

    /// <summary>Draws a picture into a cell that is there.</summary>
    bool Draw(int index, Texture? texture);
}
