/*
 * Turns a loaded resource handle into objects that stand in the world, and later gives them back.
 * Create runs Place, which returns null or the reason it failed, and makes a loaded or a failed
 * slot from that. As a struct it is copied, and Dispose leaves its fields unchanged, so the holder
 * must empty its own slot; LevelStreamingSectorLoader does so before it calls Dispose.
 */
using Engine;
using Engine.Scenes;
using Vexmoor;

namespace Client.Stage;

/// <summary>The objects that one quality adds to a sector.</summary>
public struct SectorPrefab {
    /// <summary>Owns the objects.</summary>
    public IVexaResHandle? ResHandle;
    public LevelStreamingSector? Sector;
    public SceneObject? SectorSceneNode;
    public bool IsLoaded;
    /// <summary>What it was called when it came.</summary>
    public string? CreateLabel;
    /// <summary>It could not come, and isn't tried again.</summary>
    public bool IsFailed;

    /// <summary>
    /// A default slot is empty. A failed one is not, which keeps the loader from asking for it
    /// again.
    /// </summary>
    public readonly bool IsEmpty => !IsLoaded && !IsFailed;

    /// <summary>Puts the loaded objects into the world, in the light of that set.</summary>
    public static SectorPrefab Create(Transform streamRoot, IVexaResHandle? handle, int lightmapSet, string label) {
        // Declared out here so that the log can tell how far Place got, even when it threw.
        SceneObject? node = null;
        LevelStreamingSector? sector = null;
        string? fault;
        try {
            fault = Place();
        } catch (Exception e) {
            fault = $"exception during Create: {e.GetType().Name}: {e.Message}";
        }
        if (fault != null) StreamingLog.Log($"[WorldStream] SectorPrefab load FAILED {label} reason={fault}", LogLevel.Error);
        WSDiag.Create(label, handle, node != null, sector != null, fault == null ? "loaded" : "failed", fault);
        if (fault == null) return new() { ResHandle = handle, Sector = sector, SectorSceneNode = node, IsLoaded = true, CreateLabel = label };
        // The failed slot keeps no handle, so it is released here; a later Dispose of that slot
        // finds nothing to do and returns true.
        if (handle != null) WorldStreamTeardown.Step(handle.Dispose, label, "release failed-sector handle");
        return new() { CreateLabel = label, IsFailed = true };

        string? Place() {
            if (handle == null) return "ResourceHandleNull (path was not in the resource group: invalid path, or handle already moved)";
            if (handle.IsFailed) return "ResourceHandleFailed";
            node = handle.GetObject<SceneObject>();
            if (!node.Alive()) return "PrefabObjectMissing (handle loaded but no SceneNode)";
            node.Transform.SetParent(streamRoot);
            sector = node.Get<LevelStreamingSector>();
            if (sector == null) return "LevelStreamingSector component missing on the prefab";
            // Comes before OnLoad, so those who hear of the renderers there find their lightmap
            // places already set.
            sector.ApplyLightmapSet(lightmapSet);
            sector.OnLoad();
            return null;
        }
    }

    /// <summary>Gives the objects back. False when a step failed.</summary>
    public readonly bool Dispose(string label) {
        WSDiag.Dispose(label, CreateLabel, IsLoaded ? "loaded" : IsFailed ? "failed" : "empty", !Sector.Alive(), ResHandle != null);
        int failures = 0;
        // The sector tells its listeners while its objects still exist, because the handle owns
        // them. A failure here is counted but doesn't skip the release below.
        if (Sector.Alive()) failures += WorldStreamTeardown.Step(Sector.OnUnload, label, "Sector.OnUnload");
        if (ResHandle != null) failures += WorldStreamTeardown.Step(ResHandle.Dispose, label, "ResHandle.Dispose");
        return failures == 0;
    }
}
