/*
 * Turns a line of points into triangles for a flat band that faces an eye. Write walks the points
 * once and appends to the given writer without clearing it, sending first the opening cap, then
 * one or more cross sections per point, then the closing cap. Each section is joined to the one
 * before through last, the index of that section's first vertex, so sections must come in order
 * along the band.
 */
namespace Engine.Effects;

/// <summary>Makes a band through points that turns its face to an eye.</summary>
internal readonly record struct BandShape(int CornerVertices, int CapVertices) {
    const float Sharp = 0.985f;                         // the cosine from which on a corner needs vertices of its own

    public void Write(
        TriangleWriter to, ReadOnlySpan<Vector3> points, float startWidth, float endWidth, Colour start, Colour end, Gradient? colours, Vector3 eye) {
        float length = 0;
        for (int i = 1; i < points.Length; i++) length += Vector3.Distance(points[i - 1], points[i]);
        // Points that all lie in one place have no direction, and the length is a divisor below.
        if (points.Length < 2 || length <= 0) return;
        int last = -1, next = 0;
        bool widens = startWidth != endWidth;
        float gone = 0;
        Vector3 before = default;
        for (int i = 0; i < points.Length; i++) {
            if (i > 0) gone += Vector3.Distance(points[i - 1], points[i]);
            float at = gone / length, half = Calc.Lerp(startWidth, endWidth, at) / 2;
            var after = default(Vector3);
            // Points that coincide give no direction, so the search goes on to the first that lies
            // elsewhere. Next is kept between points, as those it has passed lie where this one
            // does.
            for (next = Math.Max(next, i + 1); next < points.Length && (after = (points[next] - points[i]).Normalized()) == default; next++) { }
            if (after == default) after = before;
            if (before == default) before = after;
            Colour32 colour = colours?.At(at) ?? Colour.Lerp(start, end, at);
            if (i == 0) Cap(to, ref last, points[i], after, half, colour, 0, eye, true, widens);
            // Below the cosine, about 10 degrees of turn, the corner becomes a fan: with 2 corner
            // vertices, 4 sections at 0, 1/3, 2/3 and 1 of the turn. A gentler one gets a single
            // section across the middle direction, or across the new one where the line doubles
            // back and the sum is zero.
            if (CornerVertices > 0 && Vector3.Dot(before, after) < Sharp)
                for (int k = 0; k <= CornerVertices + 1; k++)
                    Cross(to, ref last, points[i], Calc.Slerp(before, after, k / (CornerVertices + 1f)), half, colour, at, eye, widens);
            else Cross(to, ref last, points[i], (before + after).Normalized() is var middle && middle != default ? middle : after,
                half, colour, at, eye, widens);
            if (i == points.Length - 1) Cap(to, ref last, points[i], before, half, colour, 1, eye, false, widens);
            before = after;
        }
    }

    // A half circle in slices.
    void Cap(TriangleWriter to, ref int last, Vector3 point, Vector3 along, float half, Colour32 colour, float at, Vector3 eye, bool isFirst, bool widens) {
        for (int k = 1; k <= CapVertices; k++) {
            // The sine narrows the section while the cosine moves it outwards: at turn 0 it is a
            // tip, half a width beyond the point.
            float turn = (isFirst ? k - 1 : CapVertices + 1 - k) / (CapVertices + 1f) * MathF.PI / 2;
            var (wide, far) = MathF.SinCos(turn);
            Cross(to, ref last, point + along * (far * half * (isFirst ? -1 : 1)), along, half * wide, colour, at, eye, widens);
        }
    }

    // Where the width changes, the middle has vertices of its own: across a lopsided rectangle of two triangles a texture would bend.
    static void Cross(TriangleWriter to, ref int last, Vector3 point, Vector3 along, float half, Colour32 colour, float at, Vector3 eye, bool widens) {
        var side = Vector3.Cross(along, eye - point).Normalized() * half;
        int first = to.Add(point - side, colour, new(at, 0));
        if (widens) to.Add(point, colour, new(at, 0.5f));
        to.Add(point + side, colour, new(at, 1));
        // Widens is the same for the whole band, so sections have 3 vertices throughout, or 2: the
        // offsets from last rely on it.
        if (last >= 0 && widens) {
            to.Triangle(last, last + 1, first);
            to.Triangle(last + 1, first + 1, first);
            to.Triangle(last + 1, first + 2, first + 1);
            to.Triangle(last + 1, last + 2, first + 2);
        } else if (last >= 0) {
            to.Triangle(last, first + 1, first);
            to.Triangle(last, last + 1, first + 1);
        }
        last = first;
    }
}
