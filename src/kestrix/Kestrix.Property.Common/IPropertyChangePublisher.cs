namespace Kestrix.Property.Common;

/// <summary>
/// Tells others of changes that the program itself makes in replicated properties. A server's entity does so, and its components through
/// it. On a client only the server changes anything; what a client's entity sets itself stays there.
/// </summary>
public interface IPropertyChangePublisher {
    /// <summary>Gives ids to containers that join. None while the first ones have not got theirs, and on clients.</summary>
    IPropertyOwner? LivePropertyOwner { get; }

    /// <summary>How changes address a field of this container; see <see cref="PropertyChange"/>.</summary>
    uint FieldTarget { get; }

    /// <summary>False as long as changes belong to the first state.</summary>
    bool PublishesPropertyChanges { get; }

    /// <summary>The payload is only valid during the call.</summary>
    void PublishPropertyChange(in PropertyChange change);

    /// <summary>All who must know of the change have it. Here a game may change what it wants.</summary>
    void OnPropertyChangePublished(in PropertyChange change);
}
