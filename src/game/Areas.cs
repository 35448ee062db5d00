using Client.Audio;
using Client.Base;
using Client.Chat;
using Client.Content;
using Client.Hud;
using Client.Navigation;
using Client.Net;
using Client.Scripts;
using Client.Sdk;
using Client.Stage;
using Client.Tools;
using Client.UI;
using Client.Video;

namespace Client.Game;

/// <summary>The areas of the client, lowest first. Whoever adds one adds its line here.</summary>
public static class Areas {
    /// <summary>Each area sets what lower ones ask for, and brings its steps. Before the first script or scene of the game runs.</summary>
    public static AreaSteps Join() {
        var steps = new AreaSteps();
        BaseStart.Join(steps);
        ContentStart.Join(steps);
        ScriptsStart.Join(steps);
        NetStart.Join(steps);
        SdkStart.Join(steps);
        AudioStart.Join(steps);
        VideoStart.Join(steps);
        ChatStart.Join(steps);
        StageStart.Join(steps);
        NavigationStart.Join(steps);
        UIStart.Join(steps);
        HudStart.Join(steps);
        ToolsStart.Join(steps);
        GameStart.Join(steps);
        return steps;
    }
}
