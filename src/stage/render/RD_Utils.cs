using Engine;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>What the renderer of the game world offers. It is not built yet; these are the values that others set and read.</summary>
public static class RD_Utils {
    /// <summary>Names of the sprites of the head-up display, by their numbers.</summary>
    public static readonly List<string> m_kHudSpriteIndexMappingName = [];

    static readonly Dictionary<long, Transform> units = [];

    public static bool UsePCResourceInEditor;

    /// <summary>Whom the player leads; none while he isn't there.</summary>
    public static Transform? LocalPlayer { get => field.Alive() ? field : null; private set; }

    /// <summary>Tells where somebody is drawn, by the number of the entity.</summary>
    public static void UpdateUnitInfo(long iUuid, Transform transform, bool isLocalPlayer, bool isImportant) {
        units[iUuid] = transform;
        if (isLocalPlayer) LocalPlayer = transform;
    }

    public static void RemoveUnitInfo(long iUuid) => units.Remove(iUuid);

    /// <summary>Where somebody is drawn; none for an unknown number.</summary>
    public static Transform? FindUnit(long iUuid) => units.TryGetValue(iUuid, out var transform) && transform.Alive() ? transform : null;
}
