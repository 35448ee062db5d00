using System.Numerics;
using Engine;
using Engine.Scenes;
using Engine.Sounds;

namespace Client.Audio;

/// <summary>Is heard from where another object is, and stays turned like its own.</summary>
public partial class AD_WwiseListener : SoundObject {
    /// <summary>Whose place it takes; none for its own.</summary>
    [Stored] public SceneObject? Player;

    /// <summary>None keeps the one before.</summary>
    public void RegPlayer(SceneObject? player) => Player = player ?? Player;

    public SceneObject GetPlayer() => Player.Alive() ? Player : SceneObject;

    public override Vector3 Position => GetPlayer().Transform.Position;
}
