/*
 * Forwards static version properties to one shared handler. Reading never creates a handler, but
 * setting a number does when there is none.
 */
namespace Client.Content;

/// <summary>The version that everybody asks for. All numbers are 0 before the launcher has installed a handler.</summary>
public static class GameVersionProxy {
    static IGameVersion? _gameVersion;

    public static void SetImplementHandler(IGameVersion handler) {
        // Replaces any earlier handler along with the numbers set on it, and loads at once, so
        // numbers to be kept must be set afterwards.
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
    /// The handler made here has not loaded its version. Setting LocalPatchVersion to 7 first thing
    /// makes LocalVersion return "0.0.7".
    /// </summary>
    static IGameVersion Made => _gameVersion ??= new GameVersion();
}
