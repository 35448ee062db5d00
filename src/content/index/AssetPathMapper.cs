using System.Globalization;
using Vexmoor.Base;

namespace Client.Content;

/// <summary>Names for keys, to read them in logs. This build ships none, so a key shows as its digits.</summary>
public class AssetPathMapper : Singleton<AssetPathMapper> {
    public Dictionary<ulong, string> HashToName { get; } = [];

    public void Load(bool force) { }

    public string GetNameByHash(ulong hash) => HashToName.GetValueOrDefault(hash) ?? hash.ToString("x", CultureInfo.InvariantCulture);
}
