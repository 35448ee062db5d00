/*
 * Loads textures in the background for single materials, sets them on arrival, and keeps their ids
 * in loads until they are given back to the loader. Close ends the effect, also for loads still on
 * their way, whose callbacks then find no entry.
 */
using Engine;
using Engine.Graphics;
using Vexmoor.Base;
using ZkAsset;

namespace Client.Stage;

/// <summary>Textures that one effect puts over the materials of a part, and takes out again when it ends.</summary>
sealed class EffectTextures {
    static readonly ValueName name = "_StreamEffectTex";

    readonly List<(long Id, Material Material)> loads = [];

    public bool IsOpen => loads.Count > 0;

    public void Load(string path, Material material) {
        long id = CoreSetting.m_kResourceLoader!.LoadUObjectToID(path, (int)LoadType.Texture, done => Arrived(done, material));
        if (id > 0) loads.Add((id, material));
    }

    void Arrived(long id, Material material) {
        int place = loads.IndexOf((id, material));
        if (place < 0) return;                              // it has ended meanwhile, and given the texture back
        var loader = CoreSetting.m_kResourceLoader!;
        // Loads may arrive out of order: one is dropped when a later one for the same material is
        // there already.
        bool isOutrun = loads.FindIndex(place + 1, later => later.Material == material && loader.GetIDObject(later.Id) is Texture) >= 0;
        if (!isOutrun && material.Alive()) {
            var texture = loader.GetIDObject(id) as Texture;
            material.SetTexture(name, texture);
            if (texture != null) return;
        }
        loads.RemoveAt(place);
        loader.UnLoadUObjectByID(id);
    }

    public void Close() {
        foreach (var (id, material) in loads) {
            // Cleared only where its own texture is still shown, so that another effect's stays.
            bool isShown = material.Alive() && material.GetTexture(name) is { } texture && texture == CoreSetting.m_kResourceLoader!.GetIDObject(id);
            if (isShown) material.SetTexture(name, null);
            CoreSetting.m_kResourceLoader!.UnLoadUObjectByID(id);
        }
        loads.Clear();
    }
}
