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
        if (!loads.Contains((id, material))) return;        // it has ended meanwhile, and given the texture back
        if (material.Alive() && CoreSetting.m_kResourceLoader!.GetIDObject(id) is Texture texture) {
            material.SetTexture(name, texture);
            return;
        }
        if (material.Alive()) material.SetTexture(name, null);
        loads.Remove((id, material));
        CoreSetting.m_kResourceLoader!.UnLoadUObjectByID(id);
    }

    public void Close() {
        foreach (var (id, material) in loads) {
            bool isShown = material.Alive() && material.GetTexture(name) is { } texture && texture == CoreSetting.m_kResourceLoader!.GetIDObject(id);
            if (isShown) material.SetTexture(name, null);
            CoreSetting.m_kResourceLoader!.UnLoadUObjectByID(id);
        }
        loads.Clear();
    }
}
