/*
 * Commands for loading, weather, the streamed world, cutscenes and memory snapshots, together with
 * some that only log why they do nothing here. Each acts at once on a manager, a static switch or
 * a controller found in the scene, and this code keeps no state of its own. Commands with a table
 * read it through GMArguments, which throws to the calling script when a place is missing or
 * doesn't fit. Where the target is absent, most go through Cannot, which logs a warning and lets
 * the script go on.
 */
using BriskMemoryAnalyzer;
using Client.Content;
using Client.Scripts;
using Client.Stage;
using Engine;
using Engine.Scenes;
using MemoryAnalyzer;
using Vexmoor;
using Vexmoor.CustomScene.Runtime.Rendering;
using ZkAsset;

namespace Client.Tools;

public static partial class GMCallback {
    // ---- resources and downloads ----

    /// <summary>Loading may take more of each frame.</summary>
    public static void OpenLoadMaxLimit(object?[]? obj) {
        // Read before the hook is checked, so a missing or unfit argument throws even when no game
        // runs.
        bool isOpen = GMArguments.ToBool(GMArguments.At(obj, 0));
        if (ToolHooks.LoadMaxLimit == null) Cannot(nameof(OpenLoadMaxLimit), "no game runs that would load");
        else ToolHooks.LoadMaxLimit.Tell(isOpen);
    }

    public static void PrintResourceLoader() {
        NewResourceManager.Instance.LogHandleInfo("");
        AssetMetaMapper.Instance.PrintMissingAssets();
    }

    /// <summary>Drops all idle copies of templates.</summary>
    public static void FastClearPrefabPool(object?[]? obj) => UT_PrefabPoolManager.Instance.ClearPoolSceneNode(true);

    /// <summary>Fetches a large file from the delivery network.</summary>
    public static void HotFixTest(int num) {
        // The number goes only into the log; the file that is fetched is the same for each number.
        Log.Info($" GM HotFixTest version {num}");
        Loader?.OnLoadCdnFile("S1Boss4.mp4", static percent => Log.Info($" load progress {percent}"), static text => Log.Info($" down success  {text}"), "");
    }

    /// <summary>The second place says whether downloads may be as fast as they can.</summary>
    public static void CloseNetLimit(object?[]? obj) {
        // An empty or missing table is only logged. A table with a single place throws in At,
        // because the value is read from the second.
        if (obj is not { Length: > 0 }) Log.Error("CloseNetLimit obj is null");
        else GlobalDownRateLimiter.CloseNetLimit = GMArguments.ToBool(GMArguments.At(obj, 1));
    }

    /// <summary>Takes another set of variants of the assets.</summary>
    public static void SwitchMultiverse(object?[]? objs) {
        // TextAt turns a null entry into an empty text, and an empty name leaves the present set
        // in use. Lower case is made without regard to the system's language, so a name comes out
        // the same on each machine.
        if (objs == null) Log.Error("SwitchMultiverse objs is null!");
        else if (GMArguments.TextAt(objs, 0) is { Length: > 0 } name) AssetMetaMapper.Instance.SwitchMultiverse(name.ToLowerInvariant());
    }

    public static void GMCheckDownload() => Log.Warning("GMCheckDownload todo");

    /// <summary>Loads an asset by its name.</summary>
    public static void TestLoadAssetItem(string assetName) => Loader?.LoadUObjectAsync(assetName, found => {
        // Runs when the load ends, with null standing for failure; without a loader it isn't
        // called at all.
        if (found == null) Log.Warning($"{assetName} can't be loaded");
        else Log.Info($"{assetName} load Success");
    });

    public static void RecordAsset() => Log.Warning("RecordAsset todo!");
    public static void UploadFirstPackageAssets() => Log.Warning("当前编译未开启 COLLECT_FIRST_ASSETS");

    // ---- weather and world ----

    public static void SetRainy(bool open) {
        // Controller and rain are switched together; a scene without the controller gets only a
        // warning.
        if (Scene.Find<RD_RainFlashController>() is not { } rain) { Cannot(nameof(SetRainy), "this scene has no rain"); return; }
        (rain.Enabled, rain.EnableRain) = (open, open);
    }

    /// <summary>Puddles that mirror the sky, in the rain.</summary>
    public static void SetReflection(bool open) {
        // The controller and the rain are turned on whatever the argument says, and only the
        // reflection follows it. Passing false therefore removes the mirroring and leaves the rain
        // running.
        if (Scene.Find<RD_RainFlashController>() is not { } rain) { Cannot(nameof(SetReflection), "this scene has no rain"); return; }
        (rain.Enabled, rain.EnableRain, rain.enableReflection) = (true, true, open);
    }

    public static void SetSnow(bool open) {
        // Only the snow flag changes here; unlike with rain, the controller's Enabled is left as
        // it is.
        if (Scene.Find<RD_SnowController>() is { } snow) snow.isSnow = open;
        else Cannot(nameof(SetSnow), "this scene has no snow");
    }

    /// <summary>The streamed world does without what only good machines can.</summary>
    public static void SetWorldStreamEmulator(bool open) {
        // A static switch, so it isn't tied to one scene and holds until this command is called
        // again or other code sets it. The resource references are written out after switching on
        // and off alike.
        WS_WorldStreamProxy.m_bForceEnumator = open;
        VexaResStatistics.DumpResourceReferences();
    }

    /// <summary>
    /// Tells in the log what becomes of everything that is sent to the graphics card for the streamed world, from the next world on from its beginning. For
    /// cards that lose scenery.
    /// </summary>
    public static void SetUploadReports(bool open) => RawBufferUploader.DiagnosticsEnabled = open;

    // ---- cutscenes ----

    public static void GVETimelineBorn() => Play("Monster_Special_Dragon_001_Born_Export.asset");
    public static void GVETimelineDeath() => Play("Monster_Special_Dragon_001_Death_Export.asset");
    /// <summary>
    /// The name comes without its ending: "Intro" loads "Intro.asset".
    /// </summary>
    public static void GVEPlayTimeline(string timelineName) => Play(timelineName + ".asset");

    /// <summary>
    /// Apply runs first, and its result is what Load receives as its first argument.
    /// </summary>
    static void Play(string asset) => TL_Manager.Instance.Load(TL_Manager.Instance.Apply(), asset, true, null, null);

    // ---- memory ----

    [GMCommand("内存-Managed", "截取Managed托管堆内存快照")]
    public static void CaptureManagedMemory() {
        Log.Info("[GM] 开始截取Managed内存...");
        try {
            // The time in the name keeps snapshots apart down to the second: one taken at 14:05:09
            // ends in _140509.xml.
            string path = Folders.Persistent + $"/MemoryAnalysis/managed_memory_{DateTime.Now:yyyyMMdd_HHmmss}.xml";
            if (UT_MemoryAnalyzer.AnalyzeFullHeap(path, null)) Log.Info("[GM] ✓ Managed内存分析完成: " + path);
        } catch (Exception e) { Log.Error("[GM] Managed内存分析失败: " + e.Message); }
    }

    [GMCommand("内存-Lua", "截取Lua Registry内存快照(BFS遍历)")]
    public static void CaptureLuaMemory() {
        Log.Info("[GM] 开始截取Lua内存...");
        // Without a script environment there is nothing to walk, so this stops before the scan.
        if (Lua.GetLuaGlobalEnv() is not { } environment) {
            Log.Error("[GM] 无法获取LuaEnv");
            return;
        }
        // Success is logged only for a path that isn't empty; an exception becomes an error in the
        // log and doesn't reach the caller.
        try { if (UT_BriskMemoryAPI.ScanAndExportAuto(environment, 100, 100_000_000) is { Length: > 0 } path) Log.Info("[GM] ✓ Lua内存分析完成: " + path); }
        catch (Exception e) { Log.Error("[GM] Lua内存分析失败: " + e.Message); }
    }

    [GMCommand("内存-全部", "同时截取Managed和Lua内存快照")]
    public static void CaptureAllMemory() {
        // CaptureManagedMemory catches what its analysis throws, so the Lua snapshot is still
        // tried after a failure. The two run one after the other, not at the same moment.
        CaptureManagedMemory();
        CaptureLuaMemory();
    }

    // ---- crashes, and what has no meaning here ----

    public static void TriggerAndroidJavaCrash() => Cannot(nameof(TriggerAndroidJavaCrash), "there is no crash service that would make one");
    public static void TriggerAndroidNativeCrash() => Cannot(nameof(TriggerAndroidNativeCrash), "there is no crash service that would make one");
    public static void TriggerPCCrash() => OtherPlatform(nameof(TriggerPCCrash));
    public static void TriggerPCForceCrash() => OtherPlatform(nameof(TriggerPCForceCrash));
    public static void TriggerIOSOcCrash() => OtherPlatform(nameof(TriggerIOSOcCrash));
    public static void TriggerIOSNativeCrash() => OtherPlatform(nameof(TriggerIOSNativeCrash));

    /// <summary>
    /// Writes the three numbers to the log. ToInt makes 0 of null and 2 of the number 2.5, while
    /// the text "2.5" or a missing place throws.
    /// </summary>
    public static void FastCreateAccount(object?[]? obj) =>
        Log.Info($"{GMArguments.ToInt(GMArguments.At(obj, 0))} {GMArguments.ToInt(GMArguments.At(obj, 1))} {GMArguments.ToInt(GMArguments.At(obj, 2))}");

    /// <summary>
    /// The table isn't read by these commands, so its content can't cause an error.
    /// </summary>
    public static void AddItems(object?[]? obj) => NotHere(nameof(AddItems));
    public static void RemoveItems(object?[]? obj) => NotHere(nameof(RemoveItems));
    public static void EnhanceEquippment(object?[]? obj) => NotHere(nameof(EnhanceEquippment));
    public static void PrintChrProperity() => NotHere(nameof(PrintChrProperity));

    static void OtherPlatform(string command) => Cannot(command, "it has no effect on this platform");
    static void NotHere(string command) => Cannot(command, "things and figures belong to the game's own scripts");
    /// <summary>
    /// The one exit for commands that can't act: a warning with the command's name and the reason,
    /// not an exception.
    /// </summary>
    static void Cannot(string command, string reason) => Log.Warning($"[GM] {command}: {reason}");
}
