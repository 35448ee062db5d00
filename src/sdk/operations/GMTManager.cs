using Client.Base;
using Client.Net;
using Engine;
using Engine.Graphics;
using Vexmoor;

namespace Client.Sdk;

/// <summary>
/// Asks the operators' service: its settings for clients are answered here, notices and their pictures go to the web service of the game,
/// and nothing else leaves the program. Answers come on the main thread.
/// </summary>
public sealed class GMTManager : Vexmoor.Base.Singleton<GMTManager> {
    const int Unknown = -1;

    SynchronizationContext? s_mainThreadContext;
    int s_mainThreadId = Unknown;

    /// <summary>Remembers the main thread, which calls it.</summary>
    public override bool Init() {
        s_mainThreadContext ??= SynchronizationContext.Current;
        if (s_mainThreadId == Unknown) s_mainThreadId = Environment.CurrentManagedThreadId;
        return base.Init();
    }

    public override void Uninit() {
        (s_mainThreadContext, s_mainThreadId) = (null, Unknown);
        base.Uninit();
    }

    public string GMTUrl() => CS_GMT_DataModel.GMT_URL;

    /// <summary>Asks for a text. False when there is none, or the address isn't one of those that may be asked.</summary>
    public void Get(string? gmtPath, Action<bool, string?>? onComplete,
        Dictionary<string, string>? headers = null, Dictionary<string, string>? body = null, string? callbackKey = null) {
        if (RecoveryServerListAdapter.TryGetGmtResponse(gmtPath, out string? answer)) Answer(true, answer);
        else if (gmtPath == null) Answer(false, null);
        else if (gmtPath.StartsWith(CS_GMT_DataModel.GMT_CLIENT_CONFIG + "?", StringComparison.Ordinal))
            GMTRequestUtils.GetWithSign(GMTUrl() + gmtPath, Answer, headers, body, callbackKey);
        else if (RecoveryServerListAdapter.RecoveryNotice_IsAllowedNoticeRequest(gmtPath))
            GMTRequestUtils.GetWithSign(gmtPath, Answer, headers, body, callbackKey);
        else Answer(false, null);

        void Answer(bool isOk, string? text) => RunOnMainThread(() => onComplete.Answer(isOk, text));
    }

    /// <summary>Asks for a picture. False when there is none, or the address isn't one of those that may be asked.</summary>
    public void GetGMTResource(string? url, Action<bool, byte[]?>? onComplete,
        Dictionary<string, string>? headers = null, Dictionary<string, string>? body = null, string? callbackKey = null) {
        if (url != null && RecoveryServerListAdapter.RecoveryNotice_IsAllowedNoticeImageRequest(url))
            GMTRequestUtils.GetResBytes(url, Answer, headers, body, callbackKey);
        else Answer(false, null);

        void Answer(bool isOk, byte[]? bytes) => RunOnMainThread(() => onComplete.Answer(isOk, bytes));
    }

    public bool TryParseTextureBytes(byte[]? data, out Texture2D? texture) => VersionNoticeUtil.TryParseTexture(data, out texture);
    public bool TryParseSpriteBytes(byte[]? data, out Sprite? sprite) => VersionNoticeUtil.TryParseSprite(data, out sprite);

    /// <summary>At once on the main thread, and from any other in its next frame.</summary>
    public void RunOnMainThread(Action? callback) {
        if (callback == null) return;
        if (s_mainThreadContext is not { } context || s_mainThreadId == Environment.CurrentManagedThreadId) SafeInvoke(callback);
        else context.Post(static work => SafeInvoke((Action)work!), callback);
    }

    public void RunOnMainThread<T>(Action<T>? callback, T argument) { if (callback != null) RunOnMainThread(() => callback(argument)); }
    public void RunOnMainThread<T, U>(Action<T, U>? callback, T first, U second) { if (callback != null) RunOnMainThread(() => callback(first, second)); }

    static void SafeInvoke(Action callback) {
        try { callback(); } catch (Exception e) { GS_Debug.LogError($"[GMTManager] RunOnMainThread callback exception: {e.Message}\n{e.StackTrace}"); }
    }
}
