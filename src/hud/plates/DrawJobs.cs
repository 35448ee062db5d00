/*
 * Turns the cells and texts of a helper into vertices, colours and texture coordinates, one index
 * at a time. HUDCellHelper._preDraw first settles which are seen and where their quads begin;
 * Execute then projects the anchor, scales the boxes and lets Quads write the corners. The ranges
 * of seen cells in the mesh don't overlap, so the indexes can run in any order.
 */
using System.Numerics;
using Engine.Maths;

namespace Client.Hud;

/// <summary>Writes the sprites of a helper's cells to its mesh.</summary>
public unsafe struct DrawCellParallel : IDrawJob {
    public Vector3* meshVertices, meshUvs;
    public Colour* meshColors;
    public DrawView view;
    public CellData* drawDatas;
    /// <summary>
    /// Can be less than the cells in use, as _preDraw stops where the mesh would run out of
    /// vertices.
    /// </summary>
    public int ExecuteCount;

    public readonly int Count => ExecuteCount;

    public readonly void Execute(int index) {
        // A reference, because the anchor is written back to the cell.
        ref var cell = ref drawDatas[index];
        // An unseen cell shares its primOffset with the next seen one, so writing it would spoil
        // that one's quads.
        if (!cell.isInScreen) return;
        cell.originUIOffset = view.ToCanvas(cell.targetPos) + cell.shift;
        float scale = cell.scale * view.ScaleAt(cell.targetPos);
        // Each quad has four vertices: with primOffset 3 the first one takes 12 to 15.
        for (int j = 0, v = 4 * cell.primOffset; j < cell.DrawCount; j++, v += 4) {
            Quads.Write(meshVertices + v, meshColors + v, cell.originUIOffset, cell.mPss.Pointer[j] * scale, cell.mColor.Pointer[j], cell.alpha);
            var uv = cell.mUvs.Pointer[j];
            (meshUvs[v], meshUvs[v + 1], meshUvs[v + 2], meshUvs[v + 3]) = (new(uv.X, uv.Y, 0), new(uv.X, uv.W, 0), new(uv.Z, uv.W, 0), new(uv.Z, uv.Y, 0));
        }
    }
}

/// <summary>Writes the letters of a helper's texts to its mesh.</summary>
public unsafe struct DrawWordParallel : IDrawJob {
    public Vector3* meshVertices, meshUvs;
    public Colour* meshColors;
    public DrawView view;
    public TextData* drawDatas;
    public int ExecuteCount;

    public readonly int Count => ExecuteCount;

    public readonly void Execute(int index) {
        ref var text = ref drawDatas[index];
        if (!text.isInScreen) return;
        float scale = text.scale * view.ScaleAt(text.targetPos);
        // The text's own offset grows with the scale; shift does not.
        text.originUIOffset = view.ToCanvas(text.targetPos) + text.shift + scale * new Vector2(text.kUIPosOffset.X, text.kUIPosOffset.Y);
        for (int j = 0, v = 4 * text.primOffset; j < text.DrawCount; j++, v += 4)
            Quads.Write(meshVertices + v, meshColors + v, text.originUIOffset, text.mPss.Pointer[j] * scale, text.mColors.Pointer[j], text.alpha);
        // Letters store four coordinates each, in the corner order of Quads.Write, so they are
        // copied as one block.
        new Span<Vector3>(text.mUvs.Pointer, 4 * text.DrawCount).CopyTo(new(meshUvs + 4 * text.primOffset, 4 * text.DrawCount));
    }
}

static unsafe class Quads {
    /// <summary>The four corners of a box around a place, all of one colour.</summary>
    public static void Write(Vector3* vertices, Colour* colours, Vector2 at, Vector4 box, Colour colour, float alpha) {
        // At (100, 50) a box of (-10, -5, 10, 5) becomes (90, 45, 110, 55).
        box += new Vector4(at, at.X, at.Y);
        (vertices[0], vertices[1], vertices[2], vertices[3]) = (new(box.X, box.Y, 0), new(box.X, box.W, 0), new(box.Z, box.W, 0), new(box.Z, box.Y, 0));
        // Fades only the copy passed in; the stored colour keeps its alpha.
        colour.A *= alpha;
        (colours[0], colours[1], colours[2], colours[3]) = (colour, colour, colour, colour);
    }
}
