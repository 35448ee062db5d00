using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Stage;

/// <summary>
/// Draws people by the thousand as flat pictures that are put together of parts: a body, clothes, a head. Only changes are sent; the graphics card
/// lets them move and turns them to the camera.
/// </summary>
public sealed class CharacterGpuManager : Singleton<CharacterGpuManager> {
    static readonly ValueName parentAnchor = "_DataParentAnchor";
    static readonly Comparison<CharacterData> _compareCharacter = static (a, b) => ViewOrder.Compare(a.matrix, a.place, b.matrix, b.place, -Vector3.UnitZ);

    /// <summary>Metres from where somebody stands: nobody's pictures reach farther.</summary>
    internal const float Reach = 4;

    readonly Dictionary<int, CharacterData> _entities = [];
    readonly List<CharacterData> _entitiesSortedSet = [];
    readonly Texture2DRenderData[] _dataDict = new Texture2DRenderData[CharacterData.Parts];
    readonly Config[] _configs = new Config[CharacterData.Parts];
    CharacterData[] handedOver = [], handedOverBefore = [];
    bool _dirty, _initialized, _needWaitJob;
    int lateFrame = -1;                                 // it waits once a frame

    /// <summary>How one part is drawn, and its draws: one for each group of sheets.</summary>
    sealed class Config {
        public Mesh? Mesh;
        public Material? Material;
        public Texture? Anchors;
        public readonly List<CharacterGpuConfigIndex> List = [];
    }

    /// <summary>What is to be drawn is put together beside the main thread.</summary>
    public bool AsyncState { get; set; } = true;

    /// <summary>How many there are.</summary>
    public int EntityCount => _entities.Count;

    /// <summary>All of them stand in it.</summary>
    internal Bounds Box { get; private set; }

    public override bool Init() {
        if (_initialized) return true;
        for (int part = 0; part < CharacterData.Parts; part++) (_dataDict[part], _configs[part]) = (new(), new());
        GpuWorkerSwitcher.Init();
        RD_Utils.SendAllAgain();
        return _initialized = true;
    }

    public override void Uninit() {
        if (!_initialized) return;
        Settle();
        GpuWorkerSwitcher.UnInit();
        foreach (var character in _entitiesSortedSet) HObjectPool<CharacterData>.Push(character);
        _entities.Clear();
        _entitiesSortedSet.Clear();
        foreach (var config in _configs) foreach (var batch in config.List) batch.Release();
        foreach (var sheets in _dataDict) sheets.Release();
        _initialized = _dirty = false;
    }

    /// <summary>How a part is drawn. The shader of the material gets its sheets, and the anchors of the part that it sits on.</summary>
    public void RegConfig(int partType, Mesh? mesh, Material? material, Texture? anchorTexture = null) {
        if (!_initialized || (uint)partType >= CharacterData.Parts) return;
        var config = _configs[partType];
        (config.Mesh, config.Material, config.Anchors) = (mesh, material, anchorTexture);
    }

    // ---- who is there ----

    public void RegInfo(int uid, Matrix4 matrix) {
        if (!Move(uid, matrix) && Entity(uid) is { } character) character.matrix = matrix;
        Box = With(Box, matrix);
    }

    static Bounds With(Bounds box, in Matrix4 matrix) {
        var own = new Bounds(matrix.C3.AsVector3(), new(Reach * matrix.C1.AsVector3().Length()));
        if (box.Extents == default) return own;
        box.Include(own);
        return box;
    }

    // Most changes are steps of a few among thousands: only their places are written anew.
    bool Move(int uid, in Matrix4 matrix) {
        if (_dirty || _needWaitJob || !AsyncState || !_entities.TryGetValue(uid, out var character)) return false;
        character.matrix = matrix;
        for (int part = 0; part < CharacterData.Parts; part++) {
            if (character.refTextureDict[part] == null) continue;
            int group = Texture2DRenderData.GroupOf(character, part);
            if (group >= _configs[part].List.Count || !_configs[part].List[group].Move(character)) return false;
        }
        return true;
    }

    /// <summary>The sheet of a part. It goes with the last who has it.</summary>
    public void RegInfo(int uid, int partType, string? textureKey, Texture? facade, Texture? animation) {
        if ((uint)partType >= CharacterData.Parts) GS_Debug.LogError("typeKey 数据非法");
        else if (!string.IsNullOrEmpty(textureKey) && _initialized) {
            Settle();
            int id = _dataDict[partType].RefTexture(textureKey, facade, animation);
            if (id < 0) {
                GS_Debug.LogError("分配 TextureId 失败");
                return;
            }
            var character = Entity(uid)!;
            _dataDict[partType].UnRefTexture(character.refTextureDict[partType]);
            character.refTextureDict[partType] = textureKey;
            character.dataDict[partType * CharacterData.Vectors].X = id;
        }
    }

    /// <summary>
    /// Key 0: pictures a second, what it does, where it looks; 1: first picture, how many, how many there are in all, anchor;
    /// 2: colour; 3: width and height.
    /// </summary>
    public void RegInfo(int uid, int partType, int dataKey, Vector4 data) {
        if ((uint)partType >= CharacterData.Parts) GS_Debug.LogError("typeKey 数据非法");
        else if ((uint)dataKey >= CharacterData.Vectors) GS_Debug.LogError("dataKey 数据非法");
        else if (Entity(uid) is { } character) {
            ref var stored = ref character.dataDict[partType * CharacterData.Vectors + dataKey];
            stored = dataKey == 0 ? data with { X = stored.X } : data;
        }
    }

    public void UnRegInfo(int uid) {
        if (!_entities.ContainsKey(uid)) return;
        Settle();
        _entities.Remove(uid, out var character);
        int place = character!.place;
        (_entitiesSortedSet[place], _entitiesSortedSet[^1].place) = (_entitiesSortedSet[^1], place);
        _entitiesSortedSet.RemoveAt(_entitiesSortedSet.Count - 1);
        for (int part = 0; part < CharacterData.Parts; part++) _dataDict[part].UnRefTexture(character.refTextureDict[part]);
        HObjectPool<CharacterData>.Push(character);
        _dirty = true;
    }

    CharacterData? Entity(int uid) {
        if (!_initialized) return null;
        Settle();
        if (!_entities.TryGetValue(uid, out var character)) {
            _entities.Add(uid, character = HObjectPool<CharacterData>.Pop());
            character.place = _entitiesSortedSet.Count;
            _entitiesSortedSet.Add(character);
        }
        _dirty = true;
        return character;
    }

    // The worker reads them until it is done. Whoever changes them before that doesn't wait for it: what it brings then isn't used.
    void Settle() {
        if (!_needWaitJob) return;
        WaitAll(0);
        if (!_needWaitJob) return;
        (_needWaitJob, _dirty) = (false, true);
        (handedOver, handedOverBefore) = (handedOverBefore, handedOver);
        foreach (var config in _configs) foreach (var batch in config.List) batch.Abandon();
    }

    // ---- putting together what is drawn ----

    /// <summary>After all changes of a frame.</summary>
    public void RefreshData() { if (AsyncState) ReBuildDataAsync(); }

    public void ReBuildDataAsync() {
        if (!_initialized || !_dirty) return;
        Settle();
        _dirty = false;
        AllocateBatches();
        if (!GpuWorkerSwitcher.WaitFinish(0)) {         // on a busy machine nobody would be seen to move
            Collect();
            return;
        }
        _needWaitJob = true;
        var characters = HandOver();
        foreach (var config in _configs) foreach (var batch in config.List) GpuWorkerSwitcher.PostWorker(batch.Rebuild(characters));
        GpuWorkerSwitcher.SetFinish();
    }

    /// <summary>A list of its own for whoever collects, since this one goes on changing.</summary>
    ArraySegment<CharacterData> HandOver() {
        int count = _entitiesSortedSet.Count;
        if (handedOver.Length < count) handedOver = new CharacterData[count * 2];
        _entitiesSortedSet.CopyTo(handedOver);
        Box = default;
        foreach (var character in _entitiesSortedSet) Box = With(Box, character.matrix);
        return new(handedOver, 0, count);
    }

    void Collect() {
        var characters = HandOver();
        foreach (var config in _configs) foreach (var batch in config.List) batch.Rebuild(characters)();
        ApplyBatch();
    }

    /// <summary>Takes over what the worker has done. If it is late, the picture of before is drawn once more.</summary>
    public void WaitRebuild() {
        if (!AsyncState || !_needWaitJob || lateFrame == Time.Frame) return;
        WaitAll(GpuWorkerSwitcher.LongestWait);
        if (_needWaitJob) lateFrame = Time.Frame;
    }

    void WaitAll(float seconds) {
        if (!_needWaitJob || !GpuWorkerSwitcher.WaitFinish(seconds)) return;
        _needWaitJob = false;
        ApplyBatch();
    }

    void RebuildData() {
        _dirty = false;
        AllocateBatches();
        _entitiesSortedSet.Sort(_compareCharacter);
        for (int i = 0; i < _entitiesSortedSet.Count; i++) _entitiesSortedSet[i].place = i;
        Collect();
    }

    void ApplyBatch() { for (int part = 0; part < CharacterData.Parts; part++) foreach (var batch in _configs[part].List) batch.Apply(_dataDict[part]); }

    void AllocateBatches() {
        for (int part = 0; part < CharacterData.Parts; part++) {
            var config = _configs[part];
            while (config.List.Count < _dataDict[part].GroupCount && config.Mesh.Alive() && config.Material.Alive()) {
                var own = config.Material.Copy();
                if (config.Anchors.Alive()) own.SetTexture(parentAnchor, config.Anchors);
                config.List.Add(new(part, config.List.Count, config.Mesh, own));
            }
        }
    }

    /// <summary>The draws of a part; none before the start.</summary>
    internal List<CharacterGpuConfigIndex>? InitCharacterGpuRenderInfo(int partType) {
        if (!_initialized) return null;
        if (AsyncState) WaitRebuild();
        else {
            Settle();
            if (_dirty) RebuildData();
        }
        if (!_needWaitJob) foreach (var batch in _configs[partType].List) batch.SendMoved();
        return _configs[partType].List;
    }
}
