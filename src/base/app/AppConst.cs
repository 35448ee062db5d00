/*
 * Gathers the names, switches and paths that the program goes by, and settles the language it
 * starts in. Field initializers run from top to bottom on first use, so folder fields may build
 * only on fields above them. Path properties with a backing field are put together at their first
 * read and kept; BranchName, ABPath and RemotePath therefore need their final values before
 * anything built on them is read. Manifest names carry a version in front, which ManifestName
 * loads on demand. DefaultLanguage passes its candidates one by one through
 * TryGetSupportedLanguage and keeps the winner.
 */
using System.Diagnostics.CodeAnalysis;
using Client.Base;
using Engine;

namespace Vexmoor;

/// <summary>
/// Names, start-up settings and folders of the program. Main thread only, and not before the engine has started:
/// the folders are fixed when this class is first used.
/// </summary>
public static class AppConst {
    // Names of files, bundles and stored values.
    public const string CONFIG_CURRENTLANGUAGE = "CurrentLanguage";
    public const string StatLoadScene = "gamemain_engine_single";
    public const string FontTTf = "sdf font.asset", SDFTextCfg = "sdftextconfig.asset", MeshUIAnimCfg = "meshuianimconfig.asset";
    public const string Common = "common", MainVariant = "main", SceneAsset = "scene";
    public const string HD = "hd", LD = "ld", PC_HD = "pc_hd";
    public const string M1 = "m101", M2 = "m102";
    public const string DynammicAssetInfoFileName = "dynamicres.txt", DynamicAsset = "dynamicres";
    public const string PkgExt = ".pkg";
    public const string GameUpdateContentFile = "GameUpdateContent.json";
    public const string AbManifestName = "abfiles", StreamListName = "streamlist", DloadingSequence = "dloadingsequence";
    public const string DefaultVersion = "0.0.0";
    public const string BundleManifest = "manifest", BundleManifestExt = ".manifest", BundleManifestIndex = "_index";
    public const string BundleManifestZip = "manifest.zip", CommonBundleManifest = "common.manifest";
    public const string os_system = "android";
    public const string PatchTree = "patchInfo.json", PkgPatchName = "patch.pkg";
    public const string TmpFileExt = ".temp", BDataFileExt = ".bdata";
    public const int Kb16 = 16_384;

    // Versions and languages. A language's place in the list is its number in the content index, where one more has room.
    public static string AppVersion = "0.0.0.1";
    public static string ChangeList = "83489_246";
    public static string ResVersion = "";
    public static uint Version = 210_222;
    public static string BranchName = "trunk";
    /// <summary>
    /// Entries are in lower case because TryGetSupportedLanguage lowers a name before it looks
    /// here, and Contains minds the case.
    /// </summary>
    public static List<string> SupportLanguage =
        ["chinesesimplified", "chinesetraditional", "english", "indonesian", "korean", "thai", "vietnamese", "portuguese"];

    // Where authoring tools find things.
    public static string ResourceIndexFileName = Folders.Program + "/Editor/Resources/ResManifest.txt";
    public static List<string> AllAssetRoots =
        ["Assets/Script/", "Assets/Editor/Resources/", "Assets/Editor/Language/Resources/", "Assets/Editor/WinMacRes/Resources/", "Packages/", "Library/PackageCache/"];
    public static string DynamicResRoots = "Assets/Editor/Resources/ArtRes/DynamicRes";
    public static string EmptySceneName = "Scenes/Empty", GameMainEditorSceneName = "Scenes/GameMain", LauncherSceneName = "Scenes/Launcher";
    public static string MultiverseAssetRoot = "Assets/Editor/Resources/Multiverse", LuaMultiverseRoot = "Assets/Script/LuaMultiverse";
    public static List<string> MultiverseAssetRoots = ["Assets/Editor/Resources/Multiverse"];
    public static List<string> CommonAssetRoots = ["Assets/Editor/Resources/ArtRes/"];
    public static List<string> LuaScripAssetRoots = ["Assets/Script/"];
    public static Dictionary<string, string> PackageLuaScripAssetRoots = new() { ["Packages/com.vexmoor"] = "Packages/" };
    public static Dictionary<string, string> UPMPackageLuaScripAssetRoots = new() { ["Library/PackageCache/"] = "" };

    // Bundles.
    public static List<string> NeedLoadBundle = [];
    public static List<string> PreLoadBundle = [
        "tqshaders", "tmpshader", "tqfonts",
        "tqfonts_variant", "tqfonts_variant.main", "tqfonts_variant.korean", "tqfonts_variant.thai", "tqfonts_variant.chinesetraditional",
        "fontttf", "fontttf_variant.main", "fontttf_variant.korean", "fontttf_variant.thai", "fontttf_variant.chinesetraditional",
        "splashscreen_prefab",
        "tqkeyactionmapsasset_inputactions", "common_bg_big_00_0glow_png", "rtransform_bg_pop3_prefab_variant.main",
        "spine_ui_login_boli_prefab", "ui_sys_loginpanel_prefab", "ui_sys_login_renewannouncementpanel_prefab"
    ];
    /// <summary>
    /// A new list of the last six entries, index 14 to 19 of 20, from
    /// tqkeyactionmapsasset_inputactions on. An entry appended to PreLoadBundle pushes the first of
    /// them out.
    /// </summary>
    public static List<string> LoadSceneDepend = PreLoadBundle[^6..];
    public static List<string> MultiverseKey = [M1, M2];
    public static List<string> BuildInBundle = [Common, MainVariant, SceneAsset];
    public static string SplashABName = "splashab", AbFolderPath = "abs";
    public static string LaunchFile = "launch";

    // Folders and files of content.
    public static string DynamicInfoDir = "dynamicinfo", DynamicInfoFile = "dynamicinfo.json";
    public static string NoticeDataDir = ExternalDataPath + "/NoticeData";
    /// <summary>
    /// Takes BranchName as it is when the class is initialized, so it must stay below that field; a
    /// branch set later doesn't change this path.
    /// </summary>
    public static string desPath = ExternalDataPath + "/" + BranchName + "/prefs/";
    public static string StreamAssetsPath = Folders.Shipped;
    public static string StreamABPath = $"{StreamAssetsPath}/{AbFolderPath}";
    public static string RemoteManifestName = "remotemanifest", RemoteManifestTmp = "remotemanifest.tmp";
    public static string FtpPath = "";                  // delivery root of the network-test variant

    // How often manifests are saved and fetched.
    public static TimeSpan ManifestSaveTime = TimeSpan.FromSeconds(5);
    public static TimeSpan RemoteManifestSaveTime = TimeSpan.FromSeconds(3);
    public static TimeSpan RemoteFreshTime = TimeSpan.FromMinutes(15);
    public static bool ManifestNoSave, RemoteManifestNoSave;

    // Pace of loads.
    public static int MaxFrameInstantiateNum = 512, FrameInstantiateNum = 10, AsyncNum = 10;

    // Nothing here goes by these.
    public static int DownBufferLen = Kb16, AssetBundleNum = 1, GameFrameRate = 30, MaxLogLuaCallCs;

    // Switches.
    public static bool UseStreamAssets = true, PUBLIC = true, LogEnable = true, LogResEnable = true, m_bUseResources = true;
    public static bool EMULATE_ANDROID, UseLocalCode, NOLuaByteCode, FixShader, NoCreateInstance, DownLoadAllLang, DelOtherLangRes;
    public static bool LogLoad, CatchResError, EnableProfile, EnableHandleCheck, _isDecalUp;

    static string? _defaultLanguage, _recoveryDefaultLanguage;
    /// <summary>
    /// NoticeDataDir above already fills persistentPath while the class is being initialized; an
    /// initializer here would run afterwards and wipe it.
    /// </summary>
    static string? _AppPathWithOutAssets, _abPath, persistentPath, localABPath, _bundleManifestTmpPath, _bundleManifestPath;
    static string? _remotePath, _remoteDynamicResPath, _remoteManifestPath, _remoteManifestTmpPath;
    static bool inited;

    public static string OSPlatform => os_system;
    public static int ProcessInstanceId => 0;
    public static bool UseResources { get => m_bUseResources; set => m_bUseResources = value; }

    /// <summary>Only the first call counts.</summary>
    public static bool Init(bool bUseLocalCode, bool bUseResources) {
        // True here too, so the result doesn't tell whether the arguments were taken.
        if (inited) return true;
        UseLocalCode = bUseLocalCode;
        m_bUseResources = bUseResources;
        return inited = true;
    }

    public static string ExternalDataPath => persistentPath ??= Folders.Persistent;
    public static string AppPathWithOutAssets => _AppPathWithOutAssets ??= WithoutAssets(Folders.Program);
    /// <summary>
    /// BundleManifestPath and BundleManifestTmpPath keep the folder of their first read, so set
    /// this before; ManifestPath is put together anew each time and follows.
    /// </summary>
    public static string ABPath { get => _abPath ??= Path.Join(ExternalDataPath, BranchName, "abs"); set => _abPath = value; }
    public static string LocalABPath => localABPath ??= Path.Join(ExternalDataPath, BranchName);
    public static string BundleManifestPath => _bundleManifestPath ??= ABPath + "/manifest";
    public static string BundleManifestTmpPath => _bundleManifestTmpPath ??= ABPath + "/manifestTemp";
    public static string RemoteCacheKey => "remoteCache";
    /// <summary>
    /// Set it before RemoteDynamicResPath, RemoteManifestPath or RemoteManifestTmpPath is read,
    /// since each keeps the folder of its first read.
    /// </summary>
    public static string RemotePath { get => _remotePath ??= ExternalDataPath + "/" + BranchName + "/" + RemoteCacheKey; set => _remotePath = value; }
    public static string RemoteDynamicResPath => _remoteDynamicResPath ??= Path.Join(RemotePath, "dynamicres");
    public static string RemoteManifestPath => _remoteManifestPath ??= RemotePath + "/remotemanifest";
    public static string RemoteManifestTmpPath => _remoteManifestTmpPath ??= RemotePath + "/remotemanifest.tmp";

    /// <summary>Exists after every read.</summary>
    public static string VideosPath {
        get {
            // Not kept, so it follows BranchName, and a folder deleted between two reads comes
            // back.
            string path = Path.Join(ExternalDataPath, BranchName, "videos");
            Directory.CreateDirectory(path);
            return path;
        }
    }

    public static string ResVersionPath => Path.Join(StreamAssetsPath, "version.txt");
    /// <summary>
    /// Uses ResVersion as it stands and doesn't read the version file. Read ManifestName first
    /// where both names need the same prefix.
    /// </summary>
    public static string ManifestTmp => ResVersion + AbManifestName + ".tmp";
    public static string ManifestPath => ABPath + "/" + ManifestName;
    public static string ManifestTmpPath => ABPath + "/" + ManifestTmp;

    /// <summary>Begins with the version of the package. Throws when its file can't be read.</summary>
    public static string ManifestName {
        get {
            // An empty ResVersion counts as not yet known. Text once found is kept, and a version
            // set beforehand spares the read. With "1.2.3" the name is "1.2.3abfiles".
            if (ResVersion.Length == 0) ResVersion = ReadPackageText(ResVersionPath);
            return ResVersion + AbManifestName;
        }
    }

    static string ReadPackageText(string path) {
        try {
            // Trim drops a line break at the end of the file, which would otherwise land in the
            // middle of the manifest's file name.
            return File.ReadAllText(path).Trim();
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            // A missing file and denied access both reach the caller as an IOException, with the
            // first error kept inside.
            throw new IOException(e.Message + "\n读取version失败", e);
        }
    }

    /// <summary>
    /// Both ways lead to a folder with a slash at its end: "/work/game/Assets" loses six characters
    /// and becomes "/work/game/", while "/work/game" gets a slash added. The comparison minds the
    /// case.
    /// </summary>
    internal static string WithoutAssets(string path) => path.EndsWith("Assets", StringComparison.Ordinal) ? path[..^6] : path + "/";

    /// <summary>The start language: the first supported one of the set, the stored, the system's and the last-resort language, else English.</summary>
    public static string DefaultLanguage {
        get {
            // Each candidate is asked for only when those before it failed, so the order of these
            // lines is the order of preference.
            if (!TryGetSupportedLanguage(_defaultLanguage, out string? language)
                && !TryGetSupportedLanguage(Settings.GetText(CONFIG_CURRENTLANGUAGE), out language)
                && !TryGetSupportedLanguage(GetSystemLanguageName(), out language)
                && !TryGetSupportedLanguage(_recoveryDefaultLanguage, out language)) language = "english";
            // The winner, even the English fallback, is the first candidate of the next read. A
            // stored setting changed later therefore has no effect until the setter is used as
            // well.
            return _defaultLanguage = language;
        }
        // Not checked here: an unsupported name fails at the next read, and the other candidates
        // are tried.
        set => _defaultLanguage = value;
    }

    /// <summary>
    /// Call it before the first read of DefaultLanguage; after that the kept winner comes first.
    /// </summary>
    public static void SetRecoveryDefaultLanguage(string language) => _recoveryDefaultLanguage = language;

    public static bool TryGetSupportedLanguage(string? language, [NotNullWhen(true)] out string? normalizedLanguage) {
        // Only the case is evened out: "Korean" becomes "korean", but blanks around a name stay.
        normalizedLanguage = string.IsNullOrWhiteSpace(language) ? null : language.ToLowerInvariant();
        // The list is asked first, so the word table is needed only for names outside it. Has must
        // not ask for DefaultLanguage, or the getter would call itself without end. On false the
        // lowered name can remain in the out value, so use that only on true.
        return normalizedLanguage != null && (SupportLanguage.Contains(normalizedLanguage) || StartWords.Has(normalizedLanguage));
    }

    /// <summary>Whose files a language has: a game's own one has no variants.</summary>
    public static string LanguageOfFiles(string language) => SupportLanguage.Contains(language) ? language : "english";

    /// <summary>"English", "Korean", "ChineseSimplified", …</summary>
    public static string GetSystemLanguageName() => App.Device.Language is "Chinese" ? "ChineseSimplified" : App.Device.Language;
}
