/*
 * Looks up by set number in a dictionary while running, and uses the two lists only for storage.
 * OnBeforeSerialize fills the lists from the dictionary and OnAfterDeserialize rebuilds it from
 * them; changes in between reach the dictionary alone.
 */
using System.Diagnostics.CodeAnalysis;
using Engine;
using Vexmoor.Base;

namespace Client.Stage;

/// <summary>Where the light of a renderer lies, by the number of the set. Files keep it as two lists.</summary>
public sealed partial class StreamMemberChildLightmapData : IPool, IDisposable, IRenewed, IAfterLoad {
    readonly Dictionary<int, StreamMemberChildMappingInfo> m_dict = [];
    [Stored] List<int> keys = [];
    [Stored] List<StreamMemberChildMappingInfo> values = [];

    public bool TryGetValue(int key, [NotNullWhen(true)] out StreamMemberChildMappingInfo? value) => m_dict.TryGetValue(key, out value);
    /// <summary>
    /// Throws when the key is there already, so a caller that replaces an entry removes it first.
    /// </summary>
    public void Add(int key, StreamMemberChildMappingInfo value) => m_dict.Add(key, value);
    public bool Remove(int key) => m_dict.Remove(key);
    public void Clear() => m_dict.Clear();

    public void OnBeforeSerialize() => (keys, values) = ([.. m_dict.Keys], [.. m_dict.Values]);

    public void OnAfterDeserialize() {
        m_dict.Clear();
        // Pairs by position; a missing or repeated key throws.
        for (int i = 0; i < values.Count; i++) m_dict.Add(keys[i], values[i]);
    }

    void IAfterLoad.AfterLoad() => OnAfterDeserialize();

    public partial void Renew();
    public void Revive() { }
    public void Dispose() => Renew();
}
