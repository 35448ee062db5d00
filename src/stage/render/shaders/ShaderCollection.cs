using System.Text;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Vexmoor;

namespace Client.Stage;

/// <summary>Shaders that a scene brings, to be found by their names before all others.</summary>
public sealed partial class ShaderCollection : Component {
    static ShaderCollection? s_ShaderCollection;

    [Stored] public List<ShaderItem> m_shaders { get; set; } = [];
    [Stored] public List<ShaderVariants> m_shaderVariantCollections { get; set; } = [];

    Dictionary<string, Shader>? m_shaderLut;

    /// <summary>The number of its items.</summary>
    public int totalCount => m_shaders.Count;

    /// <summary>The number of shaders that can be found.</summary>
    public int loadedCount => Lookup.Count;

    /// <summary>In the collection that is there, else among all shaders.</summary>
    public static Shader? Find(string name) {
        if (s_ShaderCollection.Alive()) return s_ShaderCollection.FindHere(name);
        GS_Debug.LogWarning("You should initialize ShaderCollection before use it.");
        return Shader.Find(name);
    }

    /// <summary>In this collection, else among all shaders.</summary>
    public Shader? FindHere(string name) => Lookup.GetValueOrDefault(name) is { } shader && shader.Alive() ? shader : Shader.Find(name);

    /// <summary>Logs what it has.</summary>
    public void Dump() {
        var text = new StringBuilder("ShaderCollection dump:\n").Append($"Count: {totalCount}\n");
        for (int i = 0; i < m_shaders.Count; i++) text.Append($"{i} {m_shaders[i].name} {(m_shaders[i].shader.Alive() ? "loaded." : "null")}\n");
        GS_Debug.Log(text.Append("ShaderCollection end.").ToString());
    }

    protected override void OnStart() {
        GS_Debug.Log("ShaderCollection.OnInitialize");
        if (!s_ShaderCollection.Alive()) s_ShaderCollection = this;
        _ = Lookup;
    }

    protected override void OnDestroyed() {
        GS_Debug.Log("ShaderCollection.OnUninitialize");
        (m_shaderLut, m_shaders) = (null, []);
        if (s_ShaderCollection == this) s_ShaderCollection = null;
    }

    Dictionary<string, Shader> Lookup {
        get {
            if (m_shaderLut != null) return m_shaderLut;
            m_shaderLut = [];
            GS_Debug.Log("ShaderCollection Count: {0}", totalCount);
            foreach (var item in m_shaders)
                if (item.shader.Alive() && !m_shaderLut.TryAdd(item.shader.Name, item.shader))
                    GS_Debug.LogError("Shader {0} already in cache.", item.shader.Name);
            return m_shaderLut;
        }
    }
}
