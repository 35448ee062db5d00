using System.Numerics;
using Engine.Scenes;

namespace Client.Hud;

/// <summary>What scripts can do with what hovers over the world.</summary>
public static partial class HUD_Helper {
    /// <summary>
    /// Lets a number or a short text rise from a place, away from where it was caused.
    /// With an object to follow it goes along; a word with a number of its own takes the place of the last one with that number.
    /// </summary>
    public static void ShowJumpWord(int iHudWordType, Vector3 kTargetPos, Vector3 kSrcPos, int iStyleId,
        string? strContent, long uid = 0, Transform? fellowTargetTrans = null, int iTargetPriority = 0) {
        var words = HUD_JumpWordMgr.singleton;
        if (iHudWordType == 0 || !words.m_bIsInitCompelete || words.GetDataByType(iStyleId) == null) return;
        var request = MActionObjectPool<AddDrawData>.Get();
        request.entity = fellowTargetTrans;
        request.type = iHudWordType;
        request.styleId = iStyleId;
        request.originWorldPos = kTargetPos;
        request.originOffset = default;
        (request.contentStr, request.originDir) = (strContent, TransMainCameraToUICamera(kTargetPos) - TransMainCameraToUICamera(kSrcPos));
        (request.maxPriorityLevel, request.iTargetPriority, request.Uid) = (0, iTargetPriority, uid);
        words.AddDraw(request);
        MActionObjectPool<AddDrawData>.Release(request);
    }

    /// <summary>Words near and far stay readable: their size changes little with the distance.</summary>
    public static void SetJumpWordScaleRangeState(bool bEnable) => HUD_JumpWordMgr.SetJumpWordScaleRangeState(bEnable);

    public static Vector3 TransMainCameraToUICamera(Vector3 pos) => HUD_DisplayMgr.singleton.TransMainCameraToUICamera(pos);
    public static Vector3 TransUICameraTOMainCamera(Vector3 pos) => HUD_DisplayMgr.singleton.TransUICameraToMainCamera(pos);
}
