using System.Diagnostics.CodeAnalysis;
using Engine;
using Engine.Graphics;

namespace Client.Stage;

/// <summary>Where the light of many renderers lies, in all sets. Files keep it as two lists.</summary>
public sealed partial class StreamMemberLightmapDataMap : IAfterLoad {
    readonly Dictionary<MeshRenderer, StreamMemberChildLightmapData> m_dict = [];
    [Stored] List<MeshRenderer?> keys = [];
    [Stored] List<StreamMemberChildLightmapData> values = [];

    /// <summary>As they were stored last.</summary>
    internal List<MeshRenderer?> Keys => keys;
    internal Dictionary<MeshRenderer, StreamMemberChildLightmapData> All => m_dict;

    public bool TryGetValue(MeshRenderer key, [NotNullWhen(true)] out StreamMemberChildLightmapData? value) => m_dict.TryGetValue(key, out value);
    public void Add(MeshRenderer key, StreamMemberChildLightmapData value) => m_dict.Add(key, value);
    public bool Remove(MeshRenderer key) => m_dict.Remove(key);
    public void Clear() => m_dict.Clear();

    /// <summary>Gives all that are there, and that the set knows, their light in it.</summary>
    internal void Apply(int set) {
        foreach (var (renderer, data) in m_dict)
            if (data.TryGetValue(set, out var place) && renderer.Alive()) (renderer.LightmapIndex, renderer.LightmapScaleOffset) = (place.lmIndex, place.lmST);
    }

    public void OnBeforeSerialize() {
        keys.Clear();
        values.Clear();
        foreach (var (renderer, data) in m_dict) {
            if (!renderer.Alive()) continue;
            data.OnBeforeSerialize();
            keys.Add(renderer);
            values.Add(data);
        }
    }

    public void OnAfterDeserialize() {
        m_dict.Clear();
        for (int i = 0; i < values.Count; i++) if (keys[i] is { } renderer) m_dict.TryAdd(renderer, values[i]);
    }

    void IAfterLoad.AfterLoad() => OnAfterDeserialize();
}
