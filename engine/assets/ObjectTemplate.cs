using Engine.Scenes;

namespace Engine.Assets;

/// <summary>A tree of objects to make instances of.</summary>
public sealed class ObjectTemplate : Asset {
    internal ObjectTemplate() { }

    /// <summary>To search, read and change. It lies in no scene and gets no callback.</summary>
    public SceneObject Root { get; internal set; } = null!;

    /// <summary>A copy of <see cref="Root"/>, below a parent or as a root object of the active scene.</summary>
    public SceneObject Instantiate(Transform? parent = null, bool startInactive = false) => Root.Copy(parent, startInactive);

    /// <inheritdoc/>
    protected override void OnReleased() => Root.DestroyNow();
}
