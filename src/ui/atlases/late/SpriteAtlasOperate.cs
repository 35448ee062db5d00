/*
 * Serves requests for one atlas with a small version first and the full one after it.
 * DigestOneCallback queues a callback and starts the small load, TakeSmall answers the queue and
 * starts the full load, and TakeBig answers with the full atlas and drops the small one.
 * CheckDownAtlas picks the next step from the fields alone, so they must be set before it runs.
 */
using Client.Content;
using Engine.Graphics;

namespace HotSwap;

/// <summary>An atlas that comes twice: small at first, so that something is seen early, then in full.</summary>
public sealed class SpriteAtlasOperate : ResOperate {
    readonly List<Action<SpriteAtlas>> m_kCallbacks = [];
    SpriteAtlas? m_kSmallAtlas, m_kBigAtlas;
    ResHandle? m_kSmallHandler, m_kBigHandler;
    List<string> m_kRefCanvas = [];

    /// <summary>The canvases that use it.</summary>
    public IReadOnlyList<string> RefCanvas => m_kRefCanvas;

    public override object? GetLoadedRes() => m_kBigAtlas ?? m_kSmallAtlas;
    public override int RefCount => m_kRefCanvas.Count;
    /// <summary>
    /// Keeps the list itself, not a copy, so ResetCanvas and Release empty the caller's list too.
    /// </summary>
    public override void Build(List<string> canvases) => m_kRefCanvas = canvases;
    /// <summary>
    /// A name counts once: adding the same canvas twice leaves RefCount at 1, and one RemoveRef
    /// brings it to 0.
    /// </summary>
    public override void AddRef(string? canvasName) { if (canvasName != null && !m_kRefCanvas.Contains(canvasName)) m_kRefCanvas.Add(canvasName); }
    public override void RemoveRef(string? canvasName) { if (canvasName != null) m_kRefCanvas.Remove(canvasName); }
    public override void ResetCanvas() => m_kRefCanvas.Clear();

    public override void DigestOneCallback(Delegate? callback) {
        if (callback == null) return;
        var call = (Action<SpriteAtlas>)callback;
        if (m_kSmallAtlas != null && HasOld(m_kSmallHandler)) (m_kSmallAtlas, m_kSmallHandler) = (null, null);
        if (m_kBigAtlas != null && HasOld(m_kBigHandler)) (m_kBigAtlas, m_kBigHandler) = (null, null);
        if (m_kBigAtlas != null) {
            call(m_kBigAtlas);
            return;
        }
        // Queued even when the small atlas can answer now, because the full one must still reach
        // this caller.
        m_kCallbacks.Add(call);
        if (m_kSmallAtlas != null) call(m_kSmallAtlas);
        CheckDownAtlas();
    }

    public override void Release() {
        base.Release();
        m_kSmallHandler?.Dispose();
        m_kBigHandler?.Dispose();
        (m_kSmallHandler, m_kSmallAtlas, m_kBigHandler, m_kBigAtlas) = (null, null, null, null);
        m_kCallbacks.Clear();
        m_kRefCanvas.Clear();
    }

    // The next one that is missing.
    void CheckDownAtlas() {
        if (m_kBigAtlas != null) return;
        if (m_kSmallAtlas != null) {
            if (m_kBigHandler == null) Load(m_kResName + ".spriteatlasv2", handle => m_kBigHandler = handle, static asset => asset as SpriteAtlas, TakeBig);
        } else if (m_kSmallHandler == null) {
            Load(m_kResName + "_scale.spriteatlasv2", handle => m_kSmallHandler = handle, static asset => asset as SpriteAtlas, TakeSmall);
        }
    }

    void TakeSmall(SpriteAtlas atlas) {
        m_kSmallAtlas = atlas;
        ExecuteCallback(m_kCallbacks, atlas, isLast: false);
        // A callback may have released this object; then the field differs and the full load isn't
        // started.
        if (m_kSmallAtlas == atlas) CheckDownAtlas();
    }

    void TakeBig(SpriteAtlas atlas) {
        var small = m_kSmallHandler;
        (m_kBigAtlas, m_kSmallHandler, m_kSmallAtlas) = (atlas, null, null);
        // The fields are already switched, so a request made inside a callback gets the full atlas
        // at once. The small handle is disposed only afterwards, when the callbacks have been
        // handed the replacement.
        ExecuteCallback(m_kCallbacks, atlas, isLast: true);
        small?.Dispose();
    }
}
