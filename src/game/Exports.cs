using Client.Scripts;
using Vexmoor;

namespace Client.Game;

/// <summary>What scripts see of the game itself.</summary>
[Export(typeof(GameMain), typeof(ResolutionManager), typeof(LC_OnHookHelper), typeof(LC_PingHelper),
    typeof(DOTS_DotsAnimationProxy), typeof(UI_Sys_Login_RenewAnnouncementPanel))]
[Export(typeof(UT_ResourceLoadManager))]
[Export(typeof(UT_ResourceUtils), typeof(UT_SceneObjectManagerHelper), typeof(UT_NetworkLimitManager), typeof(UT_Utils), typeof(LA_LuaFunction))]
static partial class Exports;
