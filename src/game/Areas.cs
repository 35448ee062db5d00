using Client.Base;
using Client.Content;
using Client.Scripts;

namespace Client.Game;

/// <summary>The areas of the client. The features among them are listed in src/Directory.Build.props, which this follows.</summary>
public static partial class Areas {
    /// <summary>Each area sets what lower ones ask for, and brings its steps. Before the first script or scene of the game runs.</summary>
    public static AreaSteps Join() {
        var steps = new AreaSteps();
        BaseStart.Join(steps);
        ContentStart.Join(steps);
        ScriptsStart.Join(steps);
        JoinFeatures(steps);
        GameStart.Join(steps);
        return steps;
    }

    static partial void JoinFeatures(AreaSteps steps);
}
