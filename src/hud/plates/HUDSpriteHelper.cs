using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;

namespace Client.Hud;

/// <summary>Draws the sprites of one kind: bars, icons, frames.</summary>
public sealed unsafe class HUDSpriteHelper(string name) : HUDCellHelper<CellData>(name) {
    /// <summary>Gives somebody a cell; false when there is no room.</summary>
    public bool CreateSprite(BaseHUDComponent HUDComp, CellIndexRecorder cellDataIdx) => Create(HUDComp, cellDataIdx);
    public void RemoveSprite(CellIndexRecorder cellDataIdx) => Remove(cellDataIdx);
    public ref CellData GetCellData(int index) => ref At(index);

    /// <summary>Adds a sprite in its own size, around a point.</summary>
    public void SetSpriteCell(Sprite? sprite, int cellDataIdx, float offsetX, float offsetY, Colour color, bool bIsOverHead) {
        ref var cell = ref At(cellDataIdx);
        cell.bIsOverHead = bIsOverHead;
        if (!sprite.Alive()) return;
        var half = sprite.Area.Size / 2;
        cell.AddUV(sprite.InnerUV, new(offsetX - half.X, offsetY - half.Y, offsetX + half.X, offsetY + half.Y), color);
    }

    /// <summary>Adds a sprite that stretches between its borders.</summary>
    public static void SetSpriteCellBySpriteTypeData(SpriteTypeData? spriteTypeData, Vector3 position, Vector2 size,
        ref CellData cellData, bool isNoScale = false) =>
        SpriteQuads.Add(spriteTypeData, position, size, isNoScale, ref cellData);

    /// <summary>Empties a cell.</summary>
    public override void ResetCellUv(int cellIdx) {
        if (cellIdx < 0) MDebug.singleton.AddErrorLogF("HUD_Sprite_Helper.ResetCellUv 清空的序号错误 cellIdx={0}", cellIdx);
        else if (Has(cellIdx)) At(cellIdx).Init(cells[cellIdx].MAX_DRAW_COUNT);
    }

    /// <summary>Adds what there is to draw in this frame.</summary>
    public void OnDraw(ref DrawCellParallelHub hub, in DrawView view) {
        if (!_preDraw(view)) return;
        hub.AddJob(new() {
            meshVertices = m_kMeshVertices.Pointer, meshUvs = m_kMeshUvs.Pointer, meshColors = m_kMeshColors.Pointer,
            view = view, drawDatas = cells.Pointer, ExecuteCount = m_iCountOfJob
        });
    }

    protected override void Tell(BaseHUDComponent lost) => lost.TellLost();
}
