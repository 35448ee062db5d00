using Client.Scripts;
using Client.UI;
using Engine;

namespace Client.Showcase;

/// <summary>
/// Scripts with the game around them, also where their scene is played alone: people to dress, effects and sounds by name, and its way of drawing.
/// They begin when all of it is there.
/// </summary>
public sealed partial class GameScripts : SceneScripts {
    GameAround? game;

    /// <summary>The first frames go before that.</summary>
    public bool HaveBegun => game is { HasBegun: true };

    protected override void OnCreated() => UIAnimationExtend.Init();        // so that panels are heard as they open

    protected override void OnStart() {
        game = SceneObject.Add<GameAround>();
        (game.Figures, game.Sound) = (true, true);
        game.Begun += Begin;
    }

    // In the middle of a frame whose picture is to show what their first step makes: their own turn in it has gone by.
    void Begin() {
        base.OnStart();
        base.OnUpdate();
    }

    protected override void OnUpdate() { if (HaveBegun) base.OnUpdate(); }
    protected override void OnLateUpdate() { if (HaveBegun) base.OnLateUpdate(); }
}
