using Engine;
using Engine.Graphics;
using ZkAsset;

namespace Client.Stage;

/// <summary>Textures that one effect puts over the materials of a part, and takes out again when it ends.</summary>
sealed class EffectTextures {
    static readonly ValueName name = "_StreamEffectTex";

    readonly List<(long Id, Material Material)> loads = [];

    public bool IsOpen => loads.Count > 0;

    public void Load(string path, Material material) {
        long id = RD_RenderSetting.m_kResourceLoder!.LoadUObjectToID(path, (int)LoadType.Texture, done => Arrived(done, material));
        if (id > 0) loads.Add((id, material));
    }

    void Arrived(long id, Material material) {
        if (!loads.Contains((id, material))) return;        // it has ended meanwhile, and given the texture back
        if (material.Alive() && RD_RenderSetting.m_kResourceLoder!.GetIDObject(id) is Texture texture) {
            material.SetTexture(name, texture);
            return;
        }
        if (material.Alive()) material.SetTexture(name, null);
        loads.Remove((id, material));
        RD_RenderSetting.m_kResourceLoder!.UnLoadUObjectByID(id);
    }

    public void Close() {
        foreach (var (id, material) in loads) {
            if (material.Alive() && material.GetTexture(name) is { } texture && texture == RD_RenderSetting.m_kResourceLoder!.GetIDObject(id)) material.SetTexture(name, null);
            RD_RenderSetting.m_kResourceLoder!.UnLoadUObjectByID(id);
        }
        loads.Clear();
    }
}
