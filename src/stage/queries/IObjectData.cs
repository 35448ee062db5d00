namespace Vexmoor.DovelLib;

/// <summary>An object of the index, as queries give it. Not to be kept: it is used again once its id is removed.</summary>
public interface IObjectData {
    long id { get; }
    int tags { get; }
    object? userData { get; }
    bool visible { get; }
}
