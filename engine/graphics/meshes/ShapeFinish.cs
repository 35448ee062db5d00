/*
 * Adds bevelled boxes and gable roofs to the builder's lists, and reshapes what was added last. A
 * shape is known by its first vertex number: Finish changes everything from there to the end of
 * the lists, so it has to run before another shape is added. It moves and colours the vertices,
 * then has the normals redone, by Facet for flat faces or by Straighten for smooth ones. Both rely
 * on the shape's triangles being in the current part.
 */
namespace Engine.Graphics;

internal sealed partial class ShapeBuilder {
    /// <summary>A box whose edges and corners are cut off, so that light catches them.</summary>
    void SoftBox(Vector3 size, float bevel) {
        var half = size / 2;
        // At most 0.9 of the smallest half, so each face keeps some area: a box of size 2 gets no
        // more than 0.9.
        bevel = Math.Min(bevel, Math.Min(half.X, Math.Min(half.Y, half.Z)) * 0.9f);
        int first = positions.Count;
        // Three vertices at each corner, one for each face that meets there.
        for (int corner = 0; corner < 8; corner++) {
            // Bits 0, 1 and 2 of the corner choose the side in X, Y and Z: corner 5 is (1, -1, 1).
            var side = new Vector3((corner & 1) * 2 - 1, (corner >> 1 & 1) * 2 - 1, (corner >> 2) * 2 - 1);
            // Drawn in by the bevel on all axes, then pushed out again along one: with half 1 and
            // bevel 0.1, corner 7 gives (1, 0.9, 0.9) for the X face.
            var inner = side * (half - new Vector3(bevel));
            for (int axis = 0; axis < 3; axis++) {
                var normal = axis == 0 ? new Vector3(side.X, 0, 0) : axis == 1 ? new(0, side.Y, 0) : new Vector3(0, 0, side.Z);
                var at = inner + normal * bevel;
                // Divided by the full size, so the bevel cuts off the texture's rim instead of
                // squeezing the picture.
                var (u, v) = axis == 0 ? (at.Z / size.Z, at.Y / size.Y) : axis == 1 ? (at.X / size.X, at.Z / size.Z) : (at.X / size.X, at.Y / size.Y);
                Vertex(at, normal, new(u + 0.5f, v + 0.5f));
            }
        }
        // Depends on the loop above adding three vertices for each corner, in the order of the
        // axes.
        int At(int corner, int axis) => first + corner * 3 + axis;
        void Turned(int a, int b, int c) {              // clockwise seen from outside, whatever the order
            var (p, q, r) = (positions[a], positions[b], positions[c]);
            var outside = normals[a] + normals[b] + normals[c];
            // The summed normals point outwards, so the sign tells which way the triangle turns; a
            // mirroring Place reverses the answer.
            bool right = Vector3.Dot(Vector3.Cross(q - p, r - p), outside) > 0 != Place.Determinant3 < 0;
            if (right) Triangle(a, b, c); else Triangle(a, c, b);
        }
        for (int axis = 0; axis < 3; axis++) {
            // As corner bits: for axis 0, n is 1, u is 2 and v is 4, so side 0 has corners 0, 2, 6
            // and 4.
            int u = 1 << (axis + 1) % 3, v = 1 << (axis + 2) % 3, n = 1 << axis;
            foreach (int side in (ReadOnlySpan<int>)[0, n]) {
                Turned(At(side, axis), At(side | u, axis), At(side | u | v, axis));
                Turned(At(side, axis), At(side | u | v, axis), At(side | v, axis));
            }
            // The edges that run along this axis join the two other faces.
            int one = (axis + 1) % 3, two = (axis + 2) % 3;
            // These corners have bit n clear; adding n gives the other end of the edge.
            foreach (int edge in (ReadOnlySpan<int>)[0, u, v, u | v]) {
                Turned(At(edge, one), At(edge | n, one), At(edge | n, two));
                Turned(At(edge, one), At(edge | n, two), At(edge, two));
            }
        }
        for (int corner = 0; corner < 8; corner++) Turned(At(corner, 0), At(corner, 1), At(corner, 2));
    }

    /// <summary>A gable: its ridge runs along Z.</summary>
    public void Roof(Vector3 size) {
        var (x, y, z) = (size.X / 2, size.Y / 2, size.Z / 2);
        // The slope runs from (x, -y) to (0, y), along (-x, size.Y); (size.Y, x) is at right
        // angles to it.
        var slope = Vector3.Normalize(new Vector3(size.Y, x, 0));
        Face(new(-x, -y, z), new(0, y, z), new(0, y, -z), new(-x, -y, -z), new(-slope.X, slope.Y, 0));
        Face(new(x, -y, -z), new(0, y, -z), new(0, y, z), new(x, -y, z), slope);
        Face(new(-x, -y, z), new(-x, -y, -z), new(x, -y, -z), new(x, -y, z), -Vector3.UnitY);
        // Multiplying X by the side as well turns the end half round, so both triangles have the
        // same order seen from outside.
        foreach (int side in (ReadOnlySpan<int>)[-1, 1]) {
            int first = positions.Count;
            Vertex(new(x * side, -y, z * side), Vector3.UnitZ * side, new(0, 0));
            Vertex(new(0, y, z * side), Vector3.UnitZ * side, new(0.5f, 1));
            Vertex(new(-x * side, -y, z * side), Vector3.UnitZ * side, new(1, 0));
            Triangle(first, first + 1, first + 2);
        }
    }

    /// <summary>
    /// Changes the shape that began with a vertex: narrower towards the top, lines not quite straight, another colour at
    /// its foot, a face for each triangle.
    /// </summary>
    public void Finish(int first, float taper, float uneven, Colour? foot, bool flat) {
        if (taper == 1 && uneven == 0 && foot == null && !flat) return;
        // Positions are held already placed. Height and taper are measured in the shape's own
        // space, so a tilted shape still narrows towards its own top.
        var back = Place.Inverse;
        float low = float.MaxValue, high = float.MinValue;
        for (int i = first; i < positions.Count; i++) { float y = back.Point(positions[i]).Y; (low, high) = (Math.Min(low, y), Math.Max(high, y)); }
        for (int i = first; i < positions.Count; i++) {
            var p = back.Point(positions[i]);
            // A shape without height counts as all foot: it keeps its width and takes the foot
            // colour.
            float up = high > low ? (p.Y - low) / (high - low) : 0;
            if (foot is { } below) { colours[i] = Colour.Lerp(below, Colour, up); HasColours = true; }
            // With taper 0.5 the width is 1 at the foot, 0.75 halfway and 0.5 at the top.
            float narrow = 1 + (taper - 1) * up;
            var at = Place.Point(new(p.X * narrow, p.Y, p.Z * narrow));
            // Added after placing, since neighbouring shapes only agree on a vertex's place there.
            if (uneven != 0) at += Wobble(at, uneven);
            positions[i] = at;
        }
        // Facet works out its own normals, so Straighten is not needed after it; a mere change of
        // colour leaves normals as they were.
        if (flat) Facet(first);
        else if (taper != 1 || uneven != 0) Straighten(first);
    }

    // Vertices at one place move together, also those of neighbouring shapes.
    static Vector3 Wobble(Vector3 at, float much) {
        // The shift along an axis depends on the other two coordinates only, so points in line
        // with that axis keep their distance. A noise of 0.75 with much at 0.1 shifts by 0.05.
        var (x, y, z) = (at.X * 0.9f + 37, at.Y * 0.9f + 11, at.Z * 0.9f + 71);
        return new Vector3(Calc.Noise(y + 5.3f, z) - 0.5f, Calc.Noise(x, z + 9.1f) - 0.5f, Calc.Noise(x + 3.7f, y) - 0.5f) * (2 * much);
    }

    // Every triangle gets vertices of its own, and one normal.
    void Facet(int first) {
        // The shape's indices are the last ones, so walking back until one lies below its first
        // vertex finds where they start.
        var all = parts[Part];
        int start = all.Count;
        while (start > 0 && all[start - 1] >= first) start--;
        int[] old = [.. all.Skip(start)];
        all.RemoveRange(start, old.Length);
        // Copied before the lists are cut, as the new vertices are built from the old; all four
        // lists must keep the same length.
        var p = positions.GetRange(first, positions.Count - first);
        var u = uv.GetRange(first, uv.Count - first);
        var c = colours.GetRange(first, colours.Count - first);
        positions.RemoveRange(first, p.Count); normals.RemoveRange(first, p.Count); uv.RemoveRange(first, p.Count); colours.RemoveRange(first, p.Count);
        for (int i = 0; i < old.Length; i += 3) {
            // Old numbers count from the whole list, the copies from the shape's start.
            var (a, b, d) = (old[i] - first, old[i + 1] - first, old[i + 2] - first);
            var normal = Vector3.Cross(p[b] - p[a], p[d] - p[a]).Normalized();
            if (normal == default) continue;            // without area
            foreach (int v in (ReadOnlySpan<int>)[a, b, d]) {
                // The count before adding is the new vertex's number. Two triangles sharing an
                // edge go from four vertices to six.
                all.Add(positions.Count);
                positions.Add(p[v]); normals.Add(normal); uv.Add(u[v]); colours.Add(c[v]);
            }
        }
    }

    // Normals follow what has moved; where vertices were apart, edges stay sharp.
    void Straighten(int first) {
        for (int i = first; i < positions.Count; i++) normals[i] = default;
        var all = parts[Part];
        for (int i = 0; i + 2 < all.Count; i += 3) {
            // One corner is enough to test, since a shape's triangles use its own vertices only.
            if (all[i] < first) continue;
            var n = Vector3.Cross(positions[all[i + 1]] - positions[all[i]], positions[all[i + 2]] - positions[all[i]]);
            for (int k = 0; k < 3; k++) normals[all[i + k]] += n;
        }
        for (int i = first; i < positions.Count; i++) normals[i] = normals[i].Normalized();
    }
}
