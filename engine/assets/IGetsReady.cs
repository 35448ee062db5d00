namespace Engine.Assets;

/// <summary>Something that would hold up the first picture that shows it, if it didn't get ready before.</summary>
interface IGetsReady {
    /// <summary>Goes on until the time is up; true when it is ready.</summary>
    bool GetReady(LoadTime time);
}

/// <summary>What a load has brought, until all of it can be shown.</summary>
sealed class ReadyList {
    public readonly List<IGetsReady> Waiting = [];

    /// <summary>True when all are ready.</summary>
    public bool Advance(LoadTime time) {
        Waiting.RemoveAll(one => one.GetReady(time));
        return Waiting.Count == 0;
    }
}
