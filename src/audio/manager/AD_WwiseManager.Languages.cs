/*
 * Keeps the mapping from platform to language to bank file and digest, and all that follows from
 * it. Reading a mapping ends in IdentifyLanguageSpecificBanks, which finds the banks that differ
 * by language and settles the current one. SetLanguage queues its switches; one runs at a time,
 * unloads the banks of the old language, and starts the next when it finishes.
 * CheckAndUpdateWwiseMapping can fetch a newer mapping, after which banks with a changed digest
 * are deleted. Callbacks compare the start counter, so that a switch begun before Dispose changes
 * nothing afterwards.
 */
using AK;
using Client.Base;
using Client.Content;
using Engine;
using Engine.Sounds;
using Vexmoor;

namespace Client.Audio;

// Some banks speak. The mapping of all bank files tells which, and in what languages.
public sealed partial class AD_WwiseManager {
    const string Everybody = "SFX", English = "English", Usual = "Android", MappingName = "Audio/WwiseBankMapping.json";

    /// <summary>
    /// File names such as they stand in the mapping, with ".bnk"; they are also the keys by which
    /// m_kBankInfos is searched.
    /// </summary>
    readonly HashSet<string> m_LanguageSpecificBanks = [];
    readonly Queue<Action> m_kLanguageSwitchQueue = [];
    BankMapping? m_kWwiseBankMapping;
    /// <summary>
    /// The pending one was asked for before there was a mapping to match it with.
    /// IdentifyLanguageSpecificBanks uses it up once the platform has languages.
    /// </summary>
    string m_CurrentLanguage = "", m_PendingLanguageRaw = "";
    /// <summary>
    /// True from the moment a switch leaves the queue until the queue is found empty.
    /// </summary>
    bool m_bIsLanguageSwitching;

    // One that came otherwise than with the game or a patch.
    static string UpdatedMapping => Path.Combine(RuntimeConst.PersistentDataPath, MappingName);

    /// <summary>The languages of this device's banks.</summary>
    Dictionary<string, Dictionary<string, string>>? OfPlatform => m_kWwiseBankMapping?.Platforms.GetValueOrDefault(GetPlatformFolder());

    // ---- the mapping ----

    void LoadWwiseBankMapping() {
        string path = LauncherUtils.GetNewestFilePath(MappingName);
        // Empty rather than null, even when reading fails below: null means that no mapping was
        // read yet, and SetLanguageInternal then just remembers the language.
        m_kWwiseBankMapping = new();
        if (File.Exists(path))
            try {
                m_kWwiseBankMapping = BankMapping.Read(path);
                Log.Info($"[RodavadEzovWwisePath] mapping={path} platforms={m_kWwiseBankMapping.Platforms.Count}");
            } catch (Exception e) when (BankMapping.IsFault(e)) { GS_Debug.LogError("[AD_WwiseManager] 解析 StreamingAssets 映射文件失败: {0}", e.Message); }
        else if (!WwiseDefine.IsEmpty) GS_Debug.LogError("[AD_WwiseManager] StreamingAssets 中找不到 Wwise Bank 映射文件, 目标路径： " + Folders.Shipped);
        // Read second, so it wins over the one above unless the file is patched. If it can't be
        // read, the assignment never happens and the first mapping stays.
        if (File.Exists(UpdatedMapping) && !LauncherUtils.IsFilePatched(MappingName))
            try { m_kWwiseBankMapping = BankMapping.Read(UpdatedMapping); }
            catch (Exception e) when (BankMapping.IsFault(e)) { GS_Debug.LogError("[AD_WwiseManager] 加载热更新映射文件失败: {0}", e.Message); }
        IdentifyLanguageSpecificBanks();
    }

    void IdentifyLanguageSpecificBanks() {
        m_LanguageSpecificBanks.Clear();
        // A better device takes the usual banks where there are no finer ones.
        if (platform != null && OfPlatform == null && m_kWwiseBankMapping!.Platforms.ContainsKey(Usual)) platform = Usual;
        if (OfPlatform is { } languages) {
            foreach (var (language, files) in languages)
                if (language != Everybody)
                    m_LanguageSpecificBanks.UnionWith(files.Keys.Where(static file => file.EndsWith(".bnk", StringComparison.OrdinalIgnoreCase)));
            // What the device speaks may have no voices here.
            m_CurrentLanguage = FindLanguageInMapping(m_PendingLanguageRaw.Length > 0 ? m_PendingLanguageRaw : GetCurrentLanguage());
            m_PendingLanguageRaw = "";
        } else m_CurrentLanguage = GetCurrentLanguage();
    }

    /// <summary>A language as the banks name it; English when they don't have it.</summary>
    public string FindLanguageInMapping(string? language) =>
        OfPlatform?.Keys.FirstOrDefault(key => key.Equals(language, StringComparison.OrdinalIgnoreCase)) ?? English;

    /// <summary>What is spoken, or will be when nobody chooses otherwise.</summary>
    public string GetCurrentLanguage() => m_CurrentLanguage.Length > 0 ? m_CurrentLanguage : App.Device.Language switch {
        "Chinese" or "ChineseSimplified" => "ChineseSimplified",
        "ChineseTraditional" or "French" or "Indonesian" or "Korean" or "Thai" => App.Device.Language,
        _ => English
    };

    // ---- another language: one switch after the other ----

    /// <summary>Lets everybody speak another language from the next word on.</summary>
    public void SetLanguage(string? languageName, Action? onComplete = null) {
        if (string.IsNullOrEmpty(languageName)) {
            GS_Debug.LogError("[AD_WwiseManager] 切换语言失败：语言参数为空");
            onComplete.Tell();
            return;
        }
        // Queued even when nothing runs, so that there is one way in and switches keep the order
        // they were asked for.
        m_kLanguageSwitchQueue.Enqueue(() => SetLanguageInternal(languageName, onComplete));
        if (!m_bIsLanguageSwitching) ProcessLanguageSwitchQueue();
    }

    void ProcessLanguageSwitchQueue() {
        m_bIsLanguageSwitching = m_kLanguageSwitchQueue.TryDequeue(out var next);
        next.Tell();
    }

    /// <summary>
    /// Ends in one of three ways: without a mapping the name is kept for later; when the match is
    /// the current language there is nothing to do; otherwise the banks go first. A name the
    /// mapping lacks becomes English, so asking for it while English is spoken completes at once.
    /// </summary>
    void SetLanguageInternal(string languageName, Action? onComplete) {
        int start = starts;
        if (m_kWwiseBankMapping == null) m_PendingLanguageRaw = languageName;
        else if (FindLanguageInMapping(languageName) is var language && language != m_CurrentLanguage) {
            UnloadLanguageBanks(() => {
                // Dispose came in between. The language now belongs to another start, and
                // onComplete is not told.
                if (start != starts) return;
                Sound.Language = m_CurrentLanguage = language;
                // Banks may have finished loading in the old language while the first ones were
                // being unloaded. Nobody waits for this second round.
                UnloadLanguageBanks(null);              // those that came meanwhile
                Finish();
            });
            return;
        }
        Finish();

        // The flag is still set while onComplete runs, so a SetLanguage from inside it is queued
        // and picked up right after. If onComplete disposes instead, the queue is left alone.
        void Finish() {
            onComplete.Tell();
            if (start == starts) ProcessLanguageSwitchQueue();
        }
    }

    void UnloadLanguageBanks(Action? onComplete) {
        var loaded = m_LanguageSpecificBanks.Select(m_kBankInfos.GetValueOrDefault).Where(static bank => bank is { State: BankLoadState.Loaded }).ToList();
        // Set to the full number before the first Unload, so that callbacks which come at once
        // can't reach 0 early. With two banks it goes 2, 1, 0, and onComplete is told once.
        int left = loaded.Count;
        foreach (var bank in loaded) {
            // Sounds from this bank fade out before it goes. Those whose Use differs from the
            // bank's are not touched.
            foreach (var (playing, held) in m_kEventPlayingIDDict) if (held.Bank == bank && held.Use == bank!.Use) Sound.Stop(playing, FadeOut);
            Unload(bank!, () => { if (--left == 0) onComplete.Tell(); });
        }
        // Without a loaded bank nothing would count down, and the switch would never finish.
        if (loaded.Count == 0) onComplete.Tell();
    }

    /// <summary>
    /// Waiting switches are forgotten without telling their onComplete. With the mapping null
    /// again, a language chosen before the next start is kept as pending.
    /// </summary>
    void DropLanguages() {
        m_kLanguageSwitchQueue.Clear();
        m_LanguageSpecificBanks.Clear();
        (m_bIsLanguageSwitching, m_CurrentLanguage, m_PendingLanguageRaw, m_kWwiseBankMapping, firstPack) = (false, "", "", null, null);
    }

    // ---- newer banks from the delivery network ----

    /// <summary>Reads the mapping again; first a newer one, if asked to.</summary>
    public void CheckAndUpdateWwiseMapping(bool isUpdate, Action? onComplete) {
        if (!isUpdate) {
            LoadWwiseBankMapping();
            onComplete.Tell();
        } else CallAfterInit(() => {
            // The local mapping is read in any case, so there is one to go on with when no file
            // arrives.
            LoadWwiseBankMapping();
            if (m_kResourceLoad == null) onComplete.Tell();
            else m_kResourceLoad.OnLoadCdnFile(MappingName, null, file => {
                if (!string.IsNullOrEmpty(file) && File.Exists(file)) TakeMapping(file);
                onComplete.Tell();
            }, "");
        });
    }

    void TakeMapping(string file) {
        var old = m_kWwiseBankMapping;
        try {
            // Read before it is copied, so that a broken download does not replace the stored
            // mapping.
            var fresh = BankMapping.Read(file);
            if (file != LauncherUtils.GetNewestFilePath(MappingName)) {     // a copy would go before that of the next game
                Directory.CreateDirectory(Path.GetDirectoryName(UpdatedMapping)!);
                File.Copy(file, UpdatedMapping, overwrite: true);
            }
            // Set before the cleanup, which compares the old digests with those of the current
            // mapping.
            m_kWwiseBankMapping = fresh;
            CleanupOutdatedBankFiles(old);
            IdentifyLanguageSpecificBanks();
        } catch (Exception e) when (BankMapping.IsFault(e)) {
            GS_Debug.LogError("[AD_WwiseManager] 处理新映射文件失败: {0}", e.Message);
            m_kWwiseBankMapping = old;
        }
    }

    // Names come from a download: only plain ones lead into the folder of the banks, and not out of it.
    void CleanupOutdatedBankFiles(BankMapping? old) {
        string folder = Path.Combine(RuntimeConst.PersistentDataPath, BankFolder);
        if (!Directory.Exists(folder) || old?.Platforms.GetValueOrDefault(GetPlatformFolder()) is not { } languages) return;
        foreach (var (language, files) in languages)
            foreach (var (file, digest) in files) {
                // A file stays when the new mapping has the same digest for it under the same
                // language. One with another digest, or no longer listed, goes.
                if (!IsPlain(file) || !IsPlain(language) || OfPlatform?.GetValueOrDefault(language)?.GetValueOrDefault(file) == digest) continue;
                // The mapping doesn't say in which of these folders a file lies, so each is tried.
                // File.Delete accepts a missing file; a missing folder throws and is logged, and
                // the loop goes on.
                foreach (string path in new[] { Path.Combine(folder, file), Path.Combine(folder, "Media", file), Path.Combine(folder, language, file) })
                    try { File.Delete(path); }
                    catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
                        GS_Debug.LogError("[AD_WwiseManager] 删除文件失败: {0}, 错误: {1}", path, e.Message);
                    }
            }

        // "Music.bnk" passes, "../Music.bnk" does not. Separators and colons matter because
        // Path.Combine drops the folder before a rooted name.
        static bool IsPlain(string name) => name.Length > 0 && name is not ("." or "..") && name.AsSpan().IndexOfAny('/', '\\', ':') < 0;
    }

    /// <summary>What a file should look like, by the mapping.</summary>
    public bool GetFileMD5FromMapping(string platformName, string fileName, out string? md5, string? language = null) {
        md5 = null;
        if (m_kWwiseBankMapping == null) return Refuse("[AD_WwiseManager] 映射表为空，无法查找文件: {0}", fileName);
        if (!m_kWwiseBankMapping.Platforms.TryGetValue(platformName, out var languages))
            return Refuse("[AD_WwiseManager] 映射表中找不到平台: {0}，文件: {1}", platformName, fileName);
        if (string.IsNullOrEmpty(language)) language = GetCurrentLanguage();
        // The language's own file comes first, then the one shared by all languages. The platform
        // is the caller's, not necessarily this device's.
        md5 = languages.GetValueOrDefault(language)?.GetValueOrDefault(fileName) ?? languages.GetValueOrDefault(Everybody)?.GetValueOrDefault(fileName);
        return md5 != null || Refuse("[AD_WwiseManager] 无法找到文件 {0} 的 MD5 映射 (平台: {1}, 语言: {2})", fileName, platformName, language);

        static bool Refuse(string why, params object?[] what) {
            GS_Debug.LogError(why, what);
            return false;
        }
    }

    /// <summary>The digest of a file; none when it is missing.</summary>
    public static string? CalculateFileMD5(string filePath) => File.Exists(filePath) ? BankMapping.DigestOf(filePath) : null;

    // ---- what came with the package ----

    FirstPack? firstPack;

    /// <summary>
    /// The list is read at the first question and kept until DropLanguages. Folder and extension
    /// are cut off: "Init.bnk" is looked up as "Init".
    /// </summary>
    public bool IsBankInFirstPack(string bankFileName) => (firstPack ??= FirstPack.Load()).Banks.Contains(Path.GetFileNameWithoutExtension(bankFileName));

    public bool IsWemInFirstPack(string wemFileName) => (firstPack ??= FirstPack.Load()).Wems.Contains(Path.GetFileNameWithoutExtension(wemFileName));
}
