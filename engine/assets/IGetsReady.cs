using Engine.Scenes;

namespace Engine.Assets;

/// <summary>Something that would hold up the first picture that shows it, if it didn't get ready before.</summary>
interface IGetsReady {
    /// <summary>Goes on until the time is up; true when it is ready.</summary>
    bool GetReady(LoadTime time);
}

/// <summary>What a load has brought, until all of it can be shown.</summary>
sealed class ReadyList {
    readonly List<IGetsReady> waiting = [];

    /// <summary>An asset, or a template with all that it consists of.</summary>
    public void Add(Asset? asset) {
        if (asset is IGetsReady one) waiting.Add(one);
        else if (asset is ObjectTemplate { Root: { } root }) Add(root);
    }

    /// <summary>An object with all below it.</summary>
    public void Add(SceneObject root) => root.GatherBelow(true, waiting);

    /// <summary>True when all are ready.</summary>
    public bool Advance(LoadTime time) {
        waiting.RemoveAll(one => one.GetReady(time));
        return waiting.Count == 0;
    }
}
