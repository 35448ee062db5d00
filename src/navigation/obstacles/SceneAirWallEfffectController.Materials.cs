/*
 * Loads wall materials by number and puts them on the renderers of the obstacles shown. Loading
 * takes time, so a wall wears the usual material until its own has come; the load callbacks then
 * run UpdateAllReplacerMat, which goes over the walls again. Each obstacle keeps its wanted number
 * in m_iMatId, so a wall that is built anew gets its look back the same way. ClearAllMat lets go
 * of the numbered materials and leaves the usual one.
 */
using Client.Content;
using Engine;
using Engine.Graphics;
using Vexmoor;
using static Client.Navigation.PF_AStar;

namespace Client.Navigation;

// What walls look like. 0 is the usual material.
public sealed partial class SceneAirWallEfffectController {
    readonly Dictionary<int, Material> m_kMatDict = [];
    /// <summary>
    /// Filled when a load is asked for and kept when it fails, so SetReplacerRenderGoMat logs a
    /// missing material only for numbers that nobody asked for.
    /// </summary>
    readonly Dictionary<int, long> m_kMatObjectIdDict = [];
    readonly List<long> repeatedRequests = [];          // for a number that had one already
    Material? m_kDefaultMat;
    ResHandle? defaultHandle;

    public void SetDefaultMaterial(string defaultAssetName) {
        var before = defaultHandle;
        defaultHandle = NewResourceManager.Instance.AsyncLoadAsset(defaultAssetName, handle => {
            m_kDefaultMat = handle.GetAsset<Material>();
            UpdateAllReplacerMat();
        });
        before?.Dispose();
    }

    /// <summary>Loads a material under a number, and says when it is there.</summary>
    public void SetMaterial(int matIndex, string matAssetName, Action<int>? callback) {
        if (m_kMatDict.ContainsKey(matIndex)) {
            callback.Tell(matIndex);
            return;
        }
        // Only a finished load stops a second one: a number asked for twice in a row loads twice,
        // and the first material to come stays. The callback is told after a failed load too.
        var request = NewResourceManager.Instance.AsyncLoadAsset(matAssetName, handle => {
            if (handle.GetAsset<Material>() is { } material) {
                m_kMatDict.TryAdd(matIndex, material);
                UpdateAllReplacerMat();
            } else GS_Debug.LogError("SetMaterial mat is null! matAssetName:" + matAssetName);
            callback.Tell(matIndex);
        });
        if (!m_kMatObjectIdDict.TryAdd(matIndex, request.HandleId)) repeatedRequests.Add(request.HandleId);
    }

    public void ClearAllMat() {
        foreach (long handle in m_kMatObjectIdDict.Values.Concat(repeatedRequests)) NewResourceManager.Instance.DisposeHandle(handle);
        repeatedRequests.Clear();
        m_kMatDict.Clear();
        m_kMatObjectIdDict.Clear();
    }

    /// <summary>Gives a shown obstacle another look, for as long as it is shown.</summary>
    public void SetReplacerMatById(GridReplacer? gridReplacer, int matId) {
        if (gridReplacer == null) GS_Debug.LogError("SetReplacerMatId gridReplacer is null");
        else if (m_kAllGridReplacers.GetValueOrDefault(gridReplacer.m_usId) == gridReplacer) {
            SetReplacerRenderGoMat(gridReplacer, matId);
            gridReplacer.m_iMatId = matId;
        }
    }

    public void SetReplacerRenderGoMat(GridReplacer gridReplacer, int matId) {
        if (!m_kReplacerToRenderGos.TryGetValue(gridReplacer.m_usId, out var wall))
            GS_Debug.LogError("SetReplacerMatById go is null! id:{0}", gridReplacer.m_usId);
        else if (wall.Get<MeshRenderer>() is not { } look) GS_Debug.LogError("SetReplacerMatById renderer is null!");
        else {
            // 0 gives the usual material even if one was loaded under 0.
            bool isThere = m_kMatDict.TryGetValue(matId, out var material) && matId != 0;
            look.Material = isThere ? material : m_kDefaultMat;
            if (!isThere && matId != 0 && !m_kMatObjectIdDict.ContainsKey(matId)) GS_Debug.LogError("SetReplacerMatId mat is null! matId:{0}", matId);
        }
    }

    /// <summary>
    /// Obstacles of one group share a renderer, so the last of them in this loop decides its look.
    /// </summary>
    public void UpdateAllReplacerMat() { foreach (var replacer in m_kAllGridReplacers.Values) SetReplacerRenderGoMat(replacer, replacer.m_iMatId); }
}
