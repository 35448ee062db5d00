using Client.Base;
using Engine;
using Engine.Motion;
using Vexmoor.Base;
using ZkAsset;

namespace Client.Stage;

/// <summary>
/// Motion clips that figures share. Each is loaded once, and known by the number of its load. One that couldn't come is asked for again, since a
/// connection may be back.
/// </summary>
public sealed class RD_AnimationClipPool : RD_AnimationBasePool<RD_AnimationClipPool, MotionClip, RD_AnimationClipWrap> {
    /// <summary>A clip on its way, and who waits for it.</summary>
    readonly record struct LoadContext(string clipPath, bool isRole, List<Action<long>?> callbacks, List<bool> recordRefs);

    readonly Dictionary<long, LoadContext> m_kLoadingContexts = [];
    readonly Dictionary<string, long> m_kLoadingClipPaths = [];

    /// <summary>For one more user, who releases it later. The callback comes when it is there, maybe at once.</summary>
    public long Get(string clipPath, bool isRole, Action<long>? callback) => Ask(clipPath, isRole, callback, recordRef: true, out _);

    /// <summary>Only brings it, for somebody who may want it soon. Tells whether it was there.</summary>
    public long Preload(string clipPath, bool isRole, Action<long>? callback, out bool exist) => Ask(clipPath, isRole, callback, recordRef: false, out exist);

    /// <summary>For one more user, if it is there.</summary>
    public bool GetCache(string clipPath, out long handlerID) {
        bool isThere = Has(clipPath, out var wrap);
        if (isThere) Count(wrap!);
        handlerID = isThere ? wrap!.m_iHandlerID : -1;
        return isThere;
    }

    /// <summary>Clips are never taken from those who play them, so nothing is forced.</summary>
    public override void Update(bool bIsForce) => base.Update(false);

    /// <summary>The clip behind a number; none when it failed to load.</summary>
    internal static MotionClip? Find(long handlerID) => CoreSetting.m_kResourceLoader?.GetIDObject(handlerID) is MotionClip clip && clip.Alive() ? clip : null;

    bool Has(string clipPath, out RD_AnimationClipWrap? wrap) => m_kWrapDataMap.TryGetValue(clipPath, out wrap) && Find(wrap.m_iHandlerID) != null;

    long Ask(string clipPath, bool isRole, Action<long>? callback, bool recordRef, out bool exist) {
        exist = Has(clipPath, out var wrap);
        if (exist) {
            long id = wrap!.m_iHandlerID;
            if (recordRef) Count(wrap);
            callback.Tell(id);
            return id;
        }
        if (!m_kLoadingClipPaths.TryGetValue(clipPath, out long handler)) {
            handler = CoreSetting.m_kResourceLoader!.LoadUObjectToID(clipPath, (int)LoadType.Anim, OnLoaded);
            m_kLoadingContexts.Add(handler, new(clipPath, isRole, ListPool<Action<long>?>.Pop(), ListPool<bool>.Pop()));
            m_kLoadingClipPaths.Add(clipPath, handler);
        }
        m_kLoadingContexts[handler].callbacks.Add(callback);
        m_kLoadingContexts[handler].recordRefs.Add(recordRef);
        return handler;
    }

    void OnLoaded(long handlerID) {
        if (!m_kLoadingContexts.Remove(handlerID, out var load)) {
            Log.Error($"[RD_AnimationClipPool] : handlerID {handlerID} not found in m_kLoadingContexts");
            return;
        }
        m_kLoadingClipPaths.Remove(load.clipPath);
        if (Find(handlerID) == null) Log.Error($"[RD_AnimationClipPool] Load AnimationClip failed: {load.clipPath}");
        if (m_kWrapDataMap.TryGetValue(load.clipPath, out var wrap)) CoreSetting.m_kResourceLoader!.UnLoadUObjectByID(wrap.m_iHandlerID);
        else m_kWrapDataMap.Add(load.clipPath, wrap = m_kPool.Get());
        (wrap.m_iHandlerID, wrap.m_bIsRole) = (handlerID, load.isRole);
        for (int i = 0; i < load.callbacks.Count; i++) {
            if (load.recordRefs[i]) Count(wrap);
            load.callbacks[i].Tell(handlerID);
        }
        if (wrap.m_iRefCount < 1) wrap.m_fNullRefTime = Now;
        ListPool<Action<long>?>.Push(load.callbacks);
        ListPool<bool>.Push(load.recordRefs);
    }

    protected override void _onRealRelease(RD_AnimationClipWrap wrap) {
        base._onRealRelease(wrap);
        if (wrap.m_iHandlerID > 0) CoreSetting.m_kResourceLoader?.UnLoadUObjectByID(wrap.m_iHandlerID);
        wrap.m_iHandlerID = -1;
    }
}
