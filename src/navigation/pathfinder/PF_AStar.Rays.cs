/*
 * Tells whether a straight line between two places is free for a skill of some level, by counting
 * both places from the corner of the map and handing them to the map's own rays. The static checks
 * use the shared Instance and first turn down places outside the map and layers below 0. The
 * RayLine methods make no such checks, and answer false when there is no map.
 */
using Vexmoor;

namespace Client.Navigation;

// Whether a skill gets straight from one place to another. The second number of a place is its z.
public sealed partial class PF_AStar {
    /// <summary>Over the ground, and then up or down where the layers differ.</summary>
    public bool RayLine(float beginX, float beginY, int beginLayer, float endX, float endY, int endLayer, int skillLevel) {
        (endX, endY) = (endX - corner.X, endY - corner.Z);
        // The end is passed by reference, but it is this method's own parameter, so callers don't
        // learn of any change the map makes to it. A missing map gives null, which the comparison
        // turns into false.
        return m_kMapInfo?.Ray(beginX - corner.X, beginY - corner.Z, beginLayer, ref endX, ref endY, endLayer, skillLevel) == true;
    }

    /// <summary>On one layer.</summary>
    public bool RayLine(float beginX, float beginY, int height, float endX, float endY, int skillLevel) {
        (endX, endY) = (endX - corner.X, endY - corner.Z);
        return m_kMapInfo?.RayHorizontal(beginX - corner.X, beginY - corner.Z, height, ref endX, ref endY, skillLevel) == true;
    }

    public static bool CheckRayLine(float beginX, float beginY, int height, float endX, float endY, int skillLevel) =>
        CanCheck(beginX, beginY, height, endX, endY, skillLevel) && Instance.RayLine(beginX, beginY, height, endX, endY, skillLevel);

    /// <summary>
    /// The extra endLayer chooses the RayLine that goes between layers, and height becomes the
    /// layer of the beginning.
    /// </summary>
    public static bool CheckRayLine(float beginX, float beginY, int height, float endX, float endY, int endLayer, int skillLevel) =>
        CanCheck(beginX, beginY, height, endX, endY, skillLevel) && Instance.RayLine(beginX, beginY, height, endX, endY, endLayer, skillLevel);

    static bool CanCheck(float beginX, float beginY, int height, float endX, float endY, int skillLevel) {
        // A place outside the map is an ordinary no and isn't logged. A negative layer is reported
        // only when both places are inside.
        if (Instance.IsPosInValid(beginX, beginY) || Instance.IsPosInValid(endX, endY)) return false;
        if (height >= 0) return true;
        GS_Debug.LogError("CheckRayLine error! height < 0! sceneName:{0}, beginX:{1}, beginY:{2}, height:{3}, endX:{4}, endY:{5}, skillLevel:{6}",
            Instance.SceneName, beginX, beginY, height, endX, endY, skillLevel);
        return false;
    }

    public static bool CheckRayLineMultilayer(
        float beginX, float beginY, int beginLayer, float endX, float endY, int endLayer, int skillLevel, bool isCheckMeshY) {
        var finder = Instance;
        if (finder.m_kMapInfo == null) GS_Debug.LogError("CheckRayLineMultilayer Instance.m_kMapInfo is null! sceneName:" + finder.m_kCurDataPath);
        if (finder.IsPosInValid(beginX, beginY) || finder.IsPosInValid(endX, endY)) return false;
        // Layers count from 0, and both must hold here, since the ray starts on one and ends on
        // the other.
        if (beginLayer < 0 || endLayer < 0) {
            GS_Debug.LogError("CheckRayLineMultilayer Invalid params! beginLayer:{0}, endLayer:{1}, layer must large than 0", beginLayer, endLayer);
            return false;
        }
        (endX, endY) = (endX - finder.corner.X, endY - finder.corner.Z);
        return finder.m_kMapInfo!.RayHorizontalMultilayer(
            beginX - finder.corner.X, beginY - finder.corner.Z, beginLayer, ref endX, ref endY, endLayer, skillLevel, isCheckMeshY);
    }
}
