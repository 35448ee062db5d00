using System.Collections;
using Engine;
using Engine.Graphics;
using Engine.Scenes;

namespace Client.Content;

/// <summary>
/// One request to the resource manager, and what came of it. Once disposed, it has nothing.
/// </summary>
public sealed class ResHandle : IDisposable {
    /// <summary>0 when it belongs to nobody.</summary>
    public long HandleId;
    public HandleType Type;
    public string AssetName = "";
    public int Priority;
    public AssetElement? Element;

    /// <summary>Called once, when the request is done.</summary>
    public Action<ResHandle>? Callback;
    public SceneObject? SceneNodeInstance;

    /// <summary>A copy of a template is handed out active.</summary>
    public bool DefaultActiveValue = true;
    public PrefabType PrefabType;

    /// <summary>Whoever asked, if they may end before they give it back.</summary>
    internal ICanEnd? Owner;
    /// <summary>What brought the scene, of a request for one.</summary>
    internal SceneLoad? SceneLoad;
    /// <summary>It is being disposed: what goes with it may try that, too.</summary>
    internal bool IsLeaving;
    object? TypeObject;                                 // the component that was asked for first

    public bool IsDone => Element is { IsDone: true };
    public bool IsValid => Element != null;
    public bool IsError => Element is null or { IsError: true };
    public int Refs => Element?.Refs ?? 0;
    public ulong AssetHash => Element?.AssetHash ?? 0;
    public string? AssetPath => Element?.AssetPath;

    /// <summary>The copy of a template, else the loaded asset.</summary>
    public object? Asset => Type == HandleType.Prefab ? SceneNodeInstance : Element?.Asset;

    /// <summary>The asset as this class; of a copy of a template, its component of this class.</summary>
    public T? GetAsset<T>() where T : class {
        if (TypeObject != null) return TypeObject as T;
        if (SceneNodeInstance is not { } instance) return Asset as T;
        if (!instance.Alive()) return null;
        return (T?)(TypeObject = instance.Get<T>());
    }

    /// <summary>All sprites of a loaded atlas; none for anything else.</summary>
    public Sprite[]? GetAllSprites() => Asset is SpriteAtlas atlas && atlas.Alive() ? [.. atlas.Sprites] : null;

    /// <summary>Whoever shows them is done. They belong to the atlas, which goes with this handle.</summary>
    public void ReleaseAllSprite() { }

    /// <summary>To yield in a routine.</summary>
    public IEnumerator? WaitForCompletion() => Element;

    public float GetProgress() => Element?.GetProgress() ?? 1;

    // ---- the resource manager's side ----

    internal void Init(AssetElement? element) => (Element, SceneNodeInstance) = (element, null);
    internal void BindAsset(AssetElement? element) => Element = element;
    internal void BindSceneNodeInstance(SceneObject instance, PrefabType type) => (SceneNodeInstance, PrefabType, Type) = (instance, type, HandleType.Prefab);

    /// <summary>Whoever asks for its name now gets the same, not one in another language or quality.</summary>
    internal bool IsCurrent => Element is { } element && AssetLoader.Instance.Counts(element);

    /// <summary>An asset or a scene is done.</summary>
    internal void OnComplete(AssetElement? element) {
        if (HandleId == 0 || element != Element) return;
        if (Type != HandleType.Asset || element is null or { IsError: true } || IsCurrent) {
            CallBack();
            return;
        }
        Element = AssetLoader.Instance.LoadAssetByPriority(AssetName, Priority, OnComplete);       // another language was chosen before it could be told
        element.Dispose();
    }

    /// <summary>A copy of a template is there; none, with the key 0, when it failed.</summary>
    internal void OnComplete(long handleId, ulong assetHash, SceneObject? instance) {
        if (HandleId == 0 || assetHash != AssetHash) return;
        (SceneNodeInstance, Type) = (instance, HandleType.Prefab);
        CallBack();
    }

    /// <summary>Another language was chosen since this copy came, and nobody has it yet: it comes anew, and is told once more.</summary>
    internal bool ComesAnew(Action<ResHandle> callback) {
        if (SceneNodeInstance is not { } instance || Element is not { } template || IsCurrent) return false;
        (Callback, Element, SceneNodeInstance, TypeObject) = (callback, null, null, null);
        PrefabPoolManager.Instance.TryGetInstanceFromPool(AssetName, PrefabType, Priority, HandleId, OnComplete);
        PrefabPoolManager.DestroyInstance(template, instance);
        return true;
    }

    // It may dispose the handle, or ask for the next asset with it.
    void CallBack() {
        var callback = Callback;
        long id = HandleId;
        Callback = null;
        callback.Tell(this);
        NewResourceManager.RequestEnds.Tell(id);
    }

    internal void Reset() {
        (HandleId, Type, Element, SceneNodeInstance, TypeObject, SceneLoad, Callback, Owner) = (0, HandleType.Unknown, null, null, null, null, null, null);
        (PrefabType, DefaultActiveValue) = (PrefabType.PT_DEFAULT, true);
    }

    public void Dispose() { if (HandleId != 0) NewResourceManager.Instance.DisposeHandle(this); }
}
