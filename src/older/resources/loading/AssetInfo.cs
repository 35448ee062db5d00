using System.Collections;
using Engine;
using Engine.Assets;
using Engine.Scenes;
using Vexmoor.Base;
using ZkAsset;

namespace Vexmoor.ZkAsset;

/// <summary>A resource out of a bundle.</summary>
public sealed class AssetInfo(
    string resName, string path, LoadType loadType, RefInfoPriority priority, LoadGroupTag[]? groups, string slotKey)
    : ResourceInfo(path, loadType, priority, groups) {
    /// <summary>What is being done for it now.</summary>
    internal Operation? Loading;

    string m_slotKey = slotKey;
    int manifest;

    /// <summary>Its bundle and all that this one needs, as it was when it began to load: the language may change before they have come.</summary>
    internal IReadOnlyList<NeededBundle> Needed { get; private set; } = [];

    internal void FindNeeds() => (Needed, manifest) = (FindBundles(), ResourceManager.Instance.Manifests);

    List<NeededBundle> FindBundles() {
        var bundle = GetAssetBundleInfo();
        return [.. ResourceManager.Instance.GetDependBundleInfo(bundle.abName ?? "").Prepend(bundle).Select(static one => new NeededBundle(one))];
    }

    /// <summary>Another slot has it now, as with another language, or an update has brought other files for it. An open scene goes on as it is.</summary>
    internal bool IsOutdated(string slotKey) {
        if (GetLoaderType() == LoadType.Engine && asset != null) return false;
        if (!m_slotKey.Equals(slotKey, StringComparison.OrdinalIgnoreCase)) return true;
        if (manifest == ResourceManager.Instance.Manifests) return false;
        if (!FindBundles().Select(static one => one.File).SequenceEqual(Needed.Select(static one => one.File))) return true;
        manifest = ResourceManager.Instance.Manifests;
        return false;
    }

    public string GetAssetName() => resName;
    public string GetItemSlotKey() => m_slotKey;

    /// <summary>In another slot it is another thing, a picture of another language for example; and so it is after an update.</summary>
    public void SetItemSlotKey(string slotKey) {
        if (IsOutdated(slotKey)) Forget();
        (m_slotKey, HasFailed) = (slotKey, false);
    }

    /// <summary>A copy of the template with the next frame, which the callback gets with the number that was given.</summary>
    public void GetSceneNodeAsync(string name, int callBackID, Action<int, SceneObject> cAction) {
        if (asset is ObjectTemplate template) ResourceManager.Instance.Start(Copy(template, callBackID, cAction));
        else GS_Debug.LogError("Can not LoadFromAsset {0}", name);
    }

    static IEnumerator Copy(ObjectTemplate template, int callBackID, Action<int, SceneObject> cAction) {
        yield return null;
        if (template.Alive()) cAction.Tell(callBackID, template.Instantiate(GetHidden(), startInactive: true));
    }

    /// <summary>The bundle that has it; an empty one, and a line in the log, when no slot knows.</summary>
    public AssetBundleInfo GetAssetBundleInfo() {
        if (ResourceManager.Instance.GetSlotBySlotKey(m_slotKey) is AssetManifestSlot slot) {
            var kind = GetLoaderType() == LoadType.MMapFile ? LoadType.MMapFile : LoadType.AssetBundle;
            return new() { abName = slot.GetAbNameByPath(GetPath()), slotKey = m_slotKey, loadType = kind };
        }
        Log.Error("can not get AssetBundleInfo from " + GetPath());
        return default;
    }
}
