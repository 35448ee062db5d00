using Engine;

namespace Client.Game;

/// <summary>Folders that are asked for before anything else runs.</summary>
public static class CommonConst {
    public static string PersistentPath => Folders.Persistent;

    /// <summary>Exists after the first use, unless it can't be made: then the game goes on without a log file.</summary>
    public static string LogDir {
        get {
            string folder = Path.Join(PersistentPath, "Logs");
            // Whoever writes there tells what is wrong.
            try { Directory.CreateDirectory(folder); } catch (Exception e) when (e is IOException or UnauthorizedAccessException) { }
            return folder;
        }
    }

    public static readonly Dictionary<string, string> SplashLogoMap = new() {
        ["cn"] = "Assets/Editor/Resources/ArtRes/Data/BasicResources/SplashLogo/splash_logo_cn.png",
        ["global"] = "Assets/Editor/Resources/ArtRes/Data/BasicResources/SplashLogo/splash_logo_global.png"
    };
}
