/*
 * Finds launcher texts by key in two layers: those read from a language file come first, and
 * built-in Chinese ones stand in for keys that the file lacks. First use of the class runs the
 * static constructor, which fills the built-in layer with Reset and then tries the file with Load.
 * Load gets the file through LauncherAssetLoader and passes its JSON to InternalLoad, which
 * replaces the file layer as a whole. Get looks through both layers and loads nothing itself.
 */
using System.Text.Json;
using Engine;
using Client.Base;
using Client.Content;
using Engine.Assets;
using Vexmoor;

namespace Client.Game;

/// <summary>A text of the launcher, as it stands in the file of a language.</summary>
public sealed class LanguageItem {
    /// <summary>
    /// Either may be null. InternalLoad skips an entry without a key, but stores missing content as
    /// an empty text, which then hides the built-in one.
    /// </summary>
    public string? key, content;
}

public sealed class LanguageData {
    public List<LanguageItem?>? stageinfo;
}

/// <summary>The launcher's texts, in the player's language if its file can be read. Main thread.</summary>
public static class LauncherLanguage {
    /// <summary>
    /// Names are matched in exact case. "english" has to stay: GetLanguageFileName falls back on it
    /// through the indexer, which throws for a missing key.
    /// </summary>
    static readonly Dictionary<string, string> LangFileDict = new() {
        ["chinesesimplified"] = "GameUpdateContent.json",
        ["chinesetraditional"] = "GameUpdateContent_zh_tw.json",
        ["english"] = "GameUpdateContent_en.json",
        ["indonesian"] = "GameUpdateContent_id.json",
        ["thai"] = "GameUpdateContent_th.json",
        ["korean"] = "GameUpdateContent_ko.json"
    };

    /// <summary>
    /// File texts are in _langDict, built-in ones in _compatibleDict. Being apart, the first can be
    /// cleared without losing the second.
    /// </summary>
    static readonly Dictionary<string, string> _langDict = [], _compatibleDict = [];

    static LauncherLanguage() {
        Reset();
        Load();
    }

    /// <summary>Empty for a key that nobody knows.</summary>
    public static string Get(string key) => _langDict.GetValueOrDefault(key) ?? _compatibleDict.GetValueOrDefault(key, "");

    /// <summary>
    /// The table wins, then a file named by StartWords, then English. "thai" gives
    /// GameUpdateContent_th.json; "vietnamese" isn't in the table, so without a BTN_OK of its own
    /// it ends at GameUpdateContent_en.json.
    /// </summary>
    public static string GetLanguageFileName() => LangFileDict.GetValueOrDefault(AppConst.DefaultLanguage)
        ?? (HasOwnWords(AppConst.DefaultLanguage) ? StartWords.FileOf(AppConst.DefaultLanguage) : LangFileDict["english"]);

    // The game comes with some in Vietnamese for another screen, and none for this one.
    static bool HasOwnWords(string language) => StartWords.Has(language) && (language != "vietnamese" || StartWords.Find(language, "BTN_OK") != null);

    /// <summary>Reads the file of the present language.</summary>
    public static void Load() {
        // Outside bundle mode, or when no text asset is found, nothing is called and the texts
        // read earlier stay.
        if (CommonSwitch.UseBundleMode && LauncherAssetLoader.LoadAsset(GetLanguageFileName()) is TextAsset file) InternalLoad(file.Text);
    }

    /// <summary>Takes over the texts of a file. One that is broken leaves the built-in texts.</summary>
    public static void InternalLoad(string content) {
        // Cleared before parsing, so a broken file leaves this layer empty instead of keeping the
        // previous language. Parsing is finished before the loop starts, so no half-read file gets
        // in. If a key occurs twice, the later entry wins.
        _langDict.Clear();
        try {
            foreach (var item in Json.Read<LanguageData>(content)?.stageinfo ?? [])
                if (!string.IsNullOrEmpty(item?.key)) _langDict[item.key] = item.content ?? "";
        } catch (JsonException e) { AssetLogger.ReleaseLogError($"[LauncherLanguage] InternalLoad: {content}, error: {e.Message}"); }
    }

    /// <summary>Puts back the texts that are built in.</summary>
    public static void Reset() {
        // Fills the built-in layer alone; texts from a file still go before these. Callers format
        // some of them, so placeholders must keep their numbers: "{0:00}/{1:00} MB" with 5 and 120
        // gives "05/120 MB".
        foreach (var (key, text) in (ReadOnlySpan<(string, string)>)[
            ("BTN_OK", "确定"),
            ("BTN_CANCEL", "取消"),
            ("BTN_RETRY", "重试"),
            ("BTN_QUIT", "退出"),
            ("BTN_IGNORE", "忽略"),
            ("BTN_RESTART", "重启"),
            ("LOCAL_GAME_VERSION_FORMAT", "本地游戏版本号：{0}"),
            ("REMOTE_GAME_VERSION_FORMAT", "最新游戏版本号：{0}"),
            ("PATCH_RESTART_TIPS", "客户端更新完成，游戏将重新启动"),
            ("PATCH_RESTART_TIPS2", "客户端更新完成，请重新启动游戏"),
            ("PATCH_REPAIR_CLIENT_BUTTON", "修复客户端"),
            ("PATCH_REPAIR_CLIENT_FINISH_TIPS", "修复客户端完成，游戏将关闭，请重新启动游戏。"),
            ("PATCH_REPAIR_CLIENT_FINISH_ANDROID_TIPS", "修复客户端完成，游戏将重新启动"),
            ("PATCH_REPAIR_CLIENT_TIPS", "是否清理客户端本地数据,将会自动重启客户端"),
            ("PATCH_REPAIR_CLIENT_TIPS_IOS", "是否清理客户端本地数据,关闭游戏后请手动启动游戏"),
            ("PATCH_PROGRESS_FORMAT", "正在下载文件 {0:00}/{1:00} MB"),
            ("PATCH_PROGRESS_FORMAT2H", "下载速度{0:00}{1}"),
            ("PATCH_PROGRESS_FORMAT2M", "下载速度：{0:00}{1}，预计时间：{2}分{3}秒"),
            ("PATCH_PROGRESS_FORMAT2S", "下载速度：{0:00}{1}，预计时间：{2}秒"),
            ("PATCH_NOT_WIFI_TIPS", "当前处于非wifi环境下，游戏有 {0:00}MB 内容更新，下载将产生流量费用，是否继续？"),
            ("PATCH_CHECK_INFO", "正在努力加载……"),
            ("MINIENGINE_LESS_THAN_REMOTE_ERROR", "您的客户端版本过低，已无法保证游戏的正常体验，请前去下载最新版本。 点确定跳转到对应商店的下载页，点取消则关掉游戏。"),
            ("MINIENGINE_LESS_THAN_REMOTE_ERROR_WIN", "您的客户端版本过低，已无法保证游戏的正常体验，请前去下载最新版本。"),
            ("LOAD_REMOTE_CONFIG_MAIN_MSG", "正在加载远程配置文件..."),
            ("LOAD_REMOTE_CONFIG_SUB_MSG", ""),
            ("PATCH_AUDIO_BUTTON", "静音"),
            ("PATCH_BUILD_CHECK_SUM_REMOTE_ERROR", "校验版本差异发生错误"),
            ("PATCH_ERROR_AND_SKIP_TIPS", "客户端更新遇到异常，选择“忽略“可临时进入游戏，但可能会有体验问题"),
            ("PATCH_LOAD_REMOTE_CONFIG_ERROR", "读取远程配置文件失败，也许是网络问题，请检查网络情况后重试...."),
            ("PATCH_DOWNLOAD_FILE_ERROR", "下载资源包出错，也许是网络问题，请检查网络情况后重试...."),
            ("PATCH_INSUFFICIENT_DEVICE_STORAGE_SPACE_ERROR", "很抱歉，无法下载更新。您的设备存储空间不足。请释放一些空间后再试一次"),
            ("PATCH_WRITE_FILE_ERROR", "保存文件失败，也许是空间不足，请清理空间后重试...."),
            ("NETWORK_ERROR", "网络异常"),
            ("PATCH_CLIENT_FILE_MISSING_TIPS", "检查到有客户端缓存文件不完整，是否清理缓存并重新下载？"),
            ("PATCH_CLIENT_FILE_MISSING_TIPS_1", "检查到有客户端缓存文件不完整，请重新下载。"),
            ("PATCH_DISABLE_SO_FILES_TIPS", "检查到有客户端配置更新，需要立即重启客户端。"),
            ("PATCH_REPLACE_FILE_ERROR", "刷新更新文件失败，可能有缓存文件被占用或权限问题"),
            ("PATCH_ANALYZING_FILES", "正在分析文件差异..."),
            ("PATCH_ANALYZING_BEGIN", "正在分析 {0} 个文件..."),
            ("PATCH_ANALYZING_PROGRESS", "已分析 {0}/{1} 个文件"),
            ("PATCH_ANALYZING_COMPLETE", "文件差异分析完成"),
            ("PATCH_ANALYZING_RESULT", "需要下载 {0} 个文件 ({1:F2} MB)"),
            ("PATCH_LOAD_REMOTE_CONFIG_ERROR_ENTER_OFFLINE_MODE", "获取远程配置文件失败, 网络连接失败"),
            ("DOWNLOADING_TITLE", "正在下载:")
        ]) _compatibleDict[key] = text;
    }
}
