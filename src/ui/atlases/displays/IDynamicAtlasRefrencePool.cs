namespace Client.UI;

/// <summary>All that show cells of one atlas.</summary>
public interface IDynamicAtlasRefrencePool : IDisposable {
    void AddHandler(DynamicAtlasHandler display, int index);
    void RemoveHandler(DynamicAtlasHandler display);
    IDynamicAtlas atlas { get; }
    bool IsEmpty();
    IReadOnlyList<DynamicAtlasHandler> handlerList { get; }

    /// <summary>The cell that it shows; -1: none of these.</summary>
    int IndexOf(DynamicAtlasHandler display);
}
