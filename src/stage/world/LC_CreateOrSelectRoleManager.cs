using Engine;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>Runs the scene in which characters are made and chosen. It is not built yet.</summary>
public sealed partial class LC_CreateOrSelectRoleManager : Component {
    /// <summary>The characters stand below it.</summary>
    [Stored] public SceneObject? selectRoleNodeSceneNode;
}
