/*
 * Loads one sprite for all who ask and counts them. DigestOneCallback adds a reference, then
 * answers at once from the loaded sprite or queues the callback until Take serves the whole queue.
 * Each request needs its own RemoveRef, and the one that reaches zero tells the agent.
 */
using Client.Content;
using Engine.Graphics;

namespace HotSwap;

/// <summary>One sprite. Whoever asks for it uses it until they say that they are done.</summary>
public sealed class OneSpriteOperate : ResOperate {
    readonly List<Action<object>> m_kCallbacks = [];
    Sprite? m_kBigSprite;
    ResHandle? m_kBigHandler;
    int m_kRefCount;

    public override object? GetLoadedRes() => m_kBigSprite;
    public override int RefCount => m_kRefCount;
    public override void AddRef(string? canvasName) => m_kRefCount++;
    public override void RemoveRef(string? canvasName) { if (--m_kRefCount == 0) m_kAgent?.ReleaseOperate(this); }

    public override void DigestOneCallback(Delegate? callback) {
        if (callback == null) return;
        var call = (Action<object>)callback;
        AddRef(null);
        // HasOld has put the outdated handle on the list of the base class, which disposes of it
        // in Release, so it can be dropped here.
        if (m_kBigSprite != null && HasOld(m_kBigHandler)) (m_kBigSprite, m_kBigHandler) = (null, null);
        if (m_kBigSprite != null) {
            call(this);
            return;
        }
        m_kCallbacks.Add(call);
        // A handle without a sprite means a load is under way, and later callers just join the
        // queue. A failed load sets it to null, so the next request loads again.
        if (m_kBigHandler == null) Load(m_kResName, handle => m_kBigHandler = handle, Read, Take);
    }

    public override void Release() {
        base.Release();
        m_kBigHandler?.Dispose();
        (m_kBigHandler, m_kBigSprite, m_kRefCount) = (null, null, 0);
        m_kCallbacks.Clear();
    }

    static Sprite? Read(object? asset) => asset as Sprite ?? (asset is Texture2D texture ? new(texture) : null);

    void Take(Sprite sprite) {
        sprite.Name = m_kResName;
        // Set before the callbacks run, since they read it through GetLoadedRes.
        m_kBigSprite = sprite;
        ExecuteCallback(m_kCallbacks, this, isLast: true);
    }
}
