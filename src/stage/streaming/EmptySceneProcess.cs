using Engine.Scenes;

namespace Client.Stage;

/// <summary>Marks an object; it has nothing to do.</summary>
public sealed class EmptySceneProcess : Component;
