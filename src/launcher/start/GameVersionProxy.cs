/*
 * Keeps the version numbers of the installed program and of the delivery network, with one static
 * place to read and set them. An IGameVersion goes to SetImplementHandler, which loads it at once;
 * from then on GameVersionProxy passes reads and writes to that object. GameVersion fills the
 * local numbers from a built-in text and leaves the remote ones to be set from outside.
 */
using System.Globalization;
using Engine.Assets;

/// <summary>The version of the program and of its content, here and on the delivery network.</summary>
public interface IGameVersion {
    void LoadVersion();
    uint LocalResVersion { get; }
    uint LocalEngineVersion { get; }
    uint LocalGameVersion { get; set; }
    uint LocalPatchVersion { get; set; }
    uint MiniEngineVersion { get; set; }
    uint RemoteGameVersion { get; set; }
    uint RemotePatchVersion { get; set; }
}

/// <summary>Reads the shipped version out of the built-in text "AppVersion".</summary>
public class GameVersion : IGameVersion {
    public uint LocalResVersion { get; set; }
    public uint LocalEngineVersion { get; set; }
    public uint LocalGameVersion { get; set; }
    public uint LocalPatchVersion { get; set; }
    public uint MiniEngineVersion { get; set; }
    public uint RemoteGameVersion { get; set; }
    public uint RemotePatchVersion { get; set; }

    public override string ToString() => $"{LocalEngineVersion}.{LocalGameVersion}.{LocalPatchVersion}";

    public virtual void LoadVersion() {
        // Cleared first, so that a missing or malformed text leaves 0 and not the numbers of an
        // earlier load. The remote numbers and MiniEngineVersion keep their values.
        LocalResVersion = LocalEngineVersion = LocalGameVersion = LocalPatchVersion = 0;
        string[] parts = Asset.BuiltIn<TextAsset>("AppVersion")?.Text.Trim().Split('.') ?? [];
        // "3.125" gives engine 3, game 3 and resource 125, and ToString then says "3.3.0"; "3.1.2"
        // has three parts and leaves all four at 0.
        if (parts.Length == 2) {
            if (uint.TryParse(parts[0], NumberStyles.Integer, CultureInfo.InvariantCulture, out uint engine)) LocalEngineVersion = LocalGameVersion = engine;
            if (uint.TryParse(parts[1], NumberStyles.Integer, CultureInfo.InvariantCulture, out uint res)) LocalResVersion = res;
        }
        AssetLogger.ReleaseLog("Local GameVersion: " + this);
    }
}

/// <summary>The version that everybody asks for. All numbers are 0 before the launcher has installed a handler.</summary>
public static class GameVersionProxy {
    static IGameVersion? _gameVersion;

    /// <summary>
    /// Numbers set on an earlier handler are not carried over to the new one.
    /// </summary>
    public static void SetImplementHandler(IGameVersion handler) {
        _gameVersion = handler;
        handler.LoadVersion();
    }

    /// <summary>"engine.game.patch"; empty without a handler.</summary>
    public static string LocalVersion() => _gameVersion?.ToString() ?? "";

    public static uint LocalResVersion => _gameVersion?.LocalResVersion ?? 0;
    public static uint LocalEngineVersion => _gameVersion?.LocalEngineVersion ?? 0;
    public static uint LocalGameVersion { get => _gameVersion?.LocalGameVersion ?? 0; set => Made.LocalGameVersion = value; }
    public static uint LocalPatchVersion { get => _gameVersion?.LocalPatchVersion ?? 0; set => Made.LocalPatchVersion = value; }
    public static uint MiniEngineVersion { get => _gameVersion?.MiniEngineVersion ?? 0; set => Made.MiniEngineVersion = value; }
    public static uint RemoteGameVersion { get => _gameVersion?.RemoteGameVersion ?? 0; set => Made.RemoteGameVersion = value; }
    public static uint RemotePatchVersion { get => _gameVersion?.RemotePatchVersion ?? 0; set => Made.RemotePatchVersion = value; }

    /// <summary>
    /// Used by the setters only: a read without a handler gives 0 and creates nothing, while a
    /// write makes a plain GameVersion. Its LoadVersion is not run here, so its other numbers stay
    /// 0 until they are set or a handler replaces it.
    /// </summary>
    static IGameVersion Made => _gameVersion ??= new GameVersion();
}
