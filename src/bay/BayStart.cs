using Client.Base;
using Client.Navigation;
using Client.Scripts;

namespace Client.Bay;

/// <summary>What the town brings into the game. Scenes on their own do without it.</summary>
public static class BayStart {
    public static void JoinGame(AreaSteps steps) {
        ScriptTypes.Add(Exports.Types);
        TownWorld.Ways = new(TqSpace.FindWay, static () => TqSpace.Changes, TqSpace.IsClosed);
    }
}
