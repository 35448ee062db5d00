using System.Globalization;
using Engine.Assets;

namespace Dependency.Vexmoor.Resource.Editor.BuildTools.FirstPackageTools;

/// <summary>The kinds of packages that a bundle may go into.</summary>
[Flags]
public enum BuildType { FirstPackage = 1, ForceUpdate = 2, Others = 4 }

/// <summary>The packages that one bundle goes into.</summary>
[Engine.Stored]
public sealed partial class AssetBundleMarkerItem {
    [Engine.Stored] public string Key = "", FileType = "";
    [Engine.Stored] public uint BuildTypeMask;
    [Engine.Stored] public BuildType Type;
    [Engine.Stored] public Asset? asset;

    /// <summary>Of a key and a mask; none for anything else.</summary>
    public static AssetBundleMarkerItem? Parse(string content) =>
        content.Split(',') is [var key, var mask] ? new() { Key = key, BuildTypeMask = uint.Parse(mask, CultureInfo.InvariantCulture) } : null;

    public override string ToString() => Key;
}

/// <summary>What players get with the installation, and what comes later. Used by those who make packages; one entry a bundle.</summary>
public sealed partial class AssetBuildMarker : Asset {
    public static string AssetConfigMarkerOutPutPath = "Assets/Editor/Resources/ArtRes/Bundle/Logic/AssetBuildMarker.asset";
    public static string AssetPlayingMarkerOutPutPath = "Assets/Editor/Resources/ArtRes/Data/Logic/AssetPlayingMarker.txt";

    [Engine.Stored] public List<AssetBundleMarkerItem> Items = [];

    public void Clear() => Items.Clear();
    public void Insert(AssetBundleMarkerItem item) { if (Contains(item.Key) < 0) Items.Add(item); }

    /// <summary>Its place in the list; -1 when it isn't there.</summary>
    public int Contains(string key) => Items.FindIndex(item => item.Key == key);

    public AssetBundleMarkerItem? GetItemByIndex(int index) => index < Items.Count ? Items[index] : null;
    public void Merge(AssetBuildMarker? other) { foreach (var item in other?.Items ?? []) Insert(item); }

    /// <summary>Reads "key,mask;key,mask;". Parts that are none are passed over.</summary>
    public static AssetBuildMarker Parse(string content) {
        var marker = new AssetBuildMarker();
        foreach (string part in content.Split(';')) if (AssetBundleMarkerItem.Parse(part) is { } item) marker.Insert(item);
        return marker;
    }

    public override string ToString() => string.Join('\n', Items);
}
