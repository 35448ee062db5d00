/*
 * Loads sound banks on demand and unloads them once idle. Each requested bank has one pooled
 * record in m_kBankInfos, which collects waiting events and callbacks while its files are fetched
 * and the sound engine loads it. Answers from outside are mostly queued, and ProcessBankLoadTasks
 * and ProcessBankUnloadTasks take the next step when they drain the queues. Records are reused, so
 * each late answer carries the Use it began with and counts only if the record still has it. The
 * event code posts what waited and holds a bank by its RefCount.
 */
using AK;
using Client.Base;
using Engine;
using Engine.Sounds;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Audio;

// Banks come when somebody needs them, and go when nobody has for a while.
public sealed partial class AD_WwiseManager {
    /// <summary>
    /// The limit is per bank and counts events only: an eleventh waiting event is dropped, while a
    /// callback passed with it is still kept.
    /// </summary>
    const int MAX_BANK_EVENT_COUNT = 10;
    const float BANK_LOAD_TIMEOUT = 15, BANK_DOWNLOAD_TIMEOUT = 60, m_kBankReleaseTime = 10;

    // Their sounds are part of other banks.
    static readonly HashSet<string> m_kStructureOnlyBanks = ["Player_States.bnk", "Play_Amb.bnk"];

    /// <summary>
    /// Being permanent only exempts a bank from the idle rule; a reload unloads these too.
    /// </summary>
    readonly List<string> m_kPermanentBank = [InitBank, "UI_Common.bnk", "Common.bnk"], m_kDynamicPermanentBank = [];
    /// <summary>
    /// Keyed by bank name. A record stays here through unloading, so a request made meanwhile finds
    /// it instead of starting a second load.
    /// </summary>
    readonly Dictionary<string, BankLoadInfo> m_kBankInfos = [];
    readonly List<BankLoadInfo> m_kWaitUnloadBanks = [], timedOut = [];

    // What has come to an answer since the last frame, and for which use of the record.
    readonly Queue<(BankLoadInfo Bank, int Use)> m_DownloadCompletedBanks = [], m_LoadCompletedBanks = [], m_kUnloadCompletedBanks = [];

    /// <summary>Asks for a bank. The event waits for it; the callback hears once whether it came.</summary>
    public void LoadBankAsync(string bankName, EventPostInfo? eventPostInfo = null, Action<bool, string>? callback = null) {
        // Only names from the definitions get a record; for others the event is dropped and the
        // callback hears false.
        if (!WwiseDefine.dataRevBanks.TryGetValue(bankName, out uint id)) {
            GS_Debug.LogError("WwiseDefine不存在Bank: {0}", bankName);
            Refuse();
        } else if (!m_kBankInfos.TryGetValue(bankName, out var bank)) {
            bank = HObjectPool<BankLoadInfo>.Pop();
            (bank.BankName, bank.BankID, bank.LoadStartTime) = (bankName, id, Now);
            // Must come before CheckBankFiles, as must the entry in the table: a download that
            // fails within that call removes the record and tells those who have joined.
            Join(bank);
            m_kBankInfos.Add(bankName, bank);
            CheckBankFiles(bank);
        } else if (bank.State == BankLoadState.Loaded) callback.Tell(true, bankName);
        else if (bank.State == BankLoadState.Unloading && eventPostInfo == null) Refuse();      // an event brings it back
        else Join(bank);

        void Refuse() {
            if (eventPostInfo != null) Drop(eventPostInfo);
            callback.Answer(false, bankName);
        }

        void Join(BankLoadInfo bank) {
            if (callback != null) bank.LoadCallbacks.Add(callback);
            if (eventPostInfo == null) return;
            if (bank.EventInfos.Count >= MAX_BANK_EVENT_COUNT) { Drop(eventPostInfo); return; }
            bank.EventInfos.Add(eventPostInfo);
            bank.LastUsedEventID = eventPostInfo.EventID;
        }
    }

    /// <summary>These banks stay from now on, and those of the last call no longer.</summary>
    public void PreloadBank(List<string>? preloadbankList) {
        // Null or an empty list changes nothing, so the banks of the last call stay permanent.
        if (preloadbankList is not { Count: > 0 }) return;
        m_kDynamicPermanentBank.Clear();
        m_kDynamicPermanentBank.AddRange(preloadbankList);
        // A scene may come sooner than its sounds.
        CallAfterInit(() => { foreach (string bankName in m_kDynamicPermanentBank) LoadBankAsync(bankName); });
    }

    public bool IsPermanentBank(string bankName) => m_kPermanentBank.Contains(bankName) || m_kDynamicPermanentBank.Contains(bankName);

    // ---- on their way ----

    // The player has chosen another language since it was asked for.
    bool IsOutdated(BankLoadInfo bank) => bank.Language != null && bank.Language != m_CurrentLanguage;

    /// <summary>
    /// Starts the way to Loaded, and starts it over for a bank whose language has changed or that
    /// is wanted again after unloading. The language is chosen anew each time, while waiting events
    /// and callbacks stay on the record.
    /// </summary>
    void CheckBankFiles(BankLoadInfo bank) {
        string folder = $"Audio/GeneratedSoundBanks/{GetPlatformFolder()}/";
        bank.Language = m_LanguageSpecificBanks.Contains(bank.BankName) ? GetCurrentLanguage() : null;
        var files = new List<string> { bank.Language == null ? folder + bank.BankName : $"{folder}{bank.Language}/{bank.BankName}" };
        if (!m_kStructureOnlyBanks.Contains(bank.BankName) && WwiseDefine.dataBanks.GetValueOrDefault(bank.BankID)?.WemInfoList is { } media)
            files.AddRange(media.Select(wem => folder + wem.Path.Replace('\\', '/')));
        (bank.State, bank.StateStartTime) = (BankLoadState.Downloading, Now);
        int use = bank.Use;
        // A failure in an outdated language is queued like a success, because ProcessBankLoadTasks
        // then fetches the files of the current one instead of giving up.
        DownloadMultipleBankFiles(files, success => {
            if (bank.Use != use) return;                // it took too long, and nobody waits any more
            if (success || IsOutdated(bank)) m_DownloadCompletedBanks.Enqueue((bank, use));
            else {
                GS_Debug.LogError("[AD_WwiseManager] 下载失败 - Bank: {0}", bank.BankName);
                RemoveFailedBank(bank);
            }
        });
    }

    /// <summary>Calls back once, when every file has been answered for.</summary>
    void DownloadMultipleBankFiles(List<string> filePaths, Action<bool> onComplete) {
        // Counts all files before the first request, so answers given at once can't finish early.
        // With three files and one failure it goes 3, 2, 1, 0 and only then reports false.
        int left = filePaths.Count;
        bool anyFailed = false;
        foreach (string path in filePaths)
            if (m_kResourceLoad != null) m_kResourceLoad.OnLoadCdnFile(path, null, localPath => Answer(path, !string.IsNullOrEmpty(localPath)), "");
            else Answer(path, true);                    // tools have them all

        void Answer(string path, bool isThere) {
            if (!isThere) {
                anyFailed = true;
                GS_Debug.LogError("[AD_WwiseManager] 下载失败: {0}", path);
            }
            if (--left == 0) onComplete(!anyFailed);
        }
    }

    /// <summary>
    /// Restarts the clock, so loading has its own 15 seconds however long the download took.
    /// </summary>
    void StartLoadBank(BankLoadInfo bank) {
        (bank.State, bank.StateStartTime) = (BankLoadState.Loading, Now);
        int use = bank.Use;
        var request = Sound.LoadBank(bank.BankName);
        request.Completed += () => {
            if (bank.Use != use || !Sound.IsOpen) return;       // at the end of the game nobody waits any more
            bool isLoaded = request.Result is SoundResult.Success or SoundResult.AlreadyLoaded;
            if (!isLoaded) GS_Debug.LogError("[AD_WwiseManager] Bank加载失败: {0}, result: {1}", bank.BankName, request.Result);
            (bank.State, bank.StateStartTime) = (isLoaded ? BankLoadState.Loaded : BankLoadState.Failed, 0);
            // The state is already set here, so a new event plays at once; those that waited are
            // posted when the queue is drained.
            m_LoadCompletedBanks.Enqueue((bank, use));
        };
    }

    void ProcessBankLoadTasks() {
        // While the sound engine is closed, finished downloads stay queued.
        while (Sound.IsOpen && m_DownloadCompletedBanks.TryDequeue(out var done))
            if (done.Bank.Use != done.Use) continue;
            else if (IsOutdated(done.Bank)) CheckBankFiles(done.Bank);
            else StartLoadBank(done.Bank);
        while (m_LoadCompletedBanks.TryDequeue(out var done)) {
            var (bank, use) = done;
            if (bank.Use != use) continue;
            // A bank loaded in an outdated language is unloaded with its waiters still on the
            // record; ProcessBankUnloadTasks sees them and fetches it again.
            if (bank.State == BankLoadState.Failed) { if (IsOutdated(bank)) CheckBankFiles(bank); else RemoveFailedBank(bank); }
            else if (bank.State != BankLoadState.Loaded) continue;
            else if (IsOutdated(bank)) Unload(bank);
            else {
                PostWaiting(bank);
                InvokeAndClearBankCallbacks(bank, true);
            }
        }
    }

    void InvokeAndClearBankCallbacks(BankLoadInfo bank, bool success) {
        string name = bank.BankName;                    // a callback may end everything
        string words = $"[AD_WwiseManager] Bank '{name}' 回调执行异常: ";
        // Count is read at each step, since a callback may change the list, which would make a
        // foreach throw.
        for (int i = 0; i < bank.LoadCallbacks.Count; i++) bank.LoadCallbacks[i].Tell(success, name, words);
        bank.LoadCallbacks.Clear();
    }

    void ClearBankEventInfos(BankLoadInfo bank) {
        foreach (var post in bank.EventInfos) Drop(post);
        bank.EventInfos.Clear();
    }

    // It leaves the table first: whoever asks again in a callback begins anew.
    void RemoveFailedBank(BankLoadInfo bank) {
        int use = bank.Use;
        bank.State = BankLoadState.Failed;
        m_kBankInfos.Remove(bank.BankName);
        ClearBankEventInfos(bank);
        InvokeAndClearBankCallbacks(bank, false);
        // If a callback has already ended everything, the record is back in the pool and must not
        // be pushed twice.
        if (bank.Use == use) HObjectPool<BankLoadInfo>.Push(bank);
    }

    /// <summary>
    /// A start time of 0 means no clock is running, as after loading. A download begun at 100 is
    /// late after 160, a load after 115.
    /// </summary>
    static bool IsLate(BankLoadInfo bank) =>
        bank.StateStartTime > 0 && Now - bank.StateStartTime > (bank.State == BankLoadState.Downloading ? BANK_DOWNLOAD_TIMEOUT : BANK_LOAD_TIMEOUT);

    void CheckLoadTimeout() {
        CheckInitTimeout();
        // Collected first, because RemoveFailedBank takes entries out of the table being walked.
        foreach (var bank in m_kBankInfos.Values) if (IsLate(bank)) timedOut.Add(bank);
        foreach (var bank in timedOut) {
            if (!IsLate(bank)) continue;                // the callback of another one has ended everything
            GS_Debug.LogError("[AD_WwiseManager] Bank '{0}' {1}超时({2:F1}秒), State={3}",
                bank.BankName, bank.State == BankLoadState.Downloading ? "下载" : "加载", Now - bank.StateStartTime, bank.State);
            RemoveFailedBank(bank);
        }
        timedOut.Clear();
    }

    // ---- on their way out ----

    /// <summary>Unloads banks that nobody has used for a while; for a reload, all of them.</summary>
    public void UnloadUnusedBank(bool isReload = false) {
        foreach (var bank in m_kBankInfos.Values) {
            // Needs all three: nothing playing holds it, over 10 seconds since its last use, and
            // not permanent. Last used at 50, it may go after 60.
            bool isIdle = bank.RefCount == 0 && Now - bank.LastUsedTime > m_kBankReleaseTime && !IsPermanentBank(bank.BankName);
            if (bank.State == BankLoadState.Loaded && (isReload || isIdle)) m_kWaitUnloadBanks.Add(bank);
        }
        foreach (var bank in m_kWaitUnloadBanks) Unload(bank);
        m_kWaitUnloadBanks.Clear();
    }

    /// <summary>
    /// The record stays in the table as Unloading until ProcessBankUnloadTasks handles the answer;
    /// done is called before that.
    /// </summary>
    void Unload(BankLoadInfo bank, Action? done = null) {
        bank.State = BankLoadState.Unloading;
        int use = bank.Use;
        Sound.UnloadBank(bank.BankName).Completed += () => {
            if (bank.Use != use) return;
            m_kUnloadCompletedBanks.Enqueue((bank, use));
            done.Tell();
        };
    }

    void ProcessBankUnloadTasks() {
        while (m_kUnloadCompletedBanks.TryDequeue(out var done)) {
            var (bank, use) = done;
            if (bank.Use != use) continue;
            // Somebody has something to say, maybe in another language.
            if (bank.EventInfos.Count + bank.LoadCallbacks.Count > 0) { CheckBankFiles(bank); continue; }
            m_kBankInfos.Remove(bank.BankName);
            HObjectPool<BankLoadInfo>.Push(bank);
        }
        // During a reload the first bank is loaded again only when no bank is still unloading. The
        // flag is cleared first, so this happens once.
        if (!reloads) return;
        foreach (var bank in m_kBankInfos.Values) if (bank.State == BankLoadState.Unloading) return;
        reloads = false;
        LoadInitBank();
    }

    /// <summary>
    /// Gives back the records without telling their callbacks. The queues must be emptied too,
    /// since they refer to those records.
    /// </summary>
    void DropBanks() {
        foreach (var bank in m_kBankInfos.Values) HObjectPool<BankLoadInfo>.Push(bank);
        m_kBankInfos.Clear();
        m_kDynamicPermanentBank.Clear();
        m_DownloadCompletedBanks.Clear();
        m_LoadCompletedBanks.Clear();
        m_kUnloadCompletedBanks.Clear();
    }

    // ---- for developers ----

    public List<BankInfo> GetAllBankInfos() =>
        [.. m_kBankInfos.OrderBy(static b => b.Key, StringComparer.Ordinal).Select(static b => InfoOf(b.Key, b.Value))];

    /// <summary>
    /// An event that waits several times is listed once.
    /// </summary>
    static BankInfo InfoOf(string name, BankLoadInfo bank) =>
        new(name, bank.BankID, bank.RefCount, bank.State, bank.LastUsedTime, bank.LoadStartTime,
            [.. bank.EventInfos.Select(static post => post.EventID).Distinct()], bank.LastUsedEventID);

    /// <summary>
    /// A copy of the fixed list only; banks named through PreloadBank aren't in it.
    /// </summary>
    public List<string> GetPermanentBanks() => [.. m_kPermanentBank];
}
