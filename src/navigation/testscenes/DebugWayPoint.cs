using Engine;
using Engine.Scenes;

namespace Client.Navigation;

/// <summary>Marks a waypoint that was put into a scene by hand.</summary>
public sealed partial class DebugWayPoint : Component {
    [Stored] public new int Id;
    [Stored] public List<SceneObject?> NeighborGoList = [];
}
