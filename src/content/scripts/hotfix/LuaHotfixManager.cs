using Engine;
using Tq5.Security;
using Vexmoor.Runtime.NewRuntimeSystem;

namespace Client.Content;

/// <summary>
/// Fetches patches of the scripts by the number that the game server names, and hands them to the running scripts. Only a patch
/// that was signed for this game and this number is ever run, also when it comes from the disk.
/// </summary>
public static class LuaHotfixManager {
    public delegate void OnApplyHotfix(byte[] bytes);

    const int TimeoutMs = 5000, Rounds = 3;

    static readonly Lock gate = new();                  // between an answer and the next request
    static volatile Wanted? wanted;                     // by the scripts that run now

    // The same patch may be asked for several times: each answer that is right counts, and all must fail before another one takes its place.
    sealed class Wanted(int number) {
        public readonly int Number = number;
        public int Asked;
        public bool HasCome;
    }

    /// <summary>Gets each patch, on the main thread. One that comes while nobody listens is dropped.</summary>
    public static OnApplyHotfix? ApplyHotfix;

    /// <summary>Says where patches come from, and whether the last one is kept for a start without a server.</summary>
    public static void Init(string zoneName, string channelName, bool useHttpDns, List<string>? cdnUrls, bool enableLocalHotfix) {
        ForgetScripts();
        LuaHotfixConfig.Set(zoneName, channelName, useHttpDns, cdnUrls, enableLocalHotfix);
        if (enableLocalHotfix) LuaHotfixCache.RefreshLastLuaHotfixFromLatestProcessDir();
    }

    /// <summary>
    /// Fetches a patch and applies it, some time after this call. Without a number there is none, and what was kept goes. Only the last number counts.
    /// </summary>
    public static void OnReqServerHotFix(int fixNum) {
        Wanted request;
        lock (gate) {
            if (fixNum <= 0) {
                wanted = null;
                if (LuaHotfixConfig.EnableLocalHotfix) LuaHotfixCache.ClearLocalHotfixCache();
                return;
            }
            request = wanted?.Number == fixNum ? wanted : wanted = new(fixNum);
            request.Asked++;
        }
        LuaHotfixLogger.Log($"OnReqServerHotFix {fixNum}", true);
        // Without a content server there is only a path.
        var servers = LuaHotfixConfig.GetCdnUrls().Where(static server => Uri.IsWellFormedUriString(server, UriKind.Absolute));
        var urls = servers.Select(server => $"{server}/lua_hotfix/{fixNum}/hotfix.lua").ToList();
        if (urls.Count > 0)
            LuaHotfixRequestUtils.DownloadBytesTask(urls, (success, data) => OnAnswer(request, success ? data : null), TimeoutMs, Rounds);
        else OnAnswer(request, null);
    }

    /// <summary>The scripts that have asked are over: what was fetched for them is not for the next ones.</summary>
    internal static void ForgetScripts() { lock (gate) wanted = null; }

    // On another thread.
    static void OnAnswer(Wanted request, byte[]? envelope) {
        int fixNum = request.Number;
        lock (gate) {
            request.Asked--;
            if (request != wanted) {
                LuaHotfixLogger.Log($"Hotfix {fixNum} came too late: nobody waits for it any more", true);
                return;
            }
            if (envelope != null && Open(envelope, fixNum, $"Hotfix {fixNum}") is { } hotfix) {
                request.HasCome = true;
                InvokeApplyHotfixOnMainThread(hotfix, request);
                if (LuaHotfixConfig.EnableLocalHotfix) LuaHotfixCache.SaveLocalHotFix(envelope, fixNum);
                return;
            }
            if (request.HasCome || request.Asked > 0) return;
            LuaHotfixLogger.LogWarning("OnReqServerHotFix failed, fallback to local hotfix", true);
            if (LuaHotfixConfig.EnableLocalHotfix && LuaHotfixCache.Read(LuaHotfixConst.LastLuaHotfixPath) is { } kept
                && Open(kept, 0, "The hotfix on the disk") is { } last) InvokeApplyHotfixOnMainThread(last, request);
        }
    }

    /// <summary>
    /// The patch out of its envelope; none, with the reason in the log, when it wasn't signed for this game and number. 0 stands for any number.
    /// </summary>
    internal static byte[]? Open(byte[] envelope, int fixNum, string what) {
        try {
            if (SignedLuaHotfix.OpenEnvelope(PatchManifestRuntime.Key, envelope, fixNum, out _) is { } hotfix) return hotfix;
            LuaHotfixLogger.LogError($"{what} is refused: it was changed, or not signed for this game and this number", true);
        } catch (Exception e) when (e is PatchManifestException or IOException or UnauthorizedAccessException) {
            LuaHotfixLogger.LogError($"{what} can't be checked: {e.Message}", true);
        }
        return null;
    }

    static void InvokeApplyHotfixOnMainThread(byte[] data, Wanted request) => MainThread.Post(() => {
        if (wanted == request) ApplyHotfix.Each(one => one(data));
    });

    /// <summary>Applies every file of the folder "LuaHotFix" beside the program. These are unsigned, so only while developing.</summary>
    public static void LoadEditorHotFix() {
#if DEBUG
        string folder = Path.Combine(Folders.Program, "LuaHotFix");
        if (!Directory.Exists(folder)) return;
        foreach (string file in Directory.EnumerateFiles(folder).Order(StringComparer.Ordinal))
            if (LuaHotfixCache.Read(file) is { } patch) ApplyHotfix.Each(one => one(patch));
#else
        Log.Warning("Patches from a folder are only run by a development build");
#endif
    }
}
