using Client.UI;
using Engine.Scenes;

namespace Client.Showcase;

/// <summary>The game's sound and films, for its panels too, in a showcase that also runs without the game around it.</summary>
public sealed class GameSound : Component {
    /// <summary>Sounds and films can be played.</summary>
    public static bool IsReady { get; private set; }

    protected override void OnCreated() {
        UIAnimationExtend.Init();                       // so that panels are heard as they open
        var game = SceneObject.Add<GameAround>();
        (game.Effects, game.Look, game.Sound) = (false, false, true);
        game.Begun += static () => IsReady = true;
    }

    protected override void OnDestroyed() => IsReady = false;
}
