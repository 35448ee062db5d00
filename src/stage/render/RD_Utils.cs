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

    /// <summary>Fills the lists of names from the scripts, once for each start of them.</summary>
    public static void SetRDMappingName() {
        if (m_kStateIndexMappingName.Count > 0 || RD_RenderSetting.GetStateIndexMappingName is not { } fill) return;
        ForgetNames();                                  // scripts without states may have the others
        fill(m_kStateIndexMappingName, m_kGfxIndexMappingName, m_kBindIndexMappingNameList, m_kTextureIndexMappingName, m_kHudSpriteIndexMappingName);
    }

    /// <summary>The name that scripts mean by a number; empty when they have none for it.</summary>
    internal static string NameOf(List<string> names, int index) {
        SetRDMappingName();
        return (uint)index < (uint)names.Count ? names[index] : "";
    }

    // The next scripts may have others.
    static void ForgetNames() {
        foreach (var names in (ReadOnlySpan<List<string>>)[
            m_kStateIndexMappingName, m_kGfxIndexMappingName, m_kBindIndexMappingNameList, m_kTextureIndexMappingName, m_kHudSpriteIndexMappingName
        ]) names.Clear();
    }

    /// <summary>Resources are those of a PC.</summary>
    public static bool UsePCResourceInEditor;

    public static bool IsPC => !Engine.App.Device.IsPhone;

    /// <summary>The main camera, as it stands in this frame.</summary>
    public static Transform? cameraTrans;
    public static Vector3 cameraEuler, cameraForward = Vector3.UnitZ, cameraUp = Vector3.UnitY, cameraRight = Vector3.UnitX, cameraPosition;
}
