namespace Kestrix.GameHost.AOI;

/// <summary>The entity that a watcher works for. It passes the news on to its client.</summary>
public interface IWatchListener {
    /// <summary>The update and its bytes are only valid during the call.</summary>
    void OnNotifiedEntityChanged(string entityId, IUpdates update);

    /// <summary>Without properties the listener asks the entity itself for them.</summary>
    void OnNotifiedEntityEnter(string entityId, byte[]? cachedProperties, int length);
    void OnNotifiedEntityLeave(string entityId);

    /// <summary>Whether there is a client to tell.</summary>
    bool CanNotify();
}

/// <summary>Takes the updates of an entity in place of its watchers.</summary>
public interface ICollectorListener {
    /// <summary>The first <paramref name="count"/> names in the list are the watchers.</summary>
    void OnUpdateCollected(string selfId, IUpdates update, string[] notifyList, int count);
}

/// <summary>The entity that a collector works for.</summary>
public interface ICollectorTarget {
    /// <summary>All properties that other clients may see, as they are now, and how many bytes of the array that are.</summary>
    (byte[] Properties, int Length) CollectOtherProperties();
}
