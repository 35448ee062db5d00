using System.Diagnostics;
using System.Globalization;
using Engine;

namespace Client.Tools;

/// <summary>Brings a working copy up to date with the git program. Each call waits for its end.</summary>
public static class UT_GitHelper {
    /// <summary>The other side has commits that are missing here.</summary>
    public static bool IsRemoteUpdate(string workSpace) {
        if (Run(workSpace, "fetch") is not { } fetch) return false;
        if (fetch.Code != 0) { Log.Info(fetch.Error); return false; }
        if (Run(workSpace, "rev-list", "--count", "HEAD..origin/master") is not { } count) return false;
        if (count.Code != 0) { Log.Info(count.Error); return false; }
        bool isNewer = int.Parse(count.Output.Trim(), CultureInfo.InvariantCulture) > 0;
        Log.Info(workSpace + (isNewer ? "可以更新" : "无更新"));
        return isNewer;
    }

    public static bool Pull(string workSpace) {
        if (Run(workSpace, "pull") is not { } pull) return false;
        if (pull.Code == 0) Log.Info(pull.Output); else Log.Error(workSpace + "拉取Git失败");
        return pull.Code == 0;
    }

    /// <summary>Every change that isn't committed is lost.</summary>
    public static bool ForceDiscard(string workSpace) {
        if (Run(workSpace, "checkout", ".") is not { } checkout) return false;
        if (checkout.Code != 0) Log.Error(checkout.Error);
        return checkout.Code == 0;
    }

    static (int Code, string Output, string Error)? Run(string workSpace, params string[] arguments) {
        if (!Directory.Exists(workSpace)) return null;
        var start = new ProcessStartInfo("git", arguments) {
            WorkingDirectory = workSpace, UseShellExecute = false, CreateNoWindow = true,
            RedirectStandardInput = true, RedirectStandardOutput = true, RedirectStandardError = true
        };
        // A question for a password or a key would wait for ever, in a terminal or in a window of its own.
        start.Environment["GIT_TERMINAL_PROMPT"] = "0";
        start.Environment["GIT_ASKPASS"] = start.Environment["SSH_ASKPASS"] = "false";
        start.Environment["SSH_ASKPASS_REQUIRE"] = "force";
        try {
            using var git = Process.Start(start)!;
            git.StandardInput.Close();
            var error = git.StandardError.ReadToEndAsync();         // beside the other stream: a full one holds git up
            string output = git.StandardOutput.ReadToEnd();
            git.WaitForExit();
            return (git.ExitCode, output, error.GetAwaiter().GetResult());
        } catch (Exception e) when (e is System.ComponentModel.Win32Exception or InvalidOperationException or IOException) {
            Log.Error($"git can't be started: {e.Message}");
            return null;
        }
    }
}
