using System.Runtime.InteropServices;

namespace TqSceneSpace;

// Pieces of ground: all that one gets to from each other step by step, with its bridges and what lies below them. Who knows them needs no search to
// learn that there is no way.
public sealed partial class SceneSpaceStatic {
    /// <summary>What has more pieces than numbers shares the last one.</summary>
    private const ushort MOST_PIECES = ushort.MaxValue;

    private Task<(CellLabels Lowest, Dictionary<int, ushort> Upper)>? pieces;

    /// <summary>Finds them beside all else, once the heights are in. Only who asks before that is over waits.</summary>
    public void BeginPieces() => pieces = Task.Run(FindPieces);

    /// <summary>The number of the piece that a layer of a cell belongs to; 0 for none.</summary>
    public int PieceOf(int x, int y, int layer) {
        if ((uint)layer >= (uint)GetLayerCount(x, y)) return 0;
        if (pieces == null) BeginPieces();
        (CellLabels lowest, Dictionary<int, ushort> upper) = pieces!.GetAwaiter().GetResult();
        return layer == 0 ? lowest[x + y * Width] : upper[(x + y * Width) * MAX_LAYER_COUNT + layer];
    }

    private (CellLabels Lowest, Dictionary<int, ushort> Upper) FindPieces() {
        ushort[] lowest = new ushort[Width * Height];
        Dictionary<int, ushort> upper = [];
        Queue<(int Cell, int HeightValue)> found = new();
        ushort piece = 0;
        for (int cell = 0; cell < lowest.Length; cell++) {
            ulong gridData = GetGridDataUnchecked(cell % Width, cell / Width);
            for (int layer = 0; layer < GetLayerCountOfGridData(gridData); layer++) {
                if (NumberOf(cell, layer) != 0) continue;
                if (piece < MOST_PIECES) piece++;
                Visit(cell, layer, gridData);
                while (found.TryDequeue(out (int Cell, int HeightValue) at)) {
                    int x = at.Cell % Width;
                    if (x > 0) Step(at.Cell - 1, at.HeightValue);
                    if (x + 1 < Width) Step(at.Cell + 1, at.HeightValue);
                    if (at.Cell >= Width) Step(at.Cell - Width, at.HeightValue);
                    if (at.Cell + Width < lowest.Length) Step(at.Cell + Width, at.HeightValue);
                }
            }
        }
        return (new CellLabels(lowest), upper);

        ref ushort NumberOf(int cell, int layer) {
            if (layer == 0) return ref lowest[cell];
            return ref CollectionsMarshal.GetValueRefOrAddDefault(upper, cell * MAX_LAYER_COUNT + layer, out _);
        }

        // The same layer that a walker would take.
        void Step(int cell, int heightValue) {
            ulong gridData = GetGridDataUnchecked(cell % Width, cell / Width);
            for (int layer = GetLayerCountOfGridData(gridData) - 1; layer >= 0; layer--) {
                if (Math.Abs(GetHeightNormalizeValueOfGridData(gridData, layer) - heightValue) > GridWalkLayerSelectorAnyRelativeWalkable.MAX_STEP) continue;
                if (NumberOf(cell, layer) == 0) Visit(cell, layer, gridData);
                return;
            }
        }

        void Visit(int cell, int layer, ulong gridData) {
            NumberOf(cell, layer) = piece;
            found.Enqueue((cell, GetHeightNormalizeValueOfGridData(gridData, layer)));
        }
    }
}
