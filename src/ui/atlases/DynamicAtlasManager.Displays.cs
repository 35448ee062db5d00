using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;
using Vexmoor;

namespace Client.UI;

// Which image, picture or sprite renderer shows which cell. They follow when the atlas gets another texture.
public sealed partial class DynamicAtlasManager {
    readonly Dictionary<IDynamicAtlas, IDynamicAtlasRefrencePool> _dicRefrencePool = [];
    readonly Dictionary<Component, DynamicAtlasHandler> _dicDisplay = [];
    readonly Dictionary<Type, Func<Component, DynamicAtlasHandler>> _handlerFactory = [];
    readonly Dictionary<Type, Type> _displayAtlasTypeDic = [];

    public IReadOnlyDictionary<IDynamicAtlas, IDynamicAtlasRefrencePool> dicRefrencePool => _dicRefrencePool;

    public DynamicAtlasManager() {
        BindHandlerType<RawImage, RenderTextureAtlas>(static display => new DynamicAtlasHandlerRawImage(display));
        BindHandlerType<Image, Texture2DAtlas>(static display => new DynamicAtlasHandlerImage(display));
        BindHandlerType<SpriteRenderer, Texture2DAtlas>(static display => new DynamicAtlasHandlerSpriteRenderer(display));
    }

    /// <summary>Says who brings cells onto a kind of display, and from which kind of atlas.</summary>
    public void BindHandlerType<TDisplay, TAtlas>(Func<TDisplay, DynamicAtlasHandler> handerFactory) where TDisplay : Component where TAtlas : IDynamicAtlas {
        _handlerFactory.Add(typeof(TDisplay), display => handerFactory((TDisplay)display));
        _displayAtlasTypeDic.Add(typeof(TDisplay), typeof(TAtlas));
    }

    /// <summary>Shows a cell by its number.</summary>
    public bool SetTextureAtlasAt(Component display, string? atlasName, int index) {
        ClearTextureAtlas(display);
        if (string.IsNullOrEmpty(atlasName) || GetAtlas(atlasName) is not { } atlas) return false;
        if (!_displayAtlasTypeDic.TryGetValue(display.GetType(), out var wanted)) {
            GS_Debug.LogError("{0}没有绑定图集类型", display.GetType().FullName!);
            return false;
        }
        if (atlas.GetType() == wanted) return Bind(display, atlas, index);
        GS_Debug.LogError("目标图集: " + atlasName + " 不是 " + wanted.Name + " 类型");
        return false;
    }

    /// <summary>Shows a cell by its key.</summary>
    public bool SetTextureAtlas<T>(Component display, string? atlasName, T key) where T : notnull {
        ClearTextureAtlas(display);
        if (string.IsNullOrEmpty(atlasName) || GetKeyAtlas<T>(atlasName) is not { } keyAtlas) return false;
        int index = keyAtlas.GetIndex(key);
        return index >= 0 && Bind(display, keyAtlas.atlas, index);
    }

    /// <summary>Shows a cell by its name.</summary>
    public bool SetTextureAtlas(Component display, string? atlasName, string key) => SetTextureAtlas<string>(display, atlasName, key);

    /// <summary>It no longer follows its atlas, but keeps what it shows.</summary>
    public void ClearTextureAtlas(Component display) {
        if (!_dicDisplay.Remove(display, out var handler)) return;
        RemoveHandler(handler);
        handler.Dispose();
    }

    public void AddHandler(DynamicAtlasHandler handler, IDynamicAtlas? atlas, int index) {
        if (atlas == null) return;
        if (!_dicRefrencePool.TryGetValue(atlas, out var pool)) _dicRefrencePool.Add(atlas, pool = new DynamicAtlasRefrencePool<IDynamicAtlas>(atlas, Forget));
        if (handler.refrencePool != pool) RemoveHandler(handler);
        pool.AddHandler(handler, index);
    }

    public void AddHandler(DynamicAtlasHandler handler, string? atlasName, int index) {
        if (!string.IsNullOrEmpty(atlasName)) AddHandler(handler, GetAtlas(atlasName), index);
    }

    public void AddHandler<T>(DynamicAtlasHandler handler, string? atlasName, T key) where T : notnull {
        if (!string.IsNullOrEmpty(atlasName) && GetKeyAtlas<T>(atlasName) is { } keyAtlas) AddHandler(handler, keyAtlas.atlas, keyAtlas.GetIndex(key));
    }

    /// <summary>The last one takes its pool with it.</summary>
    public void RemoveHandler(DynamicAtlasHandler handler) {
        if (handler.refrencePool is not { } pool) return;
        pool.RemoveHandler(handler);
        if (!pool.IsEmpty()) return;
        _dicRefrencePool.Remove(pool.atlas);
        pool.Dispose();
    }

    /// <summary>The cells of an atlas are about to go: whoever shows one shows nothing from now on.</summary>
    internal void Unbind(IDynamicAtlas atlas) {
        if (!_dicRefrencePool.TryGetValue(atlas, out var pool)) return;
        foreach (var handler in pool.handlerList.ToArray()) {
            handler.Blank();
            ClearTextureAtlas(handler.display);
        }
    }

    /// <summary>The cells of an atlas have other numbers now, which the function gives for the old ones; below 0: they are gone.</summary>
    internal void Renumber(IDynamicAtlas atlas, Func<int, int> numberOf) {
        if (!_dicRefrencePool.TryGetValue(atlas, out var pool)) return;
        foreach (var (handler, index) in pool.handlerList.Select(handler => (handler, numberOf(pool.IndexOf(handler)))).ToArray()) {
            if (index >= 0) { pool.AddHandler(handler, index); continue; }
            handler.Blank();
            ClearTextureAtlas(handler.display);
        }
    }

    bool Bind(Component display, IDynamicAtlas atlas, int index) {
        if (!_handlerFactory.TryGetValue(display.GetType(), out var make)) return false;
        var handler = make(display);
        AddHandler(handler, atlas, index);
        _dicDisplay[display] = handler;
        return true;
    }

    // Its display is gone.
    void Forget(DynamicAtlasHandler handler) => _dicDisplay.Remove(handler.display);
}
