using AK;
using Client.Content;
using Engine;
using Engine.Scenes;
using Engine.Sounds;
using Vexmoor;
using Vexmoor.Base;
using ZkAsset;

namespace Client.Audio;

/// <summary>
/// Owns the sound engine: starts it, brings banks when an event needs them, and ends it. The other files hold the banks,
/// the events, the places they are heard from, parameters and volumes, and the languages. Main thread.
/// </summary>
public sealed partial class AD_WwiseManager {
    public const string m_kGoAkInitializerName = "WwiseAkInitializer", InitBank = "Init.bnk";
    const float INIT_BANK_FIRST_LOAD_TIMEOUT = 30, INIT_BANK_RELOAD_TIMEOUT = 15;
    const string SettingsAsset = "akwwiseinitializationsettings.asset";

    /// <summary>The grade of this device; the world's quality system sets it.</summary>
    internal static Func<int>? DeviceGrade;

    readonly Queue<Action> m_kWaitInitCallbacks = [];
    bool m_bInitedWwise, m_bIsGamePlaying, loadedInitBank, m_bIsFirstLoad = true;
    bool reloads;                                       // everything is unloaded, and then the first bank comes again
    int starts;                                         // what an earlier start has asked for counts no more
    float m_fInitBankStartTime;
    IResourceLoad? m_kResourceLoad;
    SceneObject? m_kGlobal, initializer;
    string? platform;                                   // the folder that the sound engine was opened with

    AD_WwiseManager() { }

    public static AD_WwiseManager Instance { get; } = new();

    /// <summary>Seconds, as this frame began.</summary>
    internal static float Now => (float)Time.Game;          // frames that take long count for little, so that a busy machine keeps its banks

    // ---- start ----

    /// <summary>
    /// Starts the sound engine and asks for the first bank. Until that is there, events wait.
    /// Tools bring a sound engine of their own. False when it runs already.
    /// </summary>
    public bool InitWwise(bool isGamePlaying = true) {
        if (m_bInitedWwise) return false;
        (m_bInitedWwise, m_bIsGamePlaying, m_kResourceLoad) = (true, isGamePlaying, CoreSetting.m_kResourceLoader);
        int start = starts;
        WwiseDefine.LoadDefine(() => { if (start == starts) Open(start); });
        return true;
    }

    void Open(int start) {
        platform = GetRealPlatform(Usual);
        CheckEarlyEvents();
        LoadWwiseBankMapping();
        if (!m_bIsGamePlaying) {
            SetupBankSearchPaths();
            LoadInitBank();
            return;
        }
        initializer = new SceneObject(m_kGoAkInitializerName) { Active = false, Scene = Scene.Persistent };
        var starter = initializer.Add<SoundStarter>();
        NewResourceManager.Instance.AsyncLoadAsset(SettingsAsset, handle => {
            if (start != starts) return;
            starter.Settings = handle.GetAsset<SoundSettings>();
            initializer.Active = true;
            SetupBankSearchPaths();
            Listen();
            LoadInitBank();
        }, LoadGroupTag.Top);
    }

    /// <summary>The folder of this device's banks. Another grade counts from the next start on.</summary>
    public static string GetPlatformFolder() => Instance.platform ?? GetRealPlatform(Usual);

    static string GetRealPlatform(string platform) =>
        platform is "Android" or "iOS" && DeviceGrade.Ask(0) >= 3 ? platform + "_ExHigh" : platform;

    static readonly string bankBase = Path.Combine("Audio", "GeneratedSoundBanks");

    static string BankFolder => Path.Combine(bankBase, GetPlatformFolder());

    /// <summary>Where the banks lie that came with the program.</summary>
    public static string GetBankBasePath() => Path.Combine(AppConst.StreamAssetsPath, BankFolder);

    /// <summary>Where banks lie that came later, of all devices.</summary>
    public static string GetBankAddPath() => Path.Combine(Folders.Persistent, bankBase);

    /// <summary>The definitions as their makers edit them, of the game or of one of its worlds.</summary>
    public static string GetWwiseIdJsonPath(string multiverse = "") =>
        $"Assets/Editor/Resources/{(string.IsNullOrEmpty(multiverse) ? "ArtRes" : "Multiverse/" + multiverse)}/Bundle/Audio/Wwise/Define/WwiseDefine.json";

    /// <summary>Always false: the mapping comes with the content.</summary>
    public static bool GenerateWwiseBankMapping() => false;

    void SetupBankSearchPaths() {
        string shipped = Path.Combine(RuntimeConst.VFSPath, BankFolder), patched = Path.Combine(RuntimeConst.PatchPath, BankFolder);
        try { Directory.CreateDirectory(patched); }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            GS_Debug.LogError("[AD_WwiseManager] 创建 PersistentDataPath Bank 目录失败: {0}", e.Message);
        }
        Log.Info($"[RodavadEzovWwisePath] base={shipped} init={File.Exists(Path.Combine(shipped, InitBank))}");
        Log.Info($"[RodavadEzovWwisePath] registerNativeBase={Sound.AddFolder(shipped)} path={shipped}");
        foreach (string folder in new[] { patched, Path.Combine(shipped, "Event"), Path.Combine(patched, "Event") }) Sound.AddFolder(folder);
        Sound.Language = m_CurrentLanguage;
    }

    void LoadInitBank() {
        if (WwiseDefine.IsEmpty) { ClearWaitLoadEvents(); return; }
        m_fInitBankStartTime = Now;
        LoadBankAsync(InitBank, null, OnInitBank);
    }

    void OnInitBank(bool success, string bankName) {
        float elapsed = Now - m_fInitBankStartTime;
        m_fInitBankStartTime = 0;
        if (!success) {
            GS_Debug.LogError("[AD_WwiseManager] InitBank 加载失败, 耗时={0:F2}s, 清理等待队列", elapsed);
            ClearWaitLoadEvents();
            return;
        }
        (m_bIsFirstLoad, loadedInitBank) = (false, true);
        InitRTPC();                                     // before the first sound: a muted game starts silent
        PostEventAfterLoadInitBank();
        for (int left = m_kWaitInitCallbacks.Count; left > 0 && m_kWaitInitCallbacks.TryDequeue(out var callback); left--)
            try { callback(); } catch (Exception e) { GS_Debug.LogError("[AD_WwiseManager] 执行等待回调失败: {0}", e.Message); }
    }

    /// <summary>Runs it as soon as the first bank is there.</summary>
    public void CallAfterInit(Action? callback) {
        if (callback == null) return;
        if (m_bInitedWwise && loadedInitBank) callback();
        else m_kWaitInitCallbacks.Enqueue(callback);
    }

    /// <summary>The first bank is there.</summary>
    public bool CheckWwiseInit() => loadedInitBank;

    // ---- every frame ----

    public void Update() {
        if (!m_bInitedWwise) return;
        ProcessBankLoadTasks();
        ProcessBankUnloadTasks();
        CheckLoadTimeout();
        UnloadReleasedEventBank();
        UnloadUnusedBank(false);
        if (listens) FollowCamera();
    }

    void CheckInitTimeout() {
        if (loadedInitBank || m_fInitBankStartTime <= 0) return;
        float elapsed = Now - m_fInitBankStartTime, limit = m_bIsFirstLoad ? INIT_BANK_FIRST_LOAD_TIMEOUT : INIT_BANK_RELOAD_TIMEOUT;
        if (elapsed <= limit) return;
        GS_Debug.LogError("[AD_WwiseManager] InitBank 加载超时({0:F1}/{1}秒)，首次加载={2}，清理等待队列", elapsed, limit, m_bIsFirstLoad);
        ClearWaitLoadEvents();
        m_fInitBankStartTime = 0;
    }

    // ---- end ----

    /// <summary>Ends all sounds, unloads every bank, and begins anew with the next start.</summary>
    public void ReloadBank() {
        StopAll();
        UnloadReleasedEventBank();
        UnloadUnusedBank(true);
        (loadedInitBank, reloads) = (false, m_bInitedWwise);
    }

    /// <summary>Ends the sound engine. Those who wait for the end of an event hear of it, but make no more sounds.</summary>
    public void Dispose() {
        if (!m_bInitedWwise) return;
        m_bInitedWwise = loadedInitBank = reloads = false;
        starts++;
        DropLanguages();
        StopAll();
        Sound.Close();
        if (initializer.Alive()) initializer.Destroy();
        (initializer, platform) = (null, null);
        ClearWaitLoadEvents();
        m_kWaitInitCallbacks.Clear();
        m_fInitBankStartTime = 0;
        DropBanks();
        DropEvents();
        DropListener();
    }
}
