using System.Text;
using ZkAsset;

namespace Vexmoor.ZkAsset;

/// <summary>A part of the older manifest: what all players need, one language, one quality, …</summary>
public interface IManifestSlot {
    /// <summary>Compares what the slot says is here with the files that are.</summary>
    void CheckLocal();

    bool Contains(string name);
    bool ContainsAB(string abName);

    /// <summary>The atlas that a picture lies in; none when it stands alone.</summary>
    string? TryGetAtlas(string name);

    string GetSlotName();
    LoadType GetLoadTypeByName(string name, LoadType pathType);
    LoadType GetLoadTypeByPath(string path);

    /// <summary>Adds the names that end so.</summary>
    void GetNames(string pattern, List<string> into);

    /// <summary>The same as keys of a table.</summary>
    void GetNames(string pattern, Dictionary<string, int> into) {
        var names = new List<string>();
        GetNames(pattern, names);
        foreach (string name in names) into.TryAdd(name, 1);
    }

    /// <summary>What has to be loaded for a name: a picture's atlas, else the thing itself.</summary>
    string GetPath(string name);

    uint GetTotalSize();
    bool IsLoadedByPath(string path);
    long GetSizeByPath(string path);

    /// <summary>Writes the slot as text.</summary>
    void ToString(StringBuilder sb);
}
