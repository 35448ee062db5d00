/*
 * Collects flat things by uid and groups them by texture into batches of matrices and shader
 * vectors. Init and RegisterConfig must both have run before anything is accepted. The Register
 * methods then fill an entity piece by piece and mark the data dirty, and GetExtraRenderData
 * rebuilds the batches when something changed or the view differs. Entities and batches come from
 * object pools and go back there on removal or Release.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Stage;

/// <summary>Knows all flat things on the ground, in groups with one picture. <see cref="ExtraRenderFeature"/> draws each group at once.</summary>
public sealed partial class ExtraRender2DManager : Singleton<ExtraRender2DManager> {
    /// <summary>
    /// Counts things of all textures together. It is below MAX_BATCH_SIZE, so even 80 things with
    /// one texture fit into one batch of 128.
    /// </summary>
    public const int MAX_ENTITY_COUNT = 80;
    const int Slots = 3;

    /// <summary>
    /// The index is the slot: slot 0 goes to _ExtraArrayData1, slot 2 to _ExtraArrayData3.
    /// </summary>
    static readonly ValueName[] slotNames = ["_ExtraArrayData1", "_ExtraArrayData2", "_ExtraArrayData3"];

    readonly Comparison<ExtraRenderDataEntity> farFirst;
    readonly Dictionary<int, ExtraRenderConfig> m_kConfigs = [];
    readonly Dictionary<int, ExtraRenderDataEntity> m_kEntitys = [];
    /// <summary>
    /// The same entities as in m_kEntitys, in drawing order; both must gain and lose them together.
    /// </summary>
    readonly List<ExtraRenderDataEntity> m_kEntitiesSortedSet = [];
    readonly Dictionary<Texture, AtlasRenderBatch> m_kAtlasBatches = [];
    readonly List<Texture> m_kDeleteTextures = [];
    /// <summary>
    /// Working space, one array for each slot, which the batches fill in turn during a rebuild.
    /// </summary>
    readonly Vector4[][] m_kInsDataDict = [.. Enumerable.Range(0, Slots).Select(static _ => new Vector4[AtlasRenderBatch.MAX_BATCH_SIZE])];
    bool m_bIsInit, m_bDirty = true;
    Vector3 sortedFor;                                  // the view
    int laid;                                           // so far: of two at one depth the later one lies on top

    /// <summary>
    /// Reads sortedFor at the time of sorting, so the view has to be stored there before
    /// RebuildData runs.
    /// </summary>
    public ExtraRender2DManager() => farFirst = (a, b) => ViewOrder.Compare(a.m_kMatrix, a.number, b.m_kMatrix, b.number, sortedFor);

    /// <summary>One thing: its size, its colour, and its place in the picture.</summary>
    sealed partial class ExtraRenderDataEntity : IPool, IDisposable, IRenewed {
        public int number;
        public Matrix4 m_kMatrix;
        public readonly Vector4[] m_kDataArray = new Vector4[Slots];
        public Texture? m_kAtlasTexture;

        public partial void Renew();
        public void Revive() { }
        public void Dispose() => Renew();
    }

    /// <summary>All with one picture.</summary>
    internal sealed partial class AtlasRenderBatch : IPool, IDisposable, IRenewed {
        public const int MAX_BATCH_SIZE = 128;

        public Texture? m_kAtlasTexture;
        [Kept("only as many count as are new")] public readonly Matrix4[] m_kMatrixs = new Matrix4[MAX_BATCH_SIZE];
        [Kept("set for each draw")] public readonly ShaderValues m_kBlock = new();
        /// <summary>
        /// Matrices from this index on are left over from earlier rebuilds and don't belong to the
        /// batch.
        /// </summary>
        public int m_iCount;

        public partial void Renew();
        public void Revive() { }
        public void Dispose() => Renew();
    }

    /// <summary>What is drawn in this frame.</summary>
    internal sealed class ExtraRenderConfig {
        public readonly List<AtlasRenderBatch> m_kAtlasBatches = [];
    }

    public override bool Init() {
        (m_bIsInit, m_bDirty) = (true, false);
        return true;
    }

    /// <summary>
    /// Makes keys 0 and 1; a second call keeps what is there. Things themselves are taken under key
    /// 0 alone.
    /// </summary>
    public void RegisterConfig() { for (int key = 0; key < 2; key++) m_kConfigs.TryAdd(key, new()); }

    public bool IsValid() => m_bIsInit && m_kConfigs.Count > 0;

    public bool IsShowSuccess(int uid) => IsValid() && m_kEntitys.ContainsKey(uid);

    /// <summary>
    /// The first Register of a uid, whichever overload it is, makes the entity, so they may come in
    /// any order. Without a texture it is in no batch.
    /// </summary>
    public void Register(int uid, int key, Matrix4 matrix) { if (Entity(uid, key) is { } entity) entity.m_kMatrix = matrix; }

    /// <summary>Slot 0 the size, 1 the colour, 2 the place in the picture.</summary>
    public void Register(int uid, int key, int slot, Vector4 data) {
        if (slot is >= 0 and < Slots && Entity(uid, key) is { } entity) entity.m_kDataArray[slot] = data;
    }

    public void Register(int uid, int key, Sprite? sprite) {
        // Takes just the texture from the sprite; the place within it comes through slot 2.
        if (key != 0) GS_Debug.LogError("part key is invalid");
        else if (!IsValid() || !sprite.Alive()) GS_Debug.LogError("sprite is invalid");
        else if (sprite.Texture is { } atlas && Entity(uid, key, "Entitys number is out of max num : {0}") is { } entity) entity.m_kAtlasTexture = atlas;
    }

    public void UnRegister(int key, int uid) {
        if (!m_kEntitys.Remove(uid, out var entity)) return;
        // The entity must leave both collections before it goes to the pool, or a reused one would
        // still be drawn under its old uid.
        m_kEntitiesSortedSet.Remove(entity);
        HObjectPool<ExtraRenderDataEntity>.Push(entity);
        m_bDirty = true;
    }

    /// <summary>The groups to draw for whoever looks that way; none before the start.</summary>
    internal ExtraRenderConfig? GetExtraRenderData(int key, Vector3 view) {
        if (!IsValid()) return null;
        // Batches hold one order at a time, so callers with different views that take turns cause
        // a rebuild at each change.
        if (m_bDirty || view != sortedFor) {
            sortedFor = view;
            RebuildData();
        }
        var config = m_kConfigs[key];
        // The same list is refilled at each call for a key, so a result is good until the next
        // call or Release.
        config.m_kAtlasBatches.Clear();
        foreach (var batch in m_kAtlasBatches.Values) if (batch.m_iCount > 0) config.m_kAtlasBatches.Add(batch);
        return config;
    }

    public void Release() {
        if (!m_bIsInit) return;
        foreach (var batch in m_kAtlasBatches.Values) HObjectPool<AtlasRenderBatch>.Push(batch);
        foreach (var entity in m_kEntitiesSortedSet) HObjectPool<ExtraRenderDataEntity>.Push(entity);
        m_kAtlasBatches.Clear();
        m_kConfigs.Clear();
        m_kEntitys.Clear();
        m_kEntitiesSortedSet.Clear();
        // From here on IsValid is false; a new start needs Init and RegisterConfig again, as the
        // configs are gone too.
        m_bIsInit = false;
    }

    /// <summary>
    /// Finds the entity of a uid or makes it. Null comes back for another key than 0, before the
    /// start, or when full: with 80 known, an 81st uid is refused while the 80 can still be
    /// changed.
    /// </summary>
    ExtraRenderDataEntity? Entity(int uid, int key, string refusal = "超过上限不让创建") {
        if (key != 0 || !IsValid()) return null;
        if (!m_kEntitys.TryGetValue(uid, out var entity)) {
            if (m_kEntitys.Count >= MAX_ENTITY_COUNT) {
                GS_Debug.LogError(refusal, MAX_ENTITY_COUNT);
                return null;
            }
            m_kEntitys.Add(uid, entity = HObjectPool<ExtraRenderDataEntity>.Pop());
            // Grows with each new entity and isn't set back by Release; it breaks ties in the
            // sorting. A uid that is removed and registered again gets a higher number.
            entity.number = ++laid;
            m_kEntitiesSortedSet.Add(entity);
        }
        m_bDirty = true;
        return entity;
    }

    void RebuildData() {
        m_bDirty = false;
        m_kEntitiesSortedSet.Sort(farFirst);
        // Batches outlive a rebuild, so their arrays are used again; just the counts start anew.
        foreach (var batch in m_kAtlasBatches.Values) batch.m_iCount = 0;
        foreach (var entity in m_kEntitiesSortedSet) {
            // Things whose texture is missing or gone make no batch.
            if (!entity.m_kAtlasTexture.Alive() || m_kAtlasBatches.ContainsKey(entity.m_kAtlasTexture)) continue;
            var made = HObjectPool<AtlasRenderBatch>.Pop();
            made.m_kAtlasTexture = entity.m_kAtlasTexture;
            m_kAtlasBatches.Add(entity.m_kAtlasTexture, made);
        }
        foreach (var (atlas, batch) in m_kAtlasBatches) {
            // Going through the sorted list for each texture keeps the drawing order within a
            // batch. Three textures and 80 things make 240 steps.
            foreach (var entity in m_kEntitiesSortedSet) {
                if (entity.m_kAtlasTexture != atlas || batch.m_iCount == AtlasRenderBatch.MAX_BATCH_SIZE) continue;
                batch.m_kMatrixs[batch.m_iCount] = entity.m_kMatrix;
                for (int slot = 0; slot < Slots; slot++) m_kInsDataDict[slot][batch.m_iCount] = entity.m_kDataArray[slot];
                batch.m_iCount++;
            }
            // The slot arrays are overwritten by the next batch, so they are handed over here,
            // inside the loop. They go in whole; entries from m_iCount on may come from another
            // batch.
            if (batch.m_iCount == 0) m_kDeleteTextures.Add(atlas);
            else for (int slot = 0; slot < Slots; slot++) batch.m_kBlock.SetVectors(slotNames[slot], m_kInsDataDict[slot]);
        }
        // Textures that nothing uses any more lose their batch here, after the loop over the map
        // has ended.
        foreach (var atlas in m_kDeleteTextures) if (m_kAtlasBatches.Remove(atlas, out var empty)) HObjectPool<AtlasRenderBatch>.Push(empty);
        m_kDeleteTextures.Clear();
        if (m_kAtlasBatches.Count > 10) GS_Debug.LogWarning("ExtraRenderFeature: {0} atlas groups, DrawCall count may be high.", m_kAtlasBatches.Count);
    }
}
