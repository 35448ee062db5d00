using System.Numerics;
using Client.Base;
using Engine.Maths;
using static Vexmoor.DovelLib.GeoUtility;

namespace Vexmoor.DovelLib;

/// <summary>
/// Finds objects of the ground plane by place and tags, and tells which come into view. The plane has 2^depth cells a side;
/// an object is filed in every cell that its rectangle covers, one beyond the border in the nearest.
/// </summary>
public sealed class SceneObjectManager {
    sealed class _ObjectData : IObjectData {
        public long id { get; set; }
        public object? userData { get; set; }
        public int tags { get; set; }
        public bool visible { get; set; }
        public AABBRect aabb;
        public bool newVisible;                         // only within a Cull
    }

    struct _QuadTreeNode {
        public bool visible;
        public List<_ObjectData>? objectList;
    }

    /// <summary>Cells from start to end, both included.</summary>
    readonly record struct Range(int I0, int J0, int I1, int J1) {
        public static readonly Range Nothing = new(0, 0, -1, -1);
        public bool Has(int i, int j) => i >= I0 && i <= I1 && j >= J0 && j <= J1;
    }

    const int DeepestGrid = 12;                         // 16 million cells

    static readonly HashSet<_ObjectData> _tempObjectDatas = [];

    readonly int _depth;
    readonly _QuadTreeNode[,] _tree;
    readonly Dictionary<long, _ObjectData> _objectDatas = [];
    readonly HashSet<_ObjectData> moved = [];           // visible ones that changed cells since the last Cull, maybe out of its reach
    readonly Pool<_ObjectData> m_kObjectDataPool = new(static () => new());
    AABBRect _aabb;
    Vector2 _cellSize;
    Range visibleCells;

    public SceneObjectManager(Vector2 origin, float width, float height, int depth) {
        if (depth is < 1 or > DeepestGrid) throw new ArgumentOutOfRangeException(nameof(depth), depth, $"The index is 1 to {DeepestGrid} deep");
        _depth = depth;
        _tree = new _QuadTreeNode[Side, Side];
        Cover(origin, width, height);
    }

    /// <summary>Cells along one side.</summary>
    int Side => 1 << _depth;

    // ---- objects ----

    /// <summary>False for an id that is there already.</summary>
    public bool Add(long id, AABBRect aabb, int tags, object? userData = null) {
        if (_objectDatas.ContainsKey(id)) return false;
        var data = m_kObjectDataPool.Take();
        (data.id, data.aabb, data.tags, data.userData, data.visible) = (id, aabb, tags, userData, false);
        _objectDatas.Add(id, data);
        File(data, Covered(aabb), Range.Nothing);
        return true;
    }

    public bool Remove(long id) {
        if (!_objectDatas.Remove(id, out var data)) return false;
        TakeOut(data, Covered(data.aabb), Range.Nothing);
        moved.Remove(data);
        data.userData = null;
        m_kObjectDataPool.GiveBack(data);
        return true;
    }

    /// <summary>True when other cells hold it now.</summary>
    public bool Modify(long id, AABBRect aabb) {
        if (!_objectDatas.TryGetValue(id, out var data)) return false;
        Range old = Covered(data.aabb), now = Covered(aabb);
        data.aabb = aabb;
        if (old == now) return false;
        if (data.visible) moved.Add(data);
        TakeOut(data, old, now);
        File(data, now, old);
        return true;
    }

    /// <summary>Moves its corner; its size stays.</summary>
    public bool Modify(long id, Vector2 position) =>
        _objectDatas.TryGetValue(id, out var data) && Modify(id, data.aabb with { x = position.X, y = position.Y });

    /// <summary>True when it had other tags.</summary>
    public bool Modify(long id, int tags) {
        if (!_objectDatas.TryGetValue(id, out var data) || data.tags == tags) return false;
        data.tags = tags;
        return true;
    }

    /// <summary>Forgets all objects, and begins anew elsewhere.</summary>
    public void ClearAndMove(Vector2 origin, float width, float height) {
        foreach (ref var node in Cells) {
            node.visible = false;
            node.objectList?.Clear();
        }
        _objectDatas.Clear();
        moved.Clear();
        Cover(origin, width, height);
    }

    // ---- queries ----

    /// <summary>Adds everything that touches a rectangle and has fitting tags.</summary>
    public void Overlap(AABBRect aabb, int tags, TagsFilter filter, HashSet<IObjectData> retHitedObjects) {
        if (!_aabb.AABBTest(aabb)) return;
        var cells = Covered(aabb);
        for (int i = cells.I0; i <= cells.I1; i++)
            for (int j = cells.J0; j <= cells.J1; j++) {
                if (_tree[i, j].objectList is not { } list) continue;
                foreach (var data in list) if (_CheckTags(data.tags, tags, filter) && data.aabb.AABBTest(aabb)) retHitedObjects.Add(data);
            }
    }

    /// <summary>Adds what is filed in the cell under a point and has fitting tags.</summary>
    public void Shot(Vector2 p, int tags, TagsFilter filter, HashSet<IObjectData> retChangedObjects) {
        if (!_aabb.Contain(p) || _tree[Cell(p.X, _aabb.x, _cellSize.X), Cell(p.Y, _aabb.y, _cellSize.Y)].objectList is not { } list) return;
        foreach (var data in list) if (_CheckTags(data.tags, tags, filter)) retChangedObjects.Add(data);
    }

    /// <summary>Takes over which rectangles are in view, and adds every object that came into view or left it.</summary>
    public void Cull(List<AABBRect> aabbs, List<IObjectData>? retChangedObjects) {
        var last = visibleCells;
        for (int i = last.I0; i <= last.I1; i++) for (int j = last.J0; j <= last.J1; j++) _tree[i, j].visible = false;
        visibleCells = new(Side, Side, 0, 0);
        foreach (var view in aabbs) if (_aabb.AABBTest(view)) Show(Covered(view));
        Collect(last);
        Collect(visibleCells);
        foreach (var data in moved) _tempObjectDatas.Add(data);
        moved.Clear();
        foreach (var data in _tempObjectDatas) {
            bool isSeen = data.newVisible && data.aabb.AABBTestAny(aabbs);
            data.newVisible = false;
            if (data.visible == isSeen) continue;
            data.visible = isSeen;
            retChangedObjects?.Add(data);
        }
        _tempObjectDatas.Clear();
    }

    public bool IsVisible(long objID) => _objectDatas.TryGetValue(objID, out var data) && data.visible;

    /// <summary>The last <see cref="Cull"/> had the cell in view.</summary>
    public bool IsVisible(int i, int j) => _tree[i, j].visible;

    /// <summary>How many objects a cell holds.</summary>
    public int GetObjectCount(int i, int j) => _tree[i, j].objectList?.Count ?? 0;

    /// <summary>Shows the cells for a frame, on the ground of the world, with a box in each that holds something, the clearer the more.</summary>
    public void DebugDraw() {
        var size = new Vector3(_cellSize.X, 1, _cellSize.Y);
        for (int i = 0; i < Side; i++)
            for (int j = 0; j < Side; j++) {
                var box = new Bounds(new(_aabb.x + (i + 0.5f) * size.X, 0, _aabb.y + (j + 0.5f) * size.Z), size / 2);
                Engine.Graphics.DebugDraw.Box(box, new(1, 1, 1, 0.25f));
                int count = GetObjectCount(i, j);
                if (count > 0) Engine.Graphics.DebugDraw.Box(box with { Extents = box.Extents * 0.9f }, new(1, 0.7f, 0.35f, Math.Min(count * 0.1f, 1)));
            }
    }

    // ---- cells ----

    Span<_QuadTreeNode> Cells => System.Runtime.InteropServices.MemoryMarshal.CreateSpan(ref _tree[0, 0], _tree.Length);

    void Cover(Vector2 origin, float width, float height) {
        _aabb = new(origin.X, origin.Y, width, height);
        _cellSize = new(width / Side, height / Side);
        visibleCells = new(Side, Side, 0, 0);
    }

    Range Covered(AABBRect r) =>
        new(Cell(r.left, _aabb.x, _cellSize.X), Cell(r.bottom, _aabb.y, _cellSize.Y), Cell(r.right, _aabb.x, _cellSize.X), Cell(r.top, _aabb.y, _cellSize.Y));

    // What is no number lies in the first.
    int Cell(float at, float origin, float size) => Math.Clamp((int)MathF.Floor((at - origin) / size), 0, Side - 1);

    void File(_ObjectData data, Range cells, Range except) {
        for (int i = cells.I0; i <= cells.I1; i++)
            for (int j = cells.J0; j <= cells.J1; j++) {
                if (except.Has(i, j)) continue;
                ref var node = ref _tree[i, j];
                (node.objectList ??= new(1)).Add(data);
                data.visible |= node.visible;
            }
    }

    void TakeOut(_ObjectData data, Range cells, Range except) {
        for (int i = cells.I0; i <= cells.I1; i++) for (int j = cells.J0; j <= cells.J1; j++) if (!except.Has(i, j)) _tree[i, j].objectList!.Remove(data);
    }

    void Show(Range cells) {
        for (int i = cells.I0; i <= cells.I1; i++) for (int j = cells.J0; j <= cells.J1; j++) _tree[i, j].visible = true;
        var v = visibleCells;
        visibleCells = new(Math.Min(v.I0, cells.I0), Math.Min(v.J0, cells.J0), Math.Max(v.I1, cells.I1), Math.Max(v.J1, cells.J1));
    }

    void Collect(Range cells) {
        for (int i = cells.I0; i <= cells.I1; i++)
            for (int j = cells.J0; j <= cells.J1; j++) {
                ref var node = ref _tree[i, j];
                if (node.objectList is not { } list) continue;
                foreach (var data in list) {
                    _tempObjectDatas.Add(data);
                    data.newVisible |= node.visible;
                }
            }
    }

    static bool _CheckTags(int srcTags, int tarTags, TagsFilter filter) => filter switch {
        TagsFilter.Any => (srcTags & tarTags) != 0, TagsFilter.All => (srcTags & tarTags) == tarTags, TagsFilter.Exact => srcTags == tarTags, _ => false
    };
}
