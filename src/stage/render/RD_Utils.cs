using System.Numerics;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>
/// What the game, its scripts and its figures use of everything that the renderer keeps once: units, ticks of all visuals, graphs of animation,
/// names behind the numbers of scripts, and small helpers.
/// </summary>
public static partial class RD_Utils {
    /// <summary>Names by the numbers that scripts use; place 0 is empty.</summary>
    public static readonly List<string>
        m_kStateIndexMappingName = [], m_kGfxIndexMappingName = [], m_kBindIndexMappingNameList = [],
        m_kTextureIndexMappingName = [], m_kHudSpriteIndexMappingName = [];

    /// <summary>Resources are those of a PC.</summary>
    public static bool UsePCResourceInEditor;

    public static bool IsPC => !Engine.App.Device.IsPhone;

    /// <summary>The main camera, as it stands in this frame.</summary>
    public static Transform? cameraTrans;
    public static Vector3 cameraEuler, cameraForward = Vector3.UnitZ, cameraUp = Vector3.UnitY, cameraRight = Vector3.UnitX, cameraPosition;
}
