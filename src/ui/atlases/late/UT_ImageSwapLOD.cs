using Client.Content;
using Engine;
using Engine.Graphics;
using Engine.UI;
using Vexmoor.Base;
using ZkAsset;

namespace Client.UI;

/// <summary>Loads the atlases that images ask for while they are shown, and knows who shows what of them.</summary>
public sealed class UT_ImageSwapLOD : Singleton<UT_ImageSwapLOD> {
    internal const string Ending = ".spriteatlasv2";

    readonly Dictionary<string, List<WeakReference<Image>>> m_SpriteAtlasLoaded = [];
    readonly List<string> m_RegisterLoad = [];
    readonly Dictionary<string, Action<SpriteAtlas>> m_SpriteTest = [];

    /// <summary>Once for each run of the engine.</summary>
    public void InitRegister() {
        InitBindSpriteAtlas();
        InitRegisterImageDelegate();
    }

    public void InitBindSpriteAtlas() {
        Log.Info(" init bind sprite atlas");
        SpriteAtlas.Requested -= SpriteAtlasManagerAtlasRequested;
        SpriteAtlas.Requested += SpriteAtlasManagerAtlasRequested;
    }

    public void InitRegisterImageDelegate() => Image.AtlasBound = OnImageAtlasLoaded;

    /// <summary>An image needs an atlas. It stays loaded for the rest of the run.</summary>
    public void SpriteAtlasManagerAtlasRequested(string atlasName, Action<SpriteAtlas> callback) {
        if (RodavadEzovEditorCompatibility.TryLoad<SpriteAtlas>(atlasName + Ending, out var known)) {
            callback(known);
            return;
        }
        NewResourceManager.Instance.AsyncLoadAsset(atlasName + Ending, LoadType.SpriteAtlasAsset, handle => {
            if (handle.Asset is not SpriteAtlas atlas) {
                Log.Error(" can not load sprite atlas " + atlasName);
                handle.Dispose();                       // or the next request would get the same failure
                return;
            }
            callback(atlas);
            m_SpriteTest[atlasName] = callback;
            m_RegisterLoad.Add(atlasName);
        });
    }

    /// <summary>An image has got the atlas that it waited for.</summary>
    public void OnImageAtlasLoaded(SpriteAtlas spriteAtlas, Image image) {
        if (!m_SpriteAtlasLoaded.TryGetValue(spriteAtlas.Name, out var images)) m_SpriteAtlasLoaded.Add(spriteAtlas.Name, images = []);
        images.Add(new(image));
    }

    /// <summary>The atlases that came late and are shown by somebody, each once; none when there are none.</summary>
    public List<string>? MarkDirtySpriteAtlas() {
        var dirty = m_RegisterLoad.Where(m_SpriteAtlasLoaded.ContainsKey).Distinct().ToList();
        return dirty.Count > 0 ? dirty : null;
    }

    /// <summary>Loads them again, and gives them to all who show something of them.</summary>
    public void StartLoadSpriteAtlas(List<string>? atlasList) {
        foreach (string name in atlasList ?? [])
            NewResourceManager.Instance.AsyncLoadAsset(name + Ending, LoadType.SpriteAtlasAsset, handle => {
                if (handle.Asset is not SpriteAtlas atlas || !m_SpriteAtlasLoaded.TryGetValue(name, out var images)) return;
                foreach (var weak in images) if (weak.TryGetTarget(out var image) && image.Alive()) image.MarkAll();
                if (!m_SpriteTest.TryGetValue(name, out var callback)) return;
                Log.Info(" On Change  load atlas invoke action  " + name);
                callback(atlas);
            });
    }

    /// <summary>Another quality is loaded from now on. What is there stays as it is.</summary>
    public void OnLodChange() { }
}
