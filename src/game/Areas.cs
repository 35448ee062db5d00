using Client.Base;
using Client.Scripts;

namespace Client.Game;

/// <summary>All areas of the client: each folder in src/ with a project and a class named after it, such as TidesStart.</summary>
public static partial class Areas {
    /// <summary>Each area sets what lower ones ask for, and brings its steps. Before the first script or scene runs.</summary>
    public static AreaSteps Join() {
        var steps = new AreaSteps();
        Join(steps);
        SceneScripts.LateSteps = steps.LateAlone;
        SceneScripts.EndSteps = steps.Place(nameof(AreaSteps.AtSceneEnd));
        return steps;
    }

    // Written while this is compiled.
    static partial void Join(AreaSteps steps);
}
