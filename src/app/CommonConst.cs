using Engine;

/// <summary>Folders that are asked for before anything else runs.</summary>
public static class CommonConst {
    public static string PersistentPath => Folders.Persistent;

    /// <summary>Exists after the first use.</summary>
    public static string LogDir => Directory.CreateDirectory(Path.Join(PersistentPath, "Logs")).FullName;

    public static readonly Dictionary<string, string> SplashLogoMap = new() {
        ["cn"] = "Assets/Editor/Resources/ArtRes/Data/BasicResources/SplashLogo/splash_logo_cn.png",
        ["global"] = "Assets/Editor/Resources/ArtRes/Data/BasicResources/SplashLogo/splash_logo_global.png"
    };
}
