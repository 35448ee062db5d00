/*
 * Turns triangles into a coarse mesh of the ground on which an agent can stand. Build runs the
 * steps in a fixed order: Cut collects the heights of the faces in each column of a grid, Stand
 * keeps those with room above, Connect links neighbours, and KeepAway and DropSmall remove spots.
 * JoinCorners and Write come last, because they number corners by the place of their spot, and
 * removing spots changes those places. The steps hand over their results in the fields hits,
 * spots, corners and isEnd.
 */
using System.Runtime.InteropServices;
using Engine.Collisions;
using Engine.Graphics;

namespace Engine.Navigation;

/// <summary>
/// Finds out where somebody can walk among triangles. It looks at the heights in small columns, leaves out what is too steep, too low or too near an edge, and
/// joins the rest to large flat pieces.
/// </summary>
sealed class NavigationBuilder {
    const float Finest = 0.25f, Coarse = 0.6f, Flat = 0.06f, Same = 0.02f, Smallest = 2.5f;        // metres, and square metres of a piece worth walking on
    const int MostColumns = 1 << 20, None = -1;

    record struct Hit(int Column, float Y, bool IsUp, bool IsGentle);

    // A place to stand. Next: along x, along z, and back.
    struct Spot { public int Column; public float Y; public (int Right, int Ahead, int Left, int Back) Next; public bool IsTaken; }

    readonly NavigationAgent agent;
    readonly Vector3 low;
    readonly float cell;
    readonly int width, depth;
    readonly List<Hit> hits = [];

    /// <summary>
    /// Ordered by column and then by height. Stand makes it so, Connect relies on it, and Leave
    /// keeps it.
    /// </summary>
    Spot[] spots = [];
    /// <summary>
    /// An entry that holds its own index is a root; the others lead to one through Root.
    /// </summary>
    int[] corners = [];                                 // four of each spot, from the lower left like a clock; those at one place lead to the same one
    /// <summary>
    /// Set and read at the root of a corner. Marked corners become points of the mesh, the others
    /// are left out.
    /// </summary>
    bool[] isEnd = [];                                  // corners where a side of a piece ends

    NavigationBuilder(ReadOnlySpan<Triangle> triangles, NavigationAgent agent) {
        this.agent = agent;
        low = new(float.MaxValue);
        var high = new Vector3(float.MinValue);
        foreach (var t in triangles) {
            low = Vector3.Min(low, Vector3.Min(t.A, Vector3.Min(t.B, t.C)));
            high = Vector3.Max(high, Vector3.Max(t.A, Vector3.Max(t.B, t.C)));
        }
        // Cells grow with the area, so that the grid stays near MostColumns: 2048 by 2048 metres
        // give sqrt(4194304 / 1048576) = 2 metres for a cell.
        cell = Math.Max(Finest, MathF.Sqrt((high.X - low.X) * (high.Z - low.Z) / MostColumns));
        if (cell > Coarse)
            Log.Warning($"Ways are looked for only every {cell:0.0} metres, since what is seen is {high.X - low.X:0} by {high.Z - low.Z:0} metres large. "
                + "A sea or a far land can be switched off meanwhile, or the surface takes only what hangs below it");
        (width, depth) = ((int)((high.X - low.X) / cell) + 1, (int)((high.Z - low.Z) / cell) + 1);
    }

    /// <summary>The triangles to walk on, in a mesh of their own; an empty one when there are none.</summary>
    public static Mesh Build(ReadOnlySpan<Triangle> triangles, NavigationAgent agent) {
        var mesh = new Mesh { Name = "Walkable" };
        if (triangles.IsEmpty) return mesh;
        var builder = new NavigationBuilder(triangles, agent);
        foreach (var triangle in triangles) builder.Cut(triangle);
        builder.Stand();
        builder.Connect();
        builder.KeepAway();
        builder.DropSmall();
        builder.JoinCorners();
        builder.Write(mesh);
        return mesh;
    }

    // Where the columns meet a triangle.
    void Cut(Triangle t) {
        var normal = Vector3.Cross(t.B - t.A, t.C - t.A);
        float length = normal.Length();
        // Leaves out upright faces, whose height in a column is undefined and would divide by
        // almost 0 below. Written with a negation, it also drops triangles without area and those
        // with NaN.
        if (!(MathF.Abs(normal.Y) > length * 0.001f)) return;
        // The upward part of the normal over its length is the cosine of the slope: with 45
        // degrees it has to be 0.707 or more. Faces that look down fail here but are still
        // recorded, since they limit the room below them.
        bool isGentle = normal.Y >= length * MathF.Cos(agent.Slope * MathF.PI / 180);
        var (from, to) = (Vector3.Min(t.A, Vector3.Min(t.B, t.C)) - low, Vector3.Max(t.A, Vector3.Max(t.B, t.C)) - low);
        for (int z = Math.Max(0, (int)(from.Z / cell)); z <= Math.Min(depth - 1, (int)(to.Z / cell)); z++)
            for (int x = Math.Max(0, (int)(from.X / cell)); x <= Math.Min(width - 1, (int)(to.X / cell)); x++) {
                float px = low.X + (x + 0.5f) * cell, pz = low.Z + (z + 0.5f) * cell;
                float a = Side(t.A, t.B), b = Side(t.B, t.C), c = Side(t.C, t.A);
                // The middle of the column is outside when the sides disagree in sign. Either
                // winding passes, and a point on a shared edge counts for both triangles; Stand
                // drops the second hit.
                if (Math.Min(a, Math.Min(b, c)) < 0 && Math.Max(a, Math.Max(b, c)) > 0) continue;
                // The height comes from the plane through A: the normal times (p - A) is 0, solved
                // for Y.
                hits.Add(new(z * width + x, t.A.Y - ((px - t.A.X) * normal.X + (pz - t.A.Z) * normal.Z) / normal.Y, normal.Y > 0, isGentle));

                float Side(Vector3 p, Vector3 q) => (q.X - p.X) * (pz - p.Z) - (q.Z - p.Z) * (px - p.X);
            }
    }

    // Room to stand is between a face that looks up and one above it that looks down; under one that looks up it is solid.
    void Stand() {
        // Brings the hits of a column together from the bottom up, so that what lies above a hit
        // comes after it.
        hits.Sort(static (a, b) => a.Column != b.Column ? a.Column.CompareTo(b.Column) : a.Y.CompareTo(b.Y));
        var found = new List<Spot>();
        for (int i = 0; i < hits.Count; i++) {
            var hit = hits[i];
            if (!hit.IsUp || !hit.IsGentle) continue;
            // Hits less than Same above belong to the same surface and do not count as a ceiling.
            // For a height of 1.8 a face that looks down at 1.5 above the floor rules the spot
            // out, one at 2 does not.
            int above = i + 1;
            while (above < hits.Count && hits[above].Column == hit.Column && hits[above].Y < hit.Y + Same) above++;
            if (above < hits.Count && hits[above] is var next && next.Column == hit.Column && (next.IsUp || next.Y < hit.Y + agent.Height)) continue;
            // Of hits in a column that lie within Same of each other the lowest stays.
            if (found.Count == 0 || found[^1].Column != hit.Column || found[^1].Y < hit.Y - Same) found.Add(new() { Column = hit.Column, Y = hit.Y });
        }
        spots = [.. found];
    }

    void Connect() {
        // After the sums, the spots of column c are those from first[c] up to, but without,
        // first[c + 1]. Columns with 2, 0 and 1 spots give 0, 2, 2, 3.
        int[] first = new int[width * depth + 1];
        foreach (ref var spot in spots.AsSpan()) first[spot.Column + 1]++;
        for (int i = 0; i < width * depth; i++) first[i + 1] += first[i];
        for (int i = 0; i < spots.Length; i++) spots[i].Next = (None, None, None, None);
        for (int i = 0; i < spots.Length; i++) {
            int column = spots[i].Column;
            // A link is made only if each is the nearest of the other, so Right and Left always
            // agree and no spot gets two neighbours on one side. The test of the column keeps the
            // end of a row from linking to the start of the next.
            if (column % width < width - 1 && Nearest(column + 1, i) is >= 0 and var right && Nearest(column, right) == i)
                (spots[i].Next.Right, spots[right].Next.Left) = (right, i);
            if (column / width < depth - 1 && Nearest(column + width, i) is >= 0 and var ahead && Nearest(column, ahead) == i)
                (spots[i].Next.Ahead, spots[ahead].Next.Back) = (ahead, i);
        }

        int Nearest(int column, int from) {
            var (best, least) = (None, agent.Climb);
            // Starting from Climb makes it the limit: with 0.45 a step of 0.4 is linked and one of
            // 0.5 is not. At equal distance the higher spot wins, as it comes later.
            for (int i = first[column]; i < first[column + 1]; i++)
                if (MathF.Abs(spots[i].Y - spots[from].Y) is var away && away <= least) (best, least) = (i, away);
            return best;
        }
    }

    /// <summary>
    /// Directions go round in quarter turns, so d + 1 is the one beside d. None leads to None,
    /// which lets calls be nested without a check.
    /// </summary>
    int Next(int spot, int direction) => spot == None ? None : direction switch {
        0 => spots[spot].Next.Right,
        1 => spots[spot].Next.Ahead,
        2 => spots[spot].Next.Left,
        _ => spots[spot].Next.Back
    };

    // As far from walls and edges as somebody is wide.
    void KeepAway() {
        bool[] isNear = new bool[spots.Length];
        // Each round takes away one more ring of cells. With cells of 0.25 a radius of 0.3 gives
        // one round and 0.6 gives two.
        for (float away = cell / 2; away < agent.Radius; away += cell) {
            // A round reads the state before it; otherwise a mark would spread across the whole
            // floor in one pass.
            bool[] before = [.. isNear];
            // One step in d and one in d + 1 reaches the diagonal neighbour, so inner corners of
            // walls count as well.
            for (int i = 0; i < spots.Length; i++)
                for (int d = 0; d < 4 && !isNear[i]; d++) isNear[i] = IsEdge(Next(i, d)) || IsEdge(Next(Next(i, d), (d + 1) % 4));

            bool IsEdge(int spot) => spot == None || before[spot];
        }
        Leave(i => !isNear[i]);
    }

    /// <summary>
    /// Keeps the chosen spots in their order and renumbers their links; a link to a spot that goes
    /// becomes None. The new places must all be known first, since links also point forward.
    /// </summary>
    void Leave(Func<int, bool> stays) {
        int[] places = new int[spots.Length];
        int count = 0;
        for (int i = 0; i < spots.Length; i++) places[i] = stays(i) ? count++ : None;
        var left = new Spot[count];
        for (int i = 0; i < spots.Length; i++)
            if (places[i] != None) left[places[i]] = spots[i] with { Next = (Place(Next(i, 0)), Place(Next(i, 1)), Place(Next(i, 2)), Place(Next(i, 3))) };
        spots = left;

        int Place(int spot) => spot == None ? None : places[spot];
    }

    // The tops of barrels and crates.
    void DropSmall() {
        bool[] isSeen = new bool[spots.Length], isSmall = new bool[spots.Length];
        var piece = new List<int>();
        for (int i = 0; i < spots.Length; i++) {
            if (isSeen[i]) continue;
            piece.Clear();
            piece.Add(i);
            isSeen[i] = true;
            // The list is also the queue: it grows while it is walked, until all that can be
            // reached from spot i is in it.
            for (int at = 0; at < piece.Count; at++)
                for (int d = 0; d < 4; d++) if (Next(piece[at], d) is >= 0 and var next && !isSeen[next]) { isSeen[next] = true; piece.Add(next); }
            // With cells of 0.25 a spot counts 0.0625, so 40 spots are just enough and 39 are
            // dropped.
            if (piece.Count * cell * cell < Smallest) foreach (int spot in piece) isSmall[spot] = true;
        }
        Leave(i => !isSmall[i]);
    }

    // ---- corners ----

    void JoinCorners() {
        corners = [.. Enumerable.Range(0, spots.Length * 4)];
        isEnd = new bool[corners.Length];
        for (int i = 0; i < spots.Length; i++) {
            // The right corners of a spot are the left ones of its right neighbour. Only linked
            // spots share corners, so floors above each other keep their own.
            if (Next(i, 0) is >= 0 and var right) { Join(i * 4 + 3, right * 4); Join(i * 4 + 2, right * 4 + 1); }
            if (Next(i, 1) is >= 0 and var ahead) { Join(i * 4 + 1, ahead * 4); Join(i * 4 + 2, ahead * 4 + 3); }
        }
        // Where a way across a side begins or ends, so does an edge.
        for (int i = 0; i < spots.Length; i++) {
            if (Next(i, 1) is >= 0 and var ahead) {
                // Marked only now that all joins are done, since a join can change the root. Here
                // the border turns: one of two linked spots goes on to the right and the other
                // does not.
                if (Next(i, 0) >= 0 != Next(ahead, 0) >= 0) isEnd[Root(i * 4 + 2)] = true;
                if (Next(i, 2) >= 0 != Next(ahead, 2) >= 0) isEnd[Root(i * 4 + 1)] = true;
            }
            if (Next(i, 0) is >= 0 and var right) {
                if (Next(i, 1) >= 0 != Next(right, 1) >= 0) isEnd[Root(i * 4 + 2)] = true;
                if (Next(i, 3) >= 0 != Next(right, 3) >= 0) isEnd[Root(i * 4 + 3)] = true;
            }
        }

        void Join(int a, int b) => corners[Root(a)] = Root(b);
    }

    int Root(int corner) {
        while (corners[corner] != corner) corner = corners[corner] = corners[corners[corner]];
        return corner;
    }

    // ---- pieces ----

    void Write(Mesh mesh) {
        var pieces = new List<int[][]>();
        for (int i = 0; i < spots.Length; i++)
            if (!spots[i].IsTaken) {
                var rows = PieceFrom(i);
                pieces.Add(rows);
                // All pieces are found and their corners marked before any outline is drawn. A
                // piece then also takes in the corners of its neighbours along its sides, and the
                // mesh has no gaps there.
                foreach (int corner in (ReadOnlySpan<int>)[rows[0][0] * 4, rows[^1][0] * 4 + 1, rows[^1][^1] * 4 + 2, rows[0][^1] * 4 + 3])
                    isEnd[Root(corner)] = true;
            }
        var (sums, counts) = (new float[corners.Length], new int[corners.Length]);
        for (int i = 0; i < corners.Length; i++) {
            // A shared point gets the mean height of the spots around it: spots at 0.2 and 0.4
            // meet at 0.3.
            sums[Root(i)] += spots[i / 4].Y;
            counts[Root(i)]++;
        }
        var places = new List<Vector3>();
        var indices = new List<int>();
        var known = new Dictionary<int, int>();
        var rim = new List<int>();
        foreach (var rows in pieces) {
            rim.Clear();
            // Once round the outline: ahead on the left, along the far side, back on the right and
            // along the near side. In this order the triangles below look up.
            for (int z = 0; z < rows.Length; z++) Add(rows[z][0] * 4);
            for (int x = 0; x < rows[0].Length; x++) Add(rows[^1][x] * 4 + 1);
            for (int z = rows.Length - 1; z >= 0; z--) Add(rows[z][^1] * 4 + 2);
            for (int x = rows[0].Length - 1; x >= 0; x--) Add(rows[0][x] * 4 + 3);
            int middle = places.Count;
            var centre = Vector3.Zero;
            // These four are in known for certain, as they were marked above and Add has just
            // stored them.
            foreach (int corner in (ReadOnlySpan<int>)[rows[0][0] * 4, rows[^1][0] * 4 + 1, rows[^1][^1] * 4 + 2, rows[0][^1] * 4 + 3])
                centre += places[known[Root(corner)]] / 4;
            places.Add(centre);
            // A fan around the middle, because from a corner the points along its own sides would
            // give triangles without area. A plain piece with four points becomes four triangles.
            for (int i = 0; i < rim.Count; i++) indices.AddRange([middle, rim[i], rim[(i + 1) % rim.Count]]);
        }
        mesh.Positions = [.. places];
        mesh.Indices = [.. indices];

        void Add(int corner) {
            int root = Root(corner);
            if (!isEnd[root]) return;
            ref int place = ref CollectionsMarshal.GetValueRefOrAddDefault(known, root, out bool isThere);
            if (!isThere) {
                int column = spots[corner / 4].Column, x = column % width + (corner % 4 >= 2 ? 1 : 0), z = column / width + (corner % 4 is 1 or 2 ? 1 : 0);
                place = places.Count;
                places.Add(new(low.X + x * cell, sums[root] / counts[root], low.Z + z * cell));
            }
            rim.Add(place);
        }
    }

    // As many free spots as lie in one plane: first to the right, then row after row.
    int[][] PieceFrom(int first) {
        var row = new List<int> { first };
        // The first steps to the right and ahead set the plane for the whole piece. With a rise of
        // 0.1 for each column, a spot three to the right may be 0.24 to 0.36 above the first.
        float slopeX = Next(first, 0) is >= 0 and var beside ? spots[beside].Y - spots[first].Y : 0;
        float slopeZ = Next(first, 1) is >= 0 and var behind ? spots[behind].Y - spots[first].Y : 0;
        while (Next(row[^1], 0) is >= 0 and var next && Fits(next, row.Count, 0)) row.Add(next);
        var rows = new List<int[]> { row.ToArray() };
        while (RowAfter(rows[^1]) is { } next) rows.Add(next);
        // Taken only when the piece is complete, so Write begins no other piece with these spots
        // and Fits refuses them to later ones.
        foreach (int[] all in rows) foreach (int spot in all) spots[spot].IsTaken = true;
        return [.. rows];

        bool Fits(int spot, int x, int z) => !spots[spot].IsTaken && MathF.Abs(spots[spot].Y - spots[first].Y - slopeX * x - slopeZ * z) <= Flat;

        int[]? RowAfter(int[] last) {
            int[] next = new int[last.Length];
            for (int x = 0; x < last.Length; x++) {
                next[x] = Next(last[x], 1);
                // A row counts only at full width, with its spots free, in the plane and linked to
                // one another; otherwise the piece ends before it and stays a rectangle.
                if (next[x] == None || !Fits(next[x], x, rows.Count) || x > 0 && Next(next[x - 1], 0) != next[x]) return null;
            }
            return next;
        }
    }
}
