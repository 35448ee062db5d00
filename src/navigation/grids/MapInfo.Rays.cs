using System.Numerics;
using Vexmoor;

namespace Client.Navigation;

// Whether a skill, or a straight walk, gets from one place to another. Heights are numbers of layers.
public sealed unsafe partial class MapInfo {
    const int Walker = -1, MostLayers = 100;

    /// <summary>Over the ground and then, where the layers differ, up or down. The end comes back to where it got.</summary>
    public bool Ray(float beginX, float beginY, int beginLayer, ref float endX, ref float endY, int endLayer, int skillLevel) {
        if (beginLayer == endLayer) return RayHorizontal(beginX, beginY, beginLayer, ref endX, ref endY, skillLevel);
        var begin = GetGridNormalDataPtr(Pos2Index(beginX), Pos2Index(beginY), 0);
        var end = GetGridNormalDataPtr(Pos2Index(endX), Pos2Index(endY), 0);
        if (begin == null || end == null || begin->HeightCount >= 2 && end->HeightCount >= 2) return false;
        RayHorizontal(beginX, beginY, beginLayer, ref endX, ref endY, skillLevel);
        return RayVertical(beginX, beginY, beginLayer, endLayer, skillLevel);
    }

    /// <summary>In steps of a metre on one layer; the last one ends in the end's cell.</summary>
    public bool RayHorizontal(float beginX, float beginY, int height, ref float endX, ref float endY, int skillLevel) {
        Vector2 begin = new(beginX, beginY), end = new(endX, endY);
        var (from, to) = (CellOf(begin), CellOf(end));
        if (MeshYOf(from.X, from.Z, height) is not { } meshY || MeshYOf(to.X, to.Z, height) is not { } last) return false;
        if (skillLevel == Walker && !DynamicMapDataUtil.IsMeshYCanMove(meshY, last)) return false;
        if (!CanSkillPath(from.X, from.Z, height, skillLevel)) {
            (endX, endY) = (beginX, beginY);
            return false;
        }
        if (from == to) return true;
        var step = Vector2.Normalize(end - begin);
        float left = Vector2.Distance(begin, end);
        (endX, endY) = (beginX, beginY);
        for (var at = begin; ; at += step, left--) {
            if (left <= 0) at = end;
            var cell = CellOf(at);
            if (MeshYOf(cell.X, cell.Z, height) is not { } here || !CanSkillPath(cell.X, cell.Z, height, skillLevel)) return false;
            if (skillLevel == Walker && !DynamicMapDataUtil.IsMeshYCanMove(meshY, here)) return false;
            (endX, endY) = (at.X, at.Y);
            if (cell == to) return true;
        }
    }

    // The height to stand at on a layer of a cell; none where there is no such layer. It takes no record, which nobody would give back.
    int? MeshYOf(int x, int z, int height) {
        if ((uint)x >= ColumnCount || (uint)z >= RowCount || height < 0) return null;
        if (_grids != null) return _grids[x][z].GetMeshY();
        var cell = GetGridNormalDataPtr(x, z, height);
        if (cell == null) return null;
        return GridData.getReplacerMeshY?.Invoke(x, z, height) is { } covered and not DynamicMapDataConst.INVALID_MESH_Y ? covered : cell->MeshY;
    }

    (int X, int Z) CellOf(Vector2 place) => (Pos2Index(place.X), Pos2Index(place.Y));

    /// <summary>From layer to layer of one cell.</summary>
    public bool RayVertical(float x, float z, int startHeight, int targetHeight, int skillLevel) {
        var (column, row) = (Pos2Index(x), Pos2Index(z));
        if (!CanSkillPath(column, row, startHeight, skillLevel)) return false;
        int layer = startHeight, step = Math.Sign(targetHeight - startHeight);
        for (int steps = 0; layer != targetHeight; steps++) {
            if (steps == MostLayers) {
                GS_Debug.LogError("RayVertical 迭代次数过多! sceneName:{0}, x:{1}, z:{2}, startHeight:{3}, targetHeight:{4}, skillLevel:{5}",
                    SceneName, x, z, startHeight, targetHeight, skillLevel);
                return false;
            }
            layer += step;
            if (!CanSkillPath(column, row, layer, skillLevel)) return false;
        }
        return true;
    }

    public bool RayHorizontalMultilayer(
        float beginX, float beginY, int beginLayer, ref float endX, ref float endY, int endLayer, int skillLevel, bool isCheckMeshY) => false;
}
