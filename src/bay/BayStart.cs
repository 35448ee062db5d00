using Client.Base;
using Client.Navigation;
using Client.Scripts;

namespace Client.Bay;

/// <summary>What the town does at the start, in each frame and at the end.</summary>
public static class BayStart {
    public static void Join(AreaSteps steps) {
        ScriptTypes.Add(Exports.Types);
        TownWorld.Ways = new(TqSpace.FindWay, static () => TqSpace.Changes, TqSpace.IsClosed);
    }
}
