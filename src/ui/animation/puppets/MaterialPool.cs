using Engine;
using Engine.Graphics;

namespace UIAnimation;

/// <summary>Copies of materials for a while: a few stay for the next time.</summary>
sealed class MaterialPool {
    const int Capacity = 5;

    readonly Queue<Material> idle = [];

    /// <summary>An equal one.</summary>
    public Material Take(Material source) {
        while (idle.TryDequeue(out var material)) {
            if (!material.Alive()) continue;
            material.Shader = source.Shader;
            material.CopyFrom(source);
            return material;
        }
        return source.Copy();
    }

    public void GiveBack(Material? material) {
        if (!material.Alive()) return;
        if (idle.Count < Capacity) idle.Enqueue(material); else material.DestroyNow();
    }
}
