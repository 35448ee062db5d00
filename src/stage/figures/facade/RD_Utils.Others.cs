using System.Numerics;
using Engine;
using Engine.Scenes;

namespace Client.Stage;

// What scripts ask of the renderer, and others do.
public static partial class RD_Utils {
    /// <summary>The most ghosts that moving figures leave: the player, important ones, and all together.</summary>
    public static void SetGhostMaxCount(int iMaxCountForLocalPlayer, int iMaxCountForBoss, int iMaxCountForOther) {
        RD_GhostCom.MAX_GHOST_COUNT_LOCAL_PLAYER = iMaxCountForLocalPlayer;
        RD_GhostCom.MAX_GHOST_COUNT_BOSS = iMaxCountForBoss;
        RD_GhostCom.MAX_GHOST_COUNT = iMaxCountForOther;
    }

    /// <summary>Lets a number or a short text rise from a place.</summary>
    public static void ShowJumpWord(
        int iHudWordType, Vector3 kTargetPos, Vector3 kSrcPos, int iCurvePosID, string? strContent,
        long uid = 0, Transform? fellowTargetTrans = null, int targetPriority = 0) =>
        RD_RenderSetting.ShowJumpWord.Each(one => one(iHudWordType, kTargetPos, kSrcPos, iCurvePosID, strContent, uid, fellowTargetTrans, targetPriority));

    /// <summary>Such words stay readable near and far.</summary>
    public static void SetJumpWordScaleRangeState(bool bState) => RD_RenderSetting.SetJumpWordScaleRangeState.Tell(bState);

    /// <summary>What hovers over the world, counted.</summary>
    public static string DebugInfo() => RD_RenderSetting.HudDebugInfo.Ask("");
}
