/*
 * Works out which cells an area covers, whether one cell lies in it, and which of eight directions
 * leads from cell to cell. FindRangeCells clears kTempList, has AddSquare or AddRect fill it and
 * returns that same list, so a caller must read it before the next call. CheckCellValid collects
 * diagonal areas in a list of its own and leaves that result alone. The turning methods count on
 * the clockwise numbering of Direction.
 */
using Client.Scripts;

namespace RariDivorAvivad.Battle;

/// <summary>Which cells a skill reaches. The list that it gives is one for all: the next call changes it.</summary>
public static class SelectorHelper {
    /// <summary>
    /// A direction without an entry, such as 0, makes the lookup in MoveAndCreateNewCell throw.
    /// </summary>
    static readonly Dictionary<Direction, (int X, int Y)> DirectionOffset = new() {
        [Direction.Bottom] = (0, -1), [Direction.BottomLeft] = (-1, -1), [Direction.Left] = (-1, 0), [Direction.TopLeft] = (-1, 1),
        [Direction.Top] = (0, 1), [Direction.TopRight] = (1, 1), [Direction.Right] = (1, 0), [Direction.BottomRight] = (1, -1)
    };
    static readonly List<Cell> kTempList = new(64), checkedCells = [];

    public static void GenerateData() { }

    // ---- areas ----

    /// <summary>The cells of an area round a cell. Its height goes along the direction, its width across; "zFill" closes the gaps of a thin diagonal.</summary>
    public static List<Cell> FindRangeCellsLua(
        int x, int y, SelectorType selectorType, AnchorType anchorType, int width, int height, Direction direction, bool zFill) =>
        FindRangeCells(new(x, y), selectorType, anchorType, height, width, direction, zFill);

    /// <summary>Puts the cells of an area round a cell into a table, from 0 on; what it has beyond them stays.</summary>
    public static void FindRangeCellsLuaNoGC(
        LuaTable luaTable, int x, int y, SelectorType selectorType, AnchorType anchorType, int width, int height, Direction direction, bool zFill) {
        // Width and height change places here: FindRangeCells takes height first, and as both are
        // int the compiler wouldn't notice a swap.
        var cells = FindRangeCells(new(x, y), selectorType, anchorType, height, width, direction, zFill);
        for (int i = 0; i < cells.Count; i++) luaTable.Set(i, cells[i]);
    }

    public static List<Cell> FindRangeCells(
        Cell cell, SelectorType selectorType, AnchorType anchorType, int height, int width, Direction direction, bool zFill) {
        kTempList.Clear();
        // Quad and Circle use height alone as their side. An unknown type leaves the list empty.
        if (selectorType is SelectorType.Quad or SelectorType.Circle) AddSquare(cell, height, selectorType == SelectorType.Circle);
        else if (selectorType == SelectorType.Rect) AddRect(kTempList, cell, anchorType, height, width, direction, zFill);
        return kTempList;
    }

    static void AddSquare(Cell cell, int size, bool isRound) {
        // An even size reaches one cell further left and up: size 4 covers x from -2 to 1. The
        // round form compares squared distances: size 7 allows 16, so its corners, 9 + 9, drop
        // out.
        int half = size / 2, most = (half + 1) * (half + 1);
        for (int x = cell.x - half; x < cell.x - half + size; x++)
            for (int y = cell.y + half; y > cell.y + half - size; y--)
                if (!isRound || (cell.x - x) * (cell.x - x) + (cell.y - y) * (cell.y - y) <= most) kTempList.Add(new(x, y));
    }

    static void AddRect(List<Cell> cells, Cell start, AnchorType anchor, int height, int width, Direction forward, bool zFill) {
        Direction right = Get90Direction(forward), back = Get180Direction(forward), left = Get180Direction(right), fill = Get45Direction(back);
        // Moves start to the front right corner, seen along forward. With Bottom, Direction.Top,
        // height 2 and width 3, cell (0, 0) leads to (1, 1); the loops then cover x from 1 to -1
        // and y from 1 to 0.
        if (anchor == AnchorType.Bottom) MoveCell(ref start, forward, height - 1);
        if (anchor == AnchorType.Center) MoveCell(ref start, forward, height / 2);
        if (anchor is AnchorType.Top or AnchorType.Bottom or AnchorType.Center) MoveCell(ref start, right, width / 2);
        bool isDiagonal = (int)forward % 2 == 0;
        for (int i = 0; i < width; i++, MoveCell(ref start, left, 1))
            for (int k = 0; k < height; k++) {
                var cell = MoveAndCreateNewCell(start, back, k);
                cells.Add(cell);
                // Diagonal steps leave a hole in the middle of each four cells; the last row and
                // column have no such four.
                if (isDiagonal && i < width - 1 && k < height - 1) cells.Add(MoveAndCreateNewCell(cell, fill, 1));
            }
        if (width != 1 || !zFill || !isDiagonal || height < 1) return;
        // This is the front cell only because callers clear the list first. Every second cell gets
        // two side cells, in turn above and below or left and right: height 4 adds them at cells 2
        // and 4.
        var along = cells[0];
        for (int n = 1; n <= height; n++, MoveCell(ref along, back, 1)) {
            if (n % 4 == 0) cells.AddRange([MoveAndCreateNewCell(along, Direction.Left, 1), MoveAndCreateNewCell(along, Direction.Right, 1)]);
            if (n % 4 == 2) cells.AddRange([MoveAndCreateNewCell(along, Direction.Top, 1), MoveAndCreateNewCell(along, Direction.Bottom, 1)]);
        }
    }

    // ---- single cells ----

    public static bool CheckCellValidLua(
        int x, int z, int centerX, int centerZ, SelectorType selectorType, AnchorType anchorType, int height, int width, Direction direction, bool zFill) =>
        CheckCellValid(x, z, new(centerX, centerZ), selectorType, anchorType, height, width, direction, zFill);

    /// <summary>Whether a cell lies in an area. Height and width are those to each side here, unless the area lies diagonally.</summary>
    public static bool CheckCellValid(
        int x, int z, Cell cell, SelectorType selectorType, AnchorType anchorType, int height, int width, Direction direction, bool zFill) {
        if (selectorType is not (SelectorType.Quad or SelectorType.Circle or SelectorType.Rect)) return false;
        // A box round the cell, in which the anchor plays no part: width 2 and height 1 accept 5
        // by 3 cells.
        if (selectorType != SelectorType.Rect || (int)direction % 2 != 0) return Math.Abs(x - cell.x) <= width && Math.Abs(z - cell.y) <= height;
        checkedCells.Clear();
        AddRect(checkedCells, cell, anchorType, height, width, direction, zFill);
        return checkedCells.Exists(c => c.x == x && c.y == z);
    }

    // ---- directions ----

    /// <summary>Which of the eight leads best from one cell to another.</summary>
    public static Direction FindDirectionByPoint(int startX, int startY, int endX, int endY) {
        var (dx, dy) = (endX - startX, endY - startY);
        if (dx == 0 && dy == 0) return Direction.Bottom;
        // An exact double counts as straight only for y: (2, 1) gives TopRight, but (1, 2) gives
        // Top.
        if (Math.Abs(dx) > 2 * Math.Abs(dy)) return dx >= 0 ? Direction.Right : Direction.Left;
        if (Math.Abs(dy) >= 2 * Math.Abs(dx)) return dy >= 0 ? Direction.Top : Direction.Bottom;
        return dy >= 0 ? dx >= 0 ? Direction.TopRight : Direction.TopLeft : dx >= 0 ? Direction.BottomRight : Direction.BottomLeft;
    }

    public static Direction FindDirectionByPointLua(int startX, int startY, int endX, int endY) => FindDirectionByPoint(startX, startY, endX, endY);

    public static void MoveCell(ref Cell cell, Direction direction, int step) => cell = MoveAndCreateNewCell(cell, direction, step);

    public static Cell MoveAndCreateNewCell(Cell cell, Direction direction, int step) {
        var (x, y) = DirectionOffset[direction];
        return new(cell.x + step * x, cell.y + step * y);
    }

    /// <summary>So much further clockwise.</summary>
    public static Direction Get45Direction(Direction d) => (Direction)((int)d % 8 + 1);
    /// <summary>
    /// The remainder comes before the 1 is added, which keeps the result in 1 to 8: Right, 7, turns
    /// to Bottom, 1.
    /// </summary>
    public static Direction Get90Direction(Direction d) => (Direction)(((int)d + 1) % 8 + 1);
    public static Direction Get180Direction(Direction d) => (Direction)(((int)d + 3) % 8 + 1);
}
