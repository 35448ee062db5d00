using Client.Scripts;
using Engine;

namespace Client.Showcase;

/// <summary>Scripts with figures out of the game's pools; they begin when these are there.</summary>
public sealed partial class DressShowcase : SceneScripts {
    GameAround game = null!;

    /// <summary>Sounds and films can be played as well.</summary>
    [Stored] public bool HasSound { get; set; }

    protected override void OnStart() {
        game = SceneObject.Add<GameAround>();
        (game.Effects, game.Figures, game.Sound) = (false, true, HasSound);
        game.Begun += base.OnStart;
    }

    protected override void OnUpdate() { if (game.HasBegun) base.OnUpdate(); }
    protected override void OnLateUpdate() { if (game.HasBegun) base.OnLateUpdate(); }
}
