using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Scenes;
using Vexmoor.Base;
using ZkAsset;

namespace Vexmoor.ZkAsset;

/// <summary>One loaded resource. Texts, scripts and messages are read as files by those who want them: it is enough that they are here.</summary>
public class ResourceInfo(string path, LoadType loadType, RefInfoPriority priority, LoadGroupTag[]? groups) : IRefInfo {
    int refn;
    bool disposed, m_isDirty;
    MMapPtr mmapPtr;
    readonly List<MMapPtr> earlier = [];                // of other languages, and from before an update

    /// <summary>Where copies of templates are kept until somebody takes them: below something inactive.</summary>
    public static Func<Transform?> GetHidden = static () => null;

    protected object? asset;

    internal static bool IsText(LoadType type) => type is LoadType.Txt or LoadType.Lua or LoadType.PB;

    // Its pictures are shown long after they were asked for, so it stays to the end.
    static bool IsAtlas(LoadType type) => type is LoadType.SpriteAtlas or LoadType.Atlas or LoadType.SpriteAtlasAsset;

    public string GetPath() => path;
    public LoadType GetLoaderType() => loadType;
    public RefInfoPriority GetPriority() => priority;
    public LoadGroupTag[]? GetPriorityValue() => groups;
    public void SetPriority(LoadGroupTag[]? priority) => groups = priority;
    public bool IsValid() => !disposed;
    public int GetRefn() => refn;
    public void SetRefn(int n) => (refn, m_isDirty) = (n, m_isDirty && n <= 0);
    public bool IsDirtyInfo() => m_isDirty;
    public MMapPtr GetMMapPtr() => mmapPtr;
    public bool Ready() => HasFailed || !IsComing && (IsText(loadType) || (loadType == LoadType.MMapFile ? !mmapPtr.IsInvalid : asset != null));

    /// <summary>Its files are still looked for, or fetched.</summary>
    internal bool IsComing { get; set; }

    /// <summary>It won't come; those who wait get nothing.</summary>
    public bool HasFailed { get; internal set; }

    internal void SetAsset(object? value) => asset = value;
    internal void SetMMapPtr(MMapPtr value) => mmapPtr = value;

    /// <summary>It comes anew. Who has the file keeps that.</summary>
    internal void Forget() {
        if (!mmapPtr.IsInvalid) earlier.Add(mmapPtr);
        (asset, mmapPtr) = (null, MMapPtr.Zero);
    }

    public void AddRef() {
        if (disposed) GS_Debug.LogError("{0} is disposed  {1}  is null {2}", path, Ready(), asset == null);
        refn++;
        m_isDirty = false;
    }

    public bool DecRef() {
        if (--refn > 0) return false;
        refn = 0;
        if (loadType is LoadType.MMapFile or LoadType.Engine) OnDispose(); else m_isDirty = !IsAtlas(loadType);
        return true;
    }

    public object? GetObject(string name, LoadType lType) {
        if (IsText(loadType)) return loadType.ToString().ToLowerInvariant();
        if (lType == LoadType.SceneNode) {
            if (asset is ObjectTemplate template) return template.Instantiate(GetHidden(), startInactive: true);
            GS_Debug.LogError("Can not LoadFromAsset {0}", name);
            return null;
        }
        if (lType == LoadType.Sprite && asset is SpriteAtlas or Asset[]) return GetSprite(name);
        return lType == LoadType.Bytes && asset is TextAsset text ? text.Bytes : asset;
    }

    /// <summary>A picture of an atlas, by the name of its file; none when this is no atlas, or has no such picture.</summary>
    public Sprite? GetSprite(string name) {
        if (asset == null) GS_Debug.LogError("asset {0} is null {1}", "", path);
        if (asset is not (SpriteAtlas or Asset[])) return null;
        string picture = Path.GetFileNameWithoutExtension(name);
        bool IsIt(Sprite one) => Path.GetFileNameWithoutExtension(one.Name).Equals(picture, StringComparison.OrdinalIgnoreCase);
        var sprite = asset is SpriteAtlas atlas ? atlas.Find(picture) : ((Asset[])asset).OfType<Sprite>().FirstOrDefault(IsIt);
        if (sprite == null) Log.Error($"spriteatlas {path} not found sprite name {picture}");
        return sprite;
    }

    public void OnDispose() {
        if (disposed) return;
        disposed = true;
        if (loadType == LoadType.Engine && asset is string scene) Scene.Unload(scene);
        ResourceManager.Instance.DelInfo(this);
        Forget();
        foreach (var file in earlier) FileStreamNI.ReleaseMMapPtr(file);
        earlier.Clear();
    }

    public override string ToString() => $"{GetType().Name}[{path}]{refn}";
}
