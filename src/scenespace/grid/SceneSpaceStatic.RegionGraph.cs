/*
 * Builds a graph of region samples and answers far path queries from it.
 * CreateRegionSamplesAndAdjInfo first picks a sample cell for each region, then searches between
 * neighbouring samples and sets the link bits. LongDistanceFindPath lets _findRegionPath run A*
 * over those bits, then joins cell searches from sample to sample. Both halves meet in
 * m_blockSamples, which is null until the build, so a query before it returns false. Heights added
 * after the build change neither samples nor links.
 */
using System.Collections.Immutable;
using System.Diagnostics.CodeAnalysis;
using System.Runtime.InteropServices;

namespace TqSceneSpace;

// A coarse graph over squares of 20 cells, for targets too far off for a search over the cells.
// Each region has one sample cell; the graph says which neighbours' samples can be reached from it.
public sealed partial class SceneSpaceStatic {
    internal const int BLOCK_SAMPLE_SIZE = 20;
    private const int SIBLING_COUNT = 8;
    private const int SIBLING_HALF = 4;
    private const int MAX_SAMPLE_RING = 99;

    /// <summary>
    /// Limits for the search between two samples; a pair that AStarFindPath cannot join within them
    /// gets no link.
    /// </summary>
    private const int ADJ_MAX_DEPTH = 1000;
    private const int ADJ_MAX_CHECK_COUNT = 20000;

    /// <summary>Direction k + 4 is the opposite of k; the odd ones are the diagonals.</summary>
    private static readonly ImmutableArray<IntVector2> Siblings =
        [(0, -1), (-1, -1), (-1, 0), (-1, 1), (0, 1), (1, 1), (1, 0), (1, -1)];

    private readonly List<(int X, int Y)> m_validSampleGrids = [];
    private BlockSampleData[][]? m_blockSamples;
    private int m_sampleCountX;
    private int m_sampleCountY;

    /// <summary>Builds the graph; call it once, when all heights are in.</summary>
    public void CreateRegionSamplesAndAdjInfo() {
        // Rounds up, so that a narrow rest at the edge gets its own region: Width 45 gives (45 +
        // 19) / 20 = 3.
        m_sampleCountX = (Width + BLOCK_SAMPLE_SIZE - 1) / BLOCK_SAMPLE_SIZE;
        m_sampleCountY = (Height + BLOCK_SAMPLE_SIZE - 1) / BLOCK_SAMPLE_SIZE;
        BlockSampleData[][] samples = new BlockSampleData[m_sampleCountX][];
        for (int i = 0; i < m_sampleCountX; i++) {
            samples[i] = new BlockSampleData[m_sampleCountY];
            for (int j = 0; j < m_sampleCountY; j++) {
                int startX = i * BLOCK_SAMPLE_SIZE;
                int startY = j * BLOCK_SAMPLE_SIZE;
                if (!_getCenterWalkableInRange(startX, startY, BLOCK_SAMPLE_SIZE, out int x, out int y)) continue;
                // Offsets count from the region's corner and stay below 20, so each fits the byte
                // that BlockSampleData has for it.
                samples[i][j] = new BlockSampleData(x - startX, y - startY);
                m_validSampleGrids.Add((x, y));
            }
        }
        // Must be set before the links are made, since SamplePosition reads the field. It is the
        // same array as samples, so bits set through either show in both.
        m_blockSamples = samples;

        // The links are found in a space made here and without a walker, not in the space that
        // LongDistanceFindPath is given, so a leg can still fail there.
        SceneSpaceDynamic space = new(this);
        for (int i = 0; i < m_sampleCountX; i++) {
            for (int j = 0; j < m_sampleCountY; j++) {
                if (samples[i][j].IsValid) ConnectWithSiblings(space, samples, i, j);
            }
        }
    }

    /// <summary>Finds a chain of regions and then the way from sample to sample. Start and end in one region find nothing.</summary>
    public bool LongDistanceFindPath(
        SceneSpaceDynamic dynamicSpace, object? walkObj, SpacePosition start, SpacePosition end, out List<SpacePosition>? path,
        int maxRegionCheckCount, int maxDetailPathDepth, int maxDetailCheckCount, bool bDelaySmooth) {
        path = null;
        if (!_findRegionPath(start, end, out List<(int X, int Y)>? regionPath, maxRegionCheckCount)) return false;

        path = [start];
        List<SpacePosition> leg = [];
        SpacePosition current = start;
        for (int i = 1; i < regionPath.Count; i++) {
            // Entry 0 is the region that start lies in, so its sample is passed over; the last leg
            // goes to end itself instead of a sample.
            SpacePosition target = i == regionPath.Count - 1 ? end : SamplePosition(dynamicSpace, walkObj, regionPath[i].X, regionPath[i].Y);
            // A failed leg leaves path holding the legs before it, so only the return value tells
            // whether the path is complete.
            if (!dynamicSpace.FindPath(walkObj, current, target, null, leg, maxDetailPathDepth, maxDetailCheckCount, bDelaySmooth, false)) {
                return false;
            }
            if (leg.Count <= 1) continue;
            // The path already ends with current, so the leg's first point is dropped.
            path.AddRange(CollectionsMarshal.AsSpan(leg)[1..]);
            current = leg[^1];
        }
        return path.Count > 1;
    }

    /// <summary>A random sample cell; (−1, −1) when there is none.</summary>
    public (int X, int Y) RandomValidSampleGrid() =>
        m_validSampleGrids.Count == 0 ? (-1, -1) : m_validSampleGrids[SpaceCommon.Random(m_validSampleGrids.Count)];

    /// <summary>Finds the walkable cell nearest to the middle of a square, in growing diamonds.</summary>
    internal bool _getCenterWalkableInRange(int startX, int startY, int size, out int resultX, out int resultY) {
        // Shrinks the square until it fits the grid: with startX 40 and Width 45 the side becomes
        // 5 and the centre lies 2 cells in, at 42.
        int side = size;
        if (startX + side >= Width) side = Width - startX;
        if (startY + side >= Height) side = Height - startY;
        IntVector2 start = (startX, startY);
        IntVector2 center = start + side / 2;
        Span<IntVector2> offsets = stackalloc IntVector2[4];

        // Each ring holds the cells with |x| + |y| equal to distance, so the first hit is nearest
        // by that measure. The checks for x > 0 and y > 0 keep cells on the axes from being tried
        // twice: ring 1 has just 4 cells.
        for (int distance = 0; distance <= MAX_SAMPLE_RING; distance++) {
            bool anyInside = false;
            for (int x = 0; x <= distance; x++) {
                int y = distance - x;
                int count = 0;
                offsets[count++] = (x, y);
                if (x > 0) offsets[count++] = (-x, y);
                if (x > 0 && y > 0) offsets[count++] = (-x, -y);
                if (y > 0) offsets[count++] = (x, -y);
                foreach (IntVector2 offset in offsets[..count]) {
                    IntVector2 cell = center + offset;
                    if (!cell.IsInRange(start, side)) continue;
                    anyInside = true;
                    if (!HasAnyWalkable(cell.X, cell.Y)) continue;
                    resultX = cell.X;
                    resultY = cell.Y;
                    return true;
                }
            }
            // Once a whole ring lies outside the square, so do the wider ones. With side 20 the
            // farthest corner is 10 + 10 = 20 away, so ring 21 ends the search.
            if (!anyInside) break;
        }
        resultX = center.X;
        resultY = center.Y;
        return false;
    }

    internal bool _findRegionPath(
        SpacePosition start, SpacePosition end, [NotNullWhen(true)] out List<(int X, int Y)>? regionPath, int maxCheckCount) {
        regionPath = null;
        if (m_blockSamples == null || !RegionOf(start, out IntVector2 startRegion) || !RegionOf(end, out IntVector2 endRegion)) return false;
        if (startRegion == endRegion) {
            // A single entry gives LongDistanceFindPath no leg to walk, so its path keeps only the
            // start and it returns false.
            regionPath = [(startRegion.X, startRegion.Y)];
            return true;
        }

        PriorityQueue<(IntVector2 Region, float G), float> openSet = new();
        HashSet<IntVector2> closedSet = [];
        Dictionary<IntVector2, (IntVector2 CameFrom, float G)> reached = new() { [startRegion] = (startRegion, 0) };
        openSet.Enqueue((startRegion, 0), _estimateRegionDistance(startRegion.X, startRegion.Y, endRegion.X, endRegion.Y));
        int checkCount = 0;
        while (openSet.Count > 0) {
            (IntVector2 region, float g) = openSet.Dequeue();
            // Counts each entry taken from the queue, outdated ones too.
            if (++checkCount > maxCheckCount) return false;
            // A region is queued again when a cheaper way to it turns up; the entry taken first
            // closes it and later ones are skipped here.
            if (!closedSet.Add(region)) continue;
            if (region == endRegion) {
                regionPath = [];
                // Follows CameFrom back from the end, hence the Reverse; the start is its own
                // CameFrom, so the loop has to stop there.
                for (; region != startRegion; region = reached[region].CameFrom) regionPath.Add((region.X, region.Y));
                regionPath.Add((startRegion.X, startRegion.Y));
                regionPath.Reverse();
                return true;
            }

            BlockSampleData sample = m_blockSamples[region.X][region.Y];
            for (int i = 0; i < SIBLING_COUNT; i++) {
                if (!sample.IsAdj(i)) continue;
                IntVector2 next = region + Siblings[i];
                if (closedSet.Contains(next)) continue;
                float offer = g + (i % 2 == 0 ? 1 : SceneSpaceDynamic.DIAGONAL_COST);
                if (reached.TryGetValue(next, out (IntVector2 CameFrom, float G) known) && !(offer < known.G)) continue;
                reached[next] = (region, offer);
                // If the queue refuses an entry, the whole search gives up instead of going on
                // without that region.
                if (!openSet.TryEnqueue((next, offer), offer + _estimateRegionDistance(next.X, next.Y, endRegion.X, endRegion.Y))) return false;
            }
        }
        return false;
    }

    internal static float _estimateRegionDistance(int x1, int y1, int x2, int y2) {
        int dx = Math.Abs(x2 - x1);
        int dy = Math.Abs(y2 - y1);
        // The cost of going diagonally as far as possible and then straight: for 3 by 5 regions 3
        // * 0.414 + 5 = 6.242, the same as 3 * 1.414 + 2.
        return Math.Min(dx, dy) * 0.414f + Math.Max(dx, dy);
    }

    /// <summary>Tests the four neighbours that come later in the order of building, so that every pair is tested once.</summary>
    private void ConnectWithSiblings(SceneSpaceDynamic space, BlockSampleData[][] samples, int i, int j) {
        SpacePosition from = SamplePosition(space, null, i, j);
        for (int k = 0; k < SIBLING_HALF; k++) {
            IntVector2 next = Siblings[k + SIBLING_HALF] + (i, j);
            if (!next.IsInRange(default, new IntVector2(m_sampleCountX, m_sampleCountY)) || !samples[next.X][next.Y].IsValid) continue;
            SpacePosition to = SamplePosition(space, null, next.X, next.Y);
            if (!space.AStarFindPath(null, from, to, out _, true, ADJ_MAX_DEPTH, ADJ_MAX_CHECK_COUNT, false)) continue;
            // One search sets the bit on both sides. For k = 0 the neighbour is (i, j + 1), which
            // sees this region in direction 0 and is seen from it in direction 4. SetAdj must act
            // on the array element, since a local copy of the struct would lose the bit.
            samples[next.X][next.Y].SetAdj(k, true);
            samples[i][j].SetAdj(k + SIBLING_HALF, true);
        }
    }

    private SpacePosition SamplePosition(SceneSpaceDynamic space, object? walkObj, int i, int j) {
        BlockSampleData sample = m_blockSamples![i][j];
        IntVector2 cell = (i * BLOCK_SAMPLE_SIZE + sample.PointOffsetX, j * BLOCK_SAMPLE_SIZE + sample.PointOffsetY);
        space.GetHighestWalkHeight(walkObj, cell, out float height);
        return new SpacePosition(cell, height);
    }

    /// <summary>The region of a position; false when it lies outside or has no sample.</summary>
    private bool RegionOf(SpacePosition pos, out IntVector2 region) {
        IntVector2 cell = ((int)pos.X, (int)pos.Y);
        region = cell / BLOCK_SAMPLE_SIZE;
        // Keeps the index from being negative: −19 / 20 truncates to 0, so a position just below
        // the edge counts as region 0. The bounds must be tested before the sample is read.
        return cell.X > -BLOCK_SAMPLE_SIZE && cell.Y > -BLOCK_SAMPLE_SIZE
            && region.X < m_sampleCountX && region.Y < m_sampleCountY
            && m_blockSamples![region.X][region.Y].IsValid;
    }
}
