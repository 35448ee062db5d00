using Client.Base;
using Client.Content;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using OffScreenParticle;
using Vexmoor.Base;
using Vexmoor;
using Pool = Client.Content.UT_PrefabPoolManager;

namespace Client.Stage;

// Effects by name: which resource stands for a name at a level of quality, and the pool that makes them.
public static partial class RD_Utils {
    const string Ending = ".prefab";
    const int High = (int)GfxLevel.High, Ultra = (int)GfxLevel.Ultra;

    static readonly ValueName m_iDissolveTex = "_DissolveTex_ST", m_fDissolveStrength = "_DissolveStrength", scaleX = "_ScaleX", scaleY = "_ScaleY";
    static readonly Dictionary<long, GfxRequest> m_kCallBackDic = new(128);
    static readonly PerRun<Pool<GfxRequest>> idleRequests = new(static () => new(static () => new()));
    static readonly SharedRequest forActions = new(), forBuffs = new();
    static Dictionary<string, Dictionary<int, string>>? m_kGfxConfig;

    // Somebody waits for an effect. Used again, since a fight asks for hundreds.
    sealed class GfxRequest : IPassesOn {
        public readonly Action<long> Done;
        public Action<RD_Gfx?, long>? Callback;
        public long Handle;
        Delegate? IPassesOn.Callback => Callback;

        public GfxRequest() => Done = id => {
            var callback = Callback;
            Forget(this);
            Deliver(id, callback);
        };
    }

    // One callback hears of all effects of a kind.
    sealed class SharedRequest : IPassesOn {
        public readonly Action<long> Done;
        public Action<RD_Gfx?, long>? Callback;
        Delegate? IPassesOn.Callback => Callback;

        public SharedRequest() => Done = id => {
            if (Callback == null && id > 0) Pool.Instance.DeallocByID(Pool.PrefabType.PT_GFX, id, false);      // nobody would end it
            else Deliver(id, Callback);
        };
    }

    // ---- asking for one ----

    /// <summary>
    /// Asks for an effect by its name. The callback gets it with its number, already playing; nothing and 0 when there is none, which may be at once.
    /// </summary>
    public static long AllocGfx(string? name, Action<RD_Gfx?, long>? callback, int level) {
        if (GetGfxLevelNameWithResName(name, level) is { Length: > 0 } graded) return AllocGfxHandle(graded, callback);
        callback.Answer(null, 0);
        return 0;
    }

    /// <summary>Fetches an effect by the number that scripts have for its name.</summary>
    public static long AllocGfx(int kResMappingID, Action<RD_Gfx?, long>? callback, int level) => AllocGfx(NameOf(kResMappingID), callback, level);

    /// <summary>Asks for a resource as it is named, without regard to quality.</summary>
    public static long AllocGfxHandle(string name, Action<RD_Gfx?, long>? callback) {
        var request = idleRequests.Value.Take();
        request.Callback = callback;
        request.Handle = Pool.Instance.AllocAsyncToID(Pool.PrefabType.PT_GFX, name, request.Done, null, false);
        m_kCallBackDic[request.Handle] = request;
        return request.Handle;
    }

    public static long AllocGfxHandle(int kResMappingID, Action<RD_Gfx?, long>? callback) => AllocGfxHandle(NameOf(kResMappingID), callback);

    /// <summary>For skills, which share one callback.</summary>
    public static long AllocActionGfx(int kResMappingID, int level) => AllocShared(kResMappingID, level, forActions);

    /// <summary>For buffs, which share one callback.</summary>
    public static long AllocBuffGfx(int kResMappingID, int level) => AllocShared(kResMappingID, level, forBuffs);

    public static void InitActionCallBack(Action<RD_Gfx?, long>? callback) => forActions.Callback = callback;

    public static void InitBuffCallBack(Action<RD_Gfx?, long>? callback) => forBuffs.Callback = callback;

    /// <summary>Gives an effect back, or calls off a request.</summary>
    public static void DeallocGfxHandle(long handle) {
        if (m_kCallBackDic.TryGetValue(handle, out var request)) CallOff(request);
        Pool.Instance.DeallocByID(Pool.PrefabType.PT_GFX, handle, false);
    }

    static long AllocShared(int mapping, int level, SharedRequest request) {
        if (GetGfxLevelNameWithId(mapping, level) is { Length: > 0 } graded)
            return Pool.Instance.AllocAsyncToID(Pool.PrefabType.PT_GFX, graded, request.Done, null, false);
        request.Callback.Answer(null, 0);
        return 0;
    }

    // Failures are still told by the pool.
    static void CallOff(GfxRequest request) { if (request.Handle > 0) Forget(request); else request.Callback = null; }

    static void Forget(GfxRequest request) {
        m_kCallBackDic.Remove(request.Handle);
        request.Callback = null;
        idleRequests.Value.GiveBack(request);
    }

    static void Deliver(long id, Action<RD_Gfx?, long>? callback) {
        var gfx = id > 0 ? CoreSetting.m_kResourceLoader?.GetIDObjectByType<RD_Gfx>(id) : null;
        if (gfx.Alive()) {
            gfx.m_kResHandle = id;
            var before = gfx.Transform.Position;
            callback.Tell(gfx, id);
            if (gfx.Alive() && gfx.State == RD_Gfx.GfxState.GS_ACTIVE && gfx.Transform.Position != before) gfx.BeginHere();
            return;
        }
        callback.Tell(null, 0);
        if (id > 0) Pool.Instance.DeallocByID(Pool.PrefabType.PT_GFX, id, true);
    }

    // ---- names ----

    /// <summary>The resource that stands for a name at a level; none when there is no such name.</summary>
    public static string? GetGfxLevelNameWithResName(string? name, int level) {
        if (m_kGfxConfig == null) LoadGfxConfig();
        if (m_kGfxConfig == null) return null;
        if (!m_kGfxConfig.TryGetValue(name ?? "", out var levels)) {
            if (IsPlain(name)) return name;
            if (AppConst.LogResEnable) GfxErrorLogHelper(name ?? "");
            return null;
        }
        string? graded = null;
        if (IsPC && level == High) levels.TryGetValue(Ultra, out graded);
        if (string.IsNullOrEmpty(graded)) levels.TryGetValue(level, out graded);
        if (string.IsNullOrEmpty(graded) && AppConst.LogResEnable) {
            Log.Error($"The effect \"{name}\" has no template for the level {(GfxLevel)level}: add one in game/settings/gfxassetconfig.json");
            Log.Error($"特效 {name} 没有等级为 {(GfxLevel)level} 的分级资源  联系制作该特效的同学");
        }
        return graded;
    }

    public static string? GetGfxLevelNameWithId(int kResMappingID, int level) => GetGfxLevelNameWithResName(NameOf(kResMappingID), level);

    public static bool CheckIsGfxResName(string name) {
        if (m_kGfxConfig == null) LoadGfxConfig();
        return m_kGfxConfig?.ContainsKey(name) == true || IsPlain(name);
    }

    // One that looks the same on all machines needs no entry.
    static bool IsPlain(string? name) =>
        name != null && name.EndsWith(Ending, StringComparison.Ordinal) && CoreSetting.m_kResourceLoader?.IsAssetValid(name) == true;

    public static void LoadGfxConfig() {
        m_kGfxConfig = Pool.Instance.rdGfxConfig?.DataToDictionary();
        if (m_kGfxConfig == null) Log.Error("Gfx config is null");
    }

    static void EndEffects() {
        m_kCallBackDic.Clear();
        m_kGfxConfig = null;
    }

    /// <summary>They have ended. The pool takes back what they have asked for.</summary>
    internal static void ForgetScripts() {
        CallOffEnded();
        (forActions.Callback, forBuffs.Callback) = (null, null);
        ForgetUnits();
        ForgetNames();
    }

    /// <summary>The same after those of a scene, while others run on.</summary>
    internal static void CallOffEnded() {
        foreach (var request in m_kCallBackDic.Values.Where(static one => one.Callback == null || Calls.HasEnded(one.Callback)).ToArray()) CallOff(request);
    }

    static string NameOf(int mapping) => NameOf(m_kGfxIndexMappingName, mapping);

    static void GfxErrorLogHelper(string name) {
        string file = Path.GetFileNameWithoutExtension(name).ToLowerInvariant();
        Log.Error($"There is no effect \"{name}\"{Spelling.Hint(name, m_kGfxConfig!.Keys)}. "
            + $"That of content/game/effects/{(file.Length > 0 ? file : "glow")}.object.json is called \"{(file.Length > 0 ? file : "glow")}{Ending}\"");
        Log.Error($" 加载特效 {name} 失败");
        if (name.Length == 0) Log.Error("传入了空特效名");
        else if (!name.EndsWith(Ending, StringComparison.Ordinal)) Log.Error($"检查配置 特效名需以 .prefab结尾    {name}");
        else if (name != name.ToLowerInvariant()) Log.Error($"特效名不是全小写   {name}");
        else Log.Error($"特效资源路径未收集 1.工程内能搜索到该特效 F11解决  2.搜索不到且确认配置无误后联系制作该特效的同学   {name}");
    }

    // ---- what scripts do to the renderers of an effect ----

    /// <summary>Marks where the skill of a boss will strike.</summary>
    public static void SetBossIndicatorData(RD_Gfx? gfx, System.Numerics.Vector3 scale, bool bIsCircle) {
        if (!gfx.Alive()) return;
        foreach (var renderer in gfx.SceneObject.GetAllBelow<MeshRenderer>(true)) {
            if (gfx.OwnMaterialOf(renderer) is not { } material) continue;
            material.SetFloat(scaleX, scale.X);
            material.SetFloat(scaleY, scale.Z);
        }
        gfx.m_bBossIndicator = true;
    }

    public static void ChangeIndicatorColor(int iGfxId, Colour NewColor, bool isFan) =>
        RD_GfxManager.Instance.FindGfxRegisterEntity(iGfxId)?.ChangeColor(NewColor);

    /// <summary>Colours the sprites of an effect; without the alpha each stays as clear as it was.</summary>
    public static void ChangeSpriteGfxColor(int iGfxId, Colour NewColor, bool alphaSet) {
        if (RD_GfxManager.Instance.FindGfxRegisterEntity(iGfxId) is not { } gfx) return;
        foreach (var sprite in gfx.SceneObject.GetAllBelow<SpriteRenderer>(true)) sprite.Colour = alphaSet ? NewColor : NewColor with { A = sprite.Colour.A };
    }

    public static void SetDissolveValue(RD_Gfx? gfx, float value) =>
        Dissolve(gfx, value, static (material, value) => material.SetVector(m_iDissolveTex, material.GetVector(m_iDissolveTex) with { W = value }));

    public static void SetDissolveStrengthValue(RD_Gfx? gfx, float value) =>
        Dissolve(gfx, value, static (material, value) => material.SetFloat(m_fDissolveStrength, value));

    static void Dissolve(RD_Gfx? gfx, float value, Action<Material, float> set) {
        if (!gfx.Alive() || gfx.m_kDissolveList == null) return;
        foreach (var renderer in gfx.m_kDissolveList) if (renderer.Alive() && gfx.OwnMaterialOf(renderer) is { } material) set(material, value);
    }

    /// <summary>Shows how something would fly from one place to another.</summary>
    public static void SetBallisticLine(
        SceneObject? go, Transform? start, Transform? end, System.Numerics.Vector3 startOffset, System.Numerics.Vector3 endOffset,
        float g, float launchAngle, int splitNum) {
        if (!go.Alive() || go.Get<RD_BallisticLine>() is not { } line) return;
        (line.Enabled, line.m_kStartTrans, line.m_kEndTrans, line.m_kStartOffset, line.m_kEndOffset) = (true, start, end, startOffset, endOffset);
        (line.m_fG, line.m_fLaunchAngle, line.m_fSplitNum) = (g, launchAngle, splitNum);
    }

    /// <summary>Particles are drawn so many times smaller; 1: as large as the picture.</summary>
    public static void SetOspLevel(int level) {
        if (level == 1) {
            OSPUtils.CloseOSPScale(null, true);
            return;
        }
        OSPUtils.OpenOSPScale(null, true);
        OSPUtils.SetOSPScale(null, level, true);
    }
}
