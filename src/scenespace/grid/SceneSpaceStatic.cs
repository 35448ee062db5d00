namespace TqSceneSpace;

/// <summary>
/// The walk grid of a scene: one word for each cell of one square metre, with up to three heights to walk on.
/// It is filled once and then only read.
/// </summary>
/// <remarks>
/// A cell's word: the number of walkable layers in bits 0 to 3, their height values in three slots of 15 bits from bit 4 on,
/// the lowest first, and the grid level in bits 49 to 56. A cell without layers keeps the height of its surface in the first slot.
/// </remarks>
public sealed partial class SceneSpaceStatic {
    public const float HEIGHT_BASE = -500f;
    public const float HEIGHT_PRECISE = 0.05f;
    public const float HEIGHT_PRECISE_INV = 20f;
    public const float MAX_HEIGHT = 1138.35f;
    public const int MAX_HEIGHT_NORMALIZE_VALUE = 32767;

    public const int MAX_LAYER_COUNT = 3;
    public const ulong LAYER_COUNT_MASK = 0xF;
    public const int LAYER_COUNT_BITS_NUM = 4;
    public const int HEIGHT_NORMALIZE_VALUE_BITS_NUM = 15;
    public const ulong HEIGHT_NORMALIZE_VALUE_MASK = 0x7FFF;
    public const int GRID_LEVEL_OFFSET = 49;
    public const ulong GRID_LEVEL_MASK = 0xFF;
    public const int MIN_GRID_LEVEL = 0;
    public const int MAX_GRID_LEVEL = 255;
    public const int MIN_BLOCK_LEVEL = 0;
    public const int MAX_BLOCK_LEVEL = 255;
    public const int TOTAL_BITS_NUM = 64;

    /// <summary>The pass level below every grid level.</summary>
    public const int INVALID_PASS_LEVEL = -1;

    /// <summary>How many height values a layer may lie above or below a walker: 2 m.</summary>
    internal const int WALK_TOLERANCE = 40;

    private const ulong SLOTS_MASK = (1UL << GRID_LEVEL_OFFSET) - 1 & ~LAYER_COUNT_MASK;

    private ulong[] m_kGrids;                           // empty once it is packed
    private ushort[] cells = [];                      // then the place of each cell's word
    private ulong[] words = [];

    public SceneSpaceStatic(int width, int height, string mapPath) {
        Width = width;
        Height = height;
        MapPath = mapPath;
        MinSpaceHeight = float.MinValue;
        m_kGrids = new ulong[(long)width * height];
    }

    public int Width { get; set; }
    public int Height { get; set; }

    /// <summary>The lowest height that something may pass at.</summary>
    public float MinSpaceHeight { get; set; }

    /// <summary>The file that the grid came from.</summary>
    public string MapPath { get; set; }

    /// <summary>
    /// Adds a height to a cell. Walkable heights may come in any order; the height of a surface that nobody can walk on
    /// must come before them, and gives way to the first of them.
    /// </summary>
    public bool AddHeight(int x, int y, float height, bool bWalkable) {
        if (!IsInside(x, y)) {
            SpaceLog.Error($"Coordinates ({x}, {y}) are out of bounds.");
            return false;
        }
        if (!(height >= HEIGHT_BASE && height <= MAX_HEIGHT)) {
            SpaceLog.Error($"Coordinates ({x}, {y}) height value {height} is out of range.");
            return false;
        }

        ref ulong gridData = ref WritableCell(x, y);
        int heightValue = SpaceCommon.HeightToNormalizeValue(height);
        if (gridData == 0) {                            // so nearly all of them come
            gridData = (ulong)heightValue << LAYER_COUNT_BITS_NUM | (bWalkable ? 1u : 0u);
            return true;
        }
        if (bWalkable) return AddLayer(ref gridData, heightValue);

        if (GetLayerCountOfGridData(gridData) > 0) {
            SpaceLog.Error("Cannot add non-walkable height to a grid with existing layers.");
            return false;
        }
        gridData = gridData & ~SLOTS_MASK | (ulong)heightValue << LAYER_COUNT_BITS_NUM;
        return true;
    }

    public void SetGridLevel(int x, int y, int level) {
        if (!IsInside(x, y)) throw new ArgumentOutOfRangeException(null, $"Coordinates ({x}, {y}) are out of bounds.");
        ref ulong gridData = ref WritableCell(x, y);
        ulong clamped = (ulong)Math.Clamp(level, MIN_GRID_LEVEL, MAX_GRID_LEVEL);
        gridData = gridData & ~(GRID_LEVEL_MASK << GRID_LEVEL_OFFSET) | clamped << GRID_LEVEL_OFFSET;
    }

    /// <summary>The cell's word, or 0 outside the grid.</summary>
    public ulong GetGridDataSafe(int x, int y) => IsInside(x, y) ? GetGridDataUnchecked(x, y) : 0;

    public ulong GetGridData(int x, int y) => GetGridDataSafe(x, y);

    /// <summary>The cell's word; the caller answers for the cell lying inside the grid.</summary>
    public ulong GetGridDataUnchecked(int x, int y) {
        ushort[] cells = this.cells;
        return cells.Length > 0 ? words[cells[x + y * Width]] : m_kGrids[x + y * Width];
    }

    /// <summary>
    /// After it was filled: keeps each word that occurs once, and two bytes for each cell. A map of millions of cells has thousands of words.
    /// A map with more than that stays as it is, and whoever changes a cell later has all words spread out again.
    /// </summary>
    public void Pack() {
        const int most = ushort.MaxValue + 1, room = most * 2;
        if (m_kGrids.Length < room) return;             // nothing to gain
        ushort[] cells = new ushort[m_kGrids.Length], placeOf = new ushort[room];
        ulong[] known = new ulong[room];                // found by their hash; the word 0 is always the first
        List<ulong> words = [0];
        ulong last = 0;
        ushort place = 0;
        for (int i = 0; i < cells.Length; i++) {
            ulong word = m_kGrids[i];
            if (word != last) {
                uint at = (uint)(word * 0x9E3779B97F4A7C15 >> 47);
                while (known[at] != word && known[at] != 0) at = at + 1 & room - 1;
                if (word != 0 && known[at] == 0) {
                    if (words.Count == most) return;
                    (known[at], placeOf[at]) = (word, (ushort)words.Count);
                    words.Add(word);
                }
                (last, place) = (word, word == 0 ? (ushort)0 : placeOf[at]);
            }
            cells[i] = place;
        }
        (this.words, this.cells, m_kGrids) = ([.. words], cells, []);
    }

    private ref ulong WritableCell(int x, int y) {
        if (cells.Length > 0) {
            ulong[] all = new ulong[cells.Length];
            for (int i = 0; i < all.Length; i++) all[i] = words[cells[i]];
            (m_kGrids, cells) = (all, []);       // a job that is reading still finds the words
        }
        return ref m_kGrids[x + y * Width];
    }

    public int GetLayerCount(int x, int y) => GetLayerCountOfGridData(GetGridDataSafe(x, y));
    public bool HasAnyWalkable(int x, int y) => GetLayerCount(x, y) != 0;
    public int GetGridLevel(int x, int y) => GetGridLevelOfGridData(GetGridDataSafe(x, y));

    /// <summary>The height value of a layer, the lowest being 0; 0 when the cell has no such layer.</summary>
    public int GetHeightNormalizeValue(int x, int y, int layer) {
        ulong gridData = GetGridDataSafe(x, y);
        return (uint)layer < (uint)GetLayerCountOfGridData(gridData) ? GetHeightNormalizeValueOfGridData(gridData, layer) : 0;
    }

    public bool IsWalkable(float x, float y) => x >= 0 && y >= 0 && x < Width && y < Height && HasAnyWalkable((int)x, (int)y);

    /// <summary>Finds the lowest layer within 2 m of a height.</summary>
    public bool IsWalkable(int x, int y, int heightValue, out int walkHeightValue) {
        ulong gridData = GetGridDataSafe(x, y);
        int count = GetLayerCountOfGridData(gridData);
        for (int layer = 0; layer < count; layer++) {
            walkHeightValue = GetHeightNormalizeValueOfGridData(gridData, layer);
            if (Math.Abs(walkHeightValue - heightValue) <= WALK_TOLERANCE) return true;
        }
        walkHeightValue = 0;
        return false;
    }

    /// <summary>Whether a cell without layers stops something of this pass level. A cell that was never written stops nothing.</summary>
    public bool IsBlocked(int x, int y, int passLevel) {
        ulong gridData = GetGridDataSafe(x, y);
        return gridData != 0 && GetLayerCountOfGridData(gridData) == 0 && passLevel < GetGridLevelOfGridData(gridData);
    }

    public static int GetLayerCountOfGridData(ulong gridData) => (int)(gridData & LAYER_COUNT_MASK);

    public static int GetGridLevelOfGridData(ulong gridData) => (int)(gridData >> GRID_LEVEL_OFFSET & GRID_LEVEL_MASK);

    public static int GetHeightNormalizeValueOfGridData(ulong gridData, int layer) =>
        (int)(gridData >> SlotOffset(layer) & HEIGHT_NORMALIZE_VALUE_MASK);

    /// <summary>Finds the highest layer of a word that lies within a step of a height.</summary>
    internal static bool FindHighestLayer(ulong gridData, int heightValue, int maxStep, out int walkHeightValue) {
        for (int layer = GetLayerCountOfGridData(gridData) - 1; layer >= 0; layer--) {
            walkHeightValue = GetHeightNormalizeValueOfGridData(gridData, layer);
            if (Math.Abs(walkHeightValue - heightValue) <= maxStep) return true;
        }
        walkHeightValue = 0;
        return false;
    }

    private static bool AddLayer(ref ulong gridData, int heightValue) {
        int count = GetLayerCountOfGridData(gridData);
        int layer = 0;
        while (layer < count && GetHeightNormalizeValueOfGridData(gridData, layer) < heightValue) layer++;
        if (layer < count && GetHeightNormalizeValueOfGridData(gridData, layer) == heightValue) return true;
        if (count == MAX_LAYER_COUNT) {
            SpaceLog.Error("Maximum layer count exceeded.");
            return false;
        }

        ulong slots = count == 0 ? 0 : gridData & SLOTS_MASK;
        ulong lowerSlots = slots & (1UL << SlotOffset(layer)) - 1;
        ulong higherSlots = slots - lowerSlots << HEIGHT_NORMALIZE_VALUE_BITS_NUM;
        gridData = gridData & ~(SLOTS_MASK | LAYER_COUNT_MASK)
            | higherSlots | (ulong)heightValue << SlotOffset(layer) | lowerSlots | (uint)(count + 1);
        return true;
    }

    private static int SlotOffset(int layer) => LAYER_COUNT_BITS_NUM + layer * HEIGHT_NORMALIZE_VALUE_BITS_NUM;

    private bool IsInside(int x, int y) => (uint)x < (uint)Width && (uint)y < (uint)Height;
}
