using System.Globalization;
using Vexmoor;

namespace Client.Game;

/// <summary>What players read while there is no game yet: in their own language, and without any file of the content.</summary>
public sealed record StartText(string Format, params object[] Parts) {
    const string Again = " Install the game again, or try once more.", AgainChinese = "请重新安装游戏，或再试一次。";

    static readonly Dictionary<string, string> chinese = new() {
        ["Preparing game files…"] = "正在准备游戏文件…",
        ["Verifying game files"] = "正在检查游戏文件",
        ["{0:N0} / {1:N0} files"] = "{0:N0} / {1:N0} 个文件",
        ["Starting game…"] = "正在启动游戏…",
        ["Checking for game updates"] = "正在检查更新",
        ["Installed content {0}"] = "已安装的内容 {0}",
        ["{0} | Content {1}"] = "{0} | 内容 {1}",

        ["Retry download"] = "重试",
        ["Retry update"] = "重试更新",
        ["Use installed content\n(no update)"] = "使用已安装的内容\n（不更新）",
        ["Try again"] = "再试一次",
        ["Close game"] = "关闭游戏",

        ["The build is missing its native art manifest." + Again] = "游戏文件的清单丢失。" + AgainChinese,
        ["The game file {0} is missing or damaged." + Again] = "游戏文件 {0} 丢失或损坏。" + AgainChinese,
        ["{0} game files are missing or damaged, such as {1}." + Again] = "{0} 个游戏文件丢失或损坏，例如 {1}。" + AgainChinese,
        ["The game files can't be checked: {0}." + Again] = "无法检查游戏文件：{0}。" + AgainChinese,
        ["The game files can't be used ({0})." + Again] = "无法使用游戏文件（{0}）。" + AgainChinese,
        ["The game files can't be read." + Again] = "无法读取游戏文件。" + AgainChinese,
        ["The launcher is missing from the game files." + Again] = "游戏文件中缺少启动器。" + AgainChinese,
        ["The main scene is missing from the game files." + Again] = "游戏文件中缺少主场景。" + AgainChinese,

        ["base manifest unavailable"] = "缺少基础文件清单",
        ["Another window of this game is at it"] = "此游戏的另一个窗口正在更新",
        ["The update server gave an answer that makes no sense. Nothing is wrong with your connection: try again later, or play with what is installed."] =
            "更新服务器的回复有误，与您的网络无关。请稍后再试，或使用已安装的内容进入游戏。",
        ["The update server can't be reached. Check your connection and try again, or play with what is installed."] = "无法连接更新服务器。请检查网络后重试，或使用已安装的内容进入游戏。",
        ["Content update did not finish ({0}). Your downloaded files are kept."] = "内容更新未完成（{0}）。已下载的文件会保留。",

        ["A script of the game has an error. Close the game and start it again, so that it fetches what has been mended, or install it again.\n\n{0}"] =
            "游戏脚本有错误。请关闭游戏并重新启动，以下载修复内容；或重新安装游戏。\n\n{0}",
        ["The game can't start. Try again, or install the game again.\n\n{0}"] = "游戏无法启动。请再试一次，或重新安装游戏。\n\n{0}",
        ["The settings beside the game don't all hold. {0}"] = "游戏旁的设置没有全部生效。{0}",
        ["Your settings could not be read and begin anew."] = "无法读取您的设置，已恢复默认。"
    };

    /// <summary>A fault of the game's files, with what the player can do.</summary>
    public static StartText Fault(string format, params object[] parts) => new(format + Again, parts);

    /// <summary>In the player's language. Main thread.</summary>
    public string Shown => Fill(AppConst.DefaultLanguage.StartsWith("chinese", StringComparison.Ordinal) ? chinese.GetValueOrDefault(Format, Format) : Format);

    /// <summary>In English, for the log.</summary>
    public override string ToString() => Fill(Format);

    string Fill(string text) => Parts.Length == 0 ? text : string.Format(CultureInfo.InvariantCulture, text, Parts);

    public static implicit operator StartText(string text) => new(text);
}
