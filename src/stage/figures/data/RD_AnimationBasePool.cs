using Engine;
using MemoryPack;
using Vexmoor.Base;
using Vexmoor.Runtime.Resource;

namespace Client.Stage;

/// <summary>Data that many figures share, by their paths. Whatever nobody has used for a minute goes.</summary>
public abstract class RD_AnimationBasePool<T, TData, TWrapData>
    where T : RD_AnimationBasePool<T, TData, TWrapData>, new()
    where TData : class
    where TWrapData : RD_AnimationDataBasePoolWrapData<TData>, new() {
    static readonly PerRun<T> only = new(static () => new());

    /// <summary>The only one of its kind.</summary>
    public static T Instance => only.Value;

    protected readonly ObjectPool<TWrapData> m_kPool;
    protected readonly Dictionary<string, TWrapData> m_kWrapDataMap = [];
    readonly List<string> m_kRemoveHelperList = [];
    int m_iDefaultCapacity = 15, m_iMaxCount = 777;
    float m_fReserveTime = 60, m_fTickInterval = 5, m_fLastTickTime;

    protected RD_AnimationBasePool() => m_kPool = new(_createFunc, _onRealRelease, _onGet, _onDestroy, m_iDefaultCapacity, m_iMaxCount);

    protected static float Now => (float)Time.Real;

    /// <summary>How long things stay that nobody uses, and how often it looks for them.</summary>
    public virtual void Init(int defaultCapacity, int maxCount, float tickInterval, float reserveTime) =>
        (m_iDefaultCapacity, m_iMaxCount, m_fTickInterval, m_fReserveTime) = (defaultCapacity, maxCount, tickInterval, reserveTime);

    /// <summary>Gives the data of a path to one more user, who releases them later. None when there are none; broken ones throw.</summary>
    public TData? Get(string dataPath, bool isRole, bool showLog) {
        if (!m_kWrapDataMap.TryGetValue(dataPath, out var wrap) && (wrap = _loadData(dataPath, isRole)) == null) {
            if (showLog) FigureLog.Error($"未找到动作资源 {dataPath}，@美术");
            return null;
        }
        Count(wrap);
        return wrap.m_kData;
    }

    /// <summary>One user less.</summary>
    public virtual void Release(string dataPath) {
        if (m_kWrapDataMap.TryGetValue(dataPath, out var wrap) && wrap.m_iRefCount-- == 1) wrap.m_fNullRefTime = Now;
    }

    /// <summary>Lets go of what was unused for long; when forced, of everything.</summary>
    public virtual void Update(bool bIsForceRemove) {
        float now = Now;
        if (!bIsForceRemove && m_fTickInterval > now - m_fLastTickTime) return;
        m_fLastTickTime = now;
        foreach (var (path, wrap) in m_kWrapDataMap) {
            bool isLongUnused = wrap.m_iRefCount < 1 && m_fReserveTime < now - wrap.m_fNullRefTime;
            if (bIsForceRemove || isLongUnused) m_kRemoveHelperList.Add(path);
        }
        RemoveListed();
    }

    /// <summary>Lets go of everything now, but for what belongs to roles, if they keep theirs.</summary>
    public virtual void Clear(bool reserveRoleData) {
        foreach (var (path, wrap) in m_kWrapDataMap) if (!reserveRoleData || !wrap.m_bIsRole) m_kRemoveHelperList.Add(path);
        RemoveListed();
    }

    /// <summary>One more user; those that were released too often don't count.</summary>
    protected static void Count(TWrapData wrap) => wrap.m_iRefCount = Math.Max(0, wrap.m_iRefCount) + 1;

    protected virtual TWrapData? _loadData(string dataPath, bool isRole) => null;

    /// <summary>Reads a file of records into the pool.</summary>
    protected TWrapData? ReadFile(string dataPath, bool isRole) {
        if (CoreSetting.m_kResourceLoader?.LoadUserData(dataPath) is not { } bytes) return null;
        var data = MemoryPackSerializer.Deserialize<TData>(bytes);
        var wrap = m_kPool.Get();
        (wrap.m_kData, wrap.m_bIsRole) = (data, isRole);
        m_kWrapDataMap.Add(dataPath, wrap);
        return wrap;
    }

    protected virtual TWrapData _createFunc() => new();

    protected virtual void _onGet(TWrapData wrap) { }

    protected virtual void _onRealRelease(TWrapData wrap) => (wrap.m_kData, wrap.m_iRefCount, wrap.m_fNullRefTime, wrap.m_bIsRole) = (null, 0, 0, false);

    protected virtual void _onDestroy(TWrapData wrap) => _onRealRelease(wrap);

    void RemoveListed() {
        foreach (string path in m_kRemoveHelperList) if (m_kWrapDataMap.Remove(path, out var wrap)) m_kPool.Recycle(wrap);
        m_kRemoveHelperList.Clear();
    }
}

/// <summary>What models can do.</summary>
public sealed class RD_AnimationControllerDataPool
    : RD_AnimationBasePool<RD_AnimationControllerDataPool, RD_AnimationControllerData, RD_AnimationControllerDataWrap> {
    protected override RD_AnimationControllerDataWrap? _loadData(string dataPath, bool isRole) => ReadFile(dataPath, isRole);
}

/// <summary>What happens while they do it.</summary>
public sealed class RD_AnimationStateAdditionalDataPool
    : RD_AnimationBasePool<RD_AnimationStateAdditionalDataPool, RD_AnimationStateAdditionalDataMap, RD_AnimationStateAdditionalDataWrap> {
    protected override RD_AnimationStateAdditionalDataWrap? _loadData(string dataPath, bool isRole) => ReadFile(dataPath, isRole);
}
