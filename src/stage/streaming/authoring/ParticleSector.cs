using Engine;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>How far the particles of a sector get.</summary>
public sealed partial class ParticleSector : Component {
    [Stored] public Bounds particleBounds;
}
