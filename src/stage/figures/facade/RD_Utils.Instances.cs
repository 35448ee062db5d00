using Client.Base;

namespace Client.Stage;

// Things that are drawn by the dozen without objects of their own.
public static partial class RD_Utils {
    const int MostExtraRenders = 80;

    static readonly List<RD_ExtraRenderObject> m_kExtraObjects = [];
    static readonly Dictionary<int, RenderInstanceData> m_kDatas = [], m_kExtraDatas = [];      // flat people, and things on the ground
    static readonly List<RenderInstanceData> changedDatas = [];         // flat people who have changed since they were sent
    static readonly Pool<CharacterCopyRender> m_kCharacterCopyInstancePool = new(static () => new(), static record => record.Release());
    static readonly Pool<RenderInstanceData> m_kRenderInstancePool = new(static () => new(), static data => data.Release());
    static int _instanceId;
    static bool CharacterEntityDirty;

    /// <summary>False when it is there already, or when there are 80.</summary>
    public static bool RegisterExtraRender(RD_ExtraRenderObject obj) {
        if (m_kExtraObjects.Count >= MostExtraRenders || m_kExtraObjects.Contains(obj)) return false;
        m_kExtraObjects.Add(obj);
        return true;
    }

    public static bool UnRegisterExtraRender(RD_ExtraRenderObject obj) {
        if (!m_kExtraObjects.Remove(obj)) return false;
        obj.Release();
        return true;
    }

    // The next user of an object only sends what differs from what it has sent.
    static void TakeUpExtraRenders() { while (m_kExtraObjects.Count > 0) UnRegisterExtraRender(m_kExtraObjects[^1]); }

    // Their objects may lie idle in a pool by now, where nobody takes them out of the picture.
    internal static void ForgetExtraRenders() {
        TakeUpExtraRenders();
        foreach (var data in m_kDatas.Values) ReleaseRenderInstanceData(data);
    }

    /// <summary>The kind is 0 for a part of flat people, 1 for what lies on the ground.</summary>
    public static RenderInstanceData CreateRenderInstanceData(int iWhereType) {
        var data = GetRenderInstanceData();
        (data.m_iInstanceId, data.m_iWhereCreate) = (GetInstanceId(), iWhereType);
        if (iWhereType == 0) m_kDatas.Add(data.m_iInstanceId, data);
        return data;
    }

    /// <summary>A record still without a number. All flat people are put together anew for it.</summary>
    public static RenderInstanceData GetRenderInstanceData() {
        CharacterEntityDirty = true;
        return m_kRenderInstancePool.Take();
    }

    public static void ReleaseRenderInstanceData(RenderInstanceData data) {
        if (data.m_iWhereCreate < 0) return;            // it was given back already
        if (data.m_iWhereCreate == 0) {
            CharacterGpuManager.Instance.UnRegInfo(data.m_iInstanceId);
            m_kDatas.Remove(data.m_iInstanceId);
            CharacterEntityDirty = true;
        } else {
            ExtraRender2DManager.Instance.UnRegister(data.m_iPartTypeIndex, data.m_iInstanceId);
            m_kExtraDatas.Remove(data.m_iInstanceId);
        }
        m_kRenderInstancePool.GiveBack(data);
    }

    /// <summary>One of the flat people, still without parts.</summary>
    public static CharacterCopyRender GetCharacterCopyRender() => m_kCharacterCopyInstancePool.Take();

    public static void ReleaseCharacterCopyRender(CharacterCopyRender record) => m_kCharacterCopyInstancePool.GiveBack(record);

    public static int GetInstanceId() => _instanceId = _instanceId >= int.MaxValue - 1 ? 1 : _instanceId + 1;

    /// <summary>One number for a picture of somebody flat: what they do, where they look, and the place in that row.</summary>
    public static int CalcKey(int animationType, int toward, int frameIndex) => animationType * 1000 + toward * 100 + frameIndex;

    static partial void StartExtraRenders() {
        ExtraRender2DManager.Instance.Init();
        ExtraRender2DManager.Instance.RegisterConfig();
    }

    static partial void EndExtraRenders() {
        TakeUpExtraRenders();
        m_kExtraDatas.Clear();
        m_kDatas.Clear();
        changedDatas.Clear();
        m_kRenderInstancePool.Clear();
        m_kCharacterCopyInstancePool.Clear();
        ExtraRender2DManager.Instance.Release();
    }

    /// <summary>For <see cref="TestUpdate"/>, in each late frame.</summary>
    internal static void TestLateUpdate() => TickRender();

    internal static void NoteChange(RenderInstanceData data) => changedDatas.Add(data);

    /// <summary>Whoever draws flat people has begun anew, and knows none of those who were kept.</summary>
    internal static void SendAllAgain() { foreach (var data in m_kDatas.Values) data.SendAgain(); }

    // Flat people: sends on what has changed of them.
    static void TickRender() {
        var manager = CharacterGpuManager.Instance;
        bool changed = CharacterEntityDirty;
        foreach (var data in changedDatas) {
            data.ForgetNote();
            if (data.m_iWhereCreate != 0 || data.m_iInstanceId == 0 || !data.IsDirty) continue;         // given back meanwhile
            var (id, part) = (data.m_iInstanceId, data.m_iPartTypeIndex);
            if (data.m_bTransformDirty) manager.RegInfo(id, data.m_kLocalToWorld);
            if (data.m_bTextureAtlasDirty) manager.RegInfo(id, part, data.m_kTexturePath, data.m_kTexture_Atlas, data.m_kTexture_Ani);
            if (data.m_bDataArray1Dirty) manager.RegInfo(id, part, 0, data.m_kDataArray1);
            if (data.m_bDataArray2Dirty) manager.RegInfo(id, part, 1, data.m_kDataArray2);
            if (data.m_bDataArray3Dirty) manager.RegInfo(id, part, 2, data.m_kDataArray3);
            if (data.m_bDataArray4Dirty) manager.RegInfo(id, part, 3, data.m_kDataArray4);
            changed |= data.m_bTransformDirty || data.m_bTextureAtlasDirty || data.m_bDataArray1Dirty || data.m_bDataArray2Dirty || data.m_bDataArray3Dirty;
            data.AfterDraw();
        }
        changedDatas.Clear();
        if (changed) manager.RefreshData();
        CharacterEntityDirty = false;
    }

    /// <summary>Sends on what has changed.</summary>
    static partial void TickDropItem() {
        for (int i = m_kExtraObjects.Count - 1; i >= 0; i--) {
            if (!Engine.Life.Alive(m_kExtraObjects[i])) UnRegisterExtraRender(m_kExtraObjects[i]);
            else if (m_kExtraObjects[i].GetRenderInstanceData() is { } data) m_kExtraDatas.TryAdd(data.m_iInstanceId, data);
        }
        var manager = ExtraRender2DManager.Instance;
        foreach (var (id, data) in m_kExtraDatas) {
            int part = data.m_iPartTypeIndex;
            if (data.m_bTransformDirty) manager.Register(id, part, data.m_kLocalToWorld);
            if (data.m_bSpriteAtlasDirty) manager.Register(id, part, data.m_kSprite);
            if (data.m_bDataArray2Dirty) manager.Register(id, part, 0, data.m_kDataArray2);
            if (data.m_bDataArray1Dirty) manager.Register(id, part, 1, data.m_kDataArray1);
            if (data.m_bDataArray3Dirty) manager.Register(id, part, 2, data.m_kDataArray3);
            if (!data.m_bShowSuccess) data.m_bShowSuccess = manager.IsShowSuccess(id);
            data.AfterDraw();
        }
    }
}
