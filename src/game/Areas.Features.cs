/*
 * Runs Join of each feature area in this fixed order, all on the one AreaSteps that is passed in.
 */
using Client.Base;

namespace Client.Game;

partial class Areas {
    static partial void JoinFeatures(AreaSteps steps) {
        Client.Net.NetStart.Join(steps);
        Client.Sdk.SdkStart.Join(steps);
        Client.Stage.StageStart.Join(steps);
        Client.Navigation.NavigationStart.Join(steps);
        Client.UI.UIStart.Join(steps);
        Client.Tools.ToolsStart.Join(steps);
    }
}
