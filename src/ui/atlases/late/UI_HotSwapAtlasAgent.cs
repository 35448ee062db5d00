using Engine;
using Engine.Graphics;
using Engine.UI;
using Vexmoor;
using Vexmoor.Base;

namespace HotSwap;

/// <summary>Asks for a picture or an atlas by its name.</summary>
public delegate void RequestImageCall(string resName, HotSwap_Res_Enum resEnum, Action<object> callback);

/// <summary>
/// Knows which canvases are open and which atlases they use, and lets go of an atlas when the last of them closes. Until somebody
/// gives it the table of links, requests only wait.
/// </summary>
public sealed class UI_HotSwapAtlasAgent : Singleton<UI_HotSwapAtlasAgent>, IHotSwapAgent {
    public static RequestImageCall? ResRequested { get; set; }

    internal readonly ObjectPoolGroup<ResOperate> OptPools = new(null, static operate => operate.Release());
    internal readonly Dictionary<string, UI_LinkAtlasData> m_kLinkAtlasDict = [];
    internal readonly Dictionary<string, ResOperate> m_kResOperateDatas = [];
    internal bool m_Inited;
    readonly List<(Canvas Canvas, string Name)> open = [];
    readonly List<string> m_kDirtyCanvasList = [];
    readonly List<(string Name, HotSwap_Res_Enum Kind, Delegate? Callback)> waiting = [];

    /// <summary>The names of the open canvases, in their order.</summary>
    public IReadOnlyList<string> OpenCanvasNames => [.. open.Select(static o => o.Name)];

    /// <summary>Requests that came before the table of links.</summary>
    public int WaitingCount => waiting.Count;

    public override bool Init() => true;

    public bool IsValid() => m_Inited && m_kLinkAtlasDict.Count > 0;

    // ---- canvases ----

    public void RegisterCanvas(Canvas canvas, string canvasName) {
        if (AppConst.UseResources) return;
        open.Add((canvas, canvasName));
        if (IsValid()) OptAtlasDataRefCount(canvasName, true);
    }

    public void UnRegisterCanvas(string canvasName) {
        if (AppConst.UseResources) return;
        open.RemoveAll(o => !o.Canvas.Alive() || o.Name == canvasName);
        if (!IsValid()) return;
        OptAtlasDataRefCount(canvasName, false);
        CheckDestroy();
    }

    /// <summary>Counts anew who uses what.</summary>
    public void RefreshAtlasDataRefCount() {
        foreach (var operate in m_kResOperateDatas.Values) operate.ResetCanvas();
        foreach (var (_, name) in open) OptAtlasDataRefCount(name, true);
    }

    public void OptAtlasDataRefCount(string canvasName, bool isAdd) {
        foreach (string atlas in m_kLinkAtlasDict.GetValueOrDefault(canvasName)?.m_kLinkAtlas ?? []) {
            if (!m_kResOperateDatas.TryGetValue(atlas, out var operate) || operate.GetHotSwapEnum() != HotSwap_Res_Enum.SpriteAtlas) continue;
            if (isAdd) operate.AddRef(canvasName); else operate.RemoveRef(canvasName);
        }
    }

    /// <summary>Lets go of what nobody uses.</summary>
    public void CheckDestroy() { foreach (var operate in m_kResOperateDatas.Values.Where(static o => o.RefCount <= 0).ToArray()) ReleaseOperate(operate); }

    // ---- requests ----

    public void RequestAtlas(string resName, Action<SpriteAtlas> callback) => RequestSelf(resName, HotSwap_Res_Enum.SpriteAtlas, callback);
    public void RequestRes(string resName, HotSwap_Res_Enum resEnum, Action<object> callback) => RequestSelf(resName, resEnum, callback);

    public void RequestSelf(string resName, HotSwap_Res_Enum resEnum, Delegate? callback) {
        if (!IsValid()) {
            waiting.Add((resName, resEnum, callback));
            return;
        }
        if (!m_kResOperateDatas.TryGetValue(resName, out var operate)) {
            if (resEnum == HotSwap_Res_Enum.None) {
                Log.Error("展示没有，没写，属于业务逻辑代码自己开发");
                return;
            }
            operate = resEnum == HotSwap_Res_Enum.OneSprite ? OptPools.Get<OneSpriteOperate>() : OptPools.Get<SpriteAtlasOperate>();
            operate.Init(this, resName, resEnum);
            operate.Build(GetRefCanvas(resName, resEnum));
            m_kResOperateDatas.Add(resName, operate);
        }
        operate.DigestOneCallback(callback);
    }

    /// <summary>The open canvases that use an atlas.</summary>
    public List<string> GetRefCanvas(string atlasName, HotSwap_Res_Enum resEnum) => resEnum == HotSwap_Res_Enum.OneSprite ? []
        : [.. open.Select(static o => o.Name).Where(name => m_kLinkAtlasDict.GetValueOrDefault(name)?.m_kLinkAtlas.Contains(atlasName) == true).Distinct()];

    /// <summary>Asks again for all that had to wait.</summary>
    public void DoOldCall() {
        var old = waiting.ToArray();
        waiting.Clear();
        foreach (var (name, kind, callback) in old) RequestSelf(name, kind, callback);
    }

    public void Refresh(ResOperate? resOperate) {
        if (resOperate is SpriteAtlasOperate atlas) m_kDirtyCanvasList.AddRange(atlas.RefCanvas.Except(m_kDirtyCanvasList));
    }

    public void ReleaseOperate(ResOperate? resOperate) {
        if (resOperate != null && m_kResOperateDatas.Remove(resOperate.GetKey())) OptPools.Release(resOperate);
    }

    /// <summary>Takes no more requests from outside.</summary>
    public void OnDisable() {
        if (AppConst.UseResources) return;
        ResRequested -= RequestRes;
        SpriteAtlas.Requested -= RequestAtlas;
    }
}
