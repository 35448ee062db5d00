using System.Numerics;
using Engine;

namespace Builder;

/// <summary>An oval or a rectangle on the ground, turned as one likes.</summary>
readonly struct GroundArea {
    public readonly Vector2 Centre, Half;
    readonly Vector2 right;

    public GroundArea(ContentNode shape) {
        Centre = Ground.Place(Ground.Needed(shape, "at"));
        var size = Ground.Needed(shape, "size").Numbers(2);
        if (!(size[0] > 0 && size[1] > 0)) throw shape.Get("size")!.Fault("expected sizes above 0");
        Half = new(size[0] / 2, size[1] / 2);
        var (sin, cos) = MathF.SinCos((shape.Get("turn")?.Number ?? 0) * MathF.PI / 180);
        right = new(cos, -sin);
    }

    public float Reach => Half.Length();

    Vector2 Inside(Vector2 place) => new Vector2(Vector2.Dot(place - Centre, right), Vector2.Dot(place - Centre, new(-right.Y, right.X))) / Half;

    /// <summary>0 in the middle, 1 at the edge of the oval.</summary>
    public float Round(Vector2 place) => Inside(place).Length();

    /// <summary>Metres to the edge of the rectangle, below 0 outside.</summary>
    public float Edge(Vector2 place) {
        var left = (Vector2.One - Vector2.Abs(Inside(place))) * Half;
        return MathF.Min(left.X, left.Y);
    }
}

/// <summary>Rises from its edge to the middle. With a small "soft" it is a rock with a flat top.</summary>
readonly struct Hill(ContentNode hill, bool isIsland) {
    public readonly GroundArea Area = new(hill);
    public readonly bool IsIsland = isIsland;
    readonly float height = Ground.Needed(hill, "height").Number;
    readonly float soft = hill.Get("soft")?.Number is not { } part ? 1
        : part is > 0 and <= 1 ? part : throw hill.Get("soft")!.Fault("expected more than 0, up to 1");

    public float Height(Vector2 place) => height * Ground.Soft((1 - Area.Round(place)) / soft);
}

/// <summary>A level place with soft edges, where a scene of its own may stand.</summary>
sealed class GroundPlace(string name, ContentNode place) {
    public readonly string Name = name;
    public readonly Vector2 Centre = Ground.Place(Ground.Needed(place, "at"));
    public readonly float Radius = Ground.Needed(place, "radius").Number, Turn = place.Get("turn")?.Number ?? 0;
    public readonly bool IsAsFound = place.Get("height") == null;
    /// <summary>Without one, that of the ground there.</summary>
    public float Height = place.Get("height")?.Number ?? float.NaN;

    /// <summary>Within so many metres there is bare earth, beyond it grass.</summary>
    public readonly float Trodden = place.Get("trodden") is not { } trodden ? Ground.Needed(place, "radius").Number
        : trodden.Number is > 0 and var metres ? metres : throw trodden.Fault("expected more than 0");

    public float Share(Vector2 at) => Within(at, Radius);
    public float Earth(Vector2 at) => Within(at, Trodden);
    float Within(Vector2 at, float metres) => 1 - Ground.Soft((Vector2.Distance(at, Centre) / metres - 1) / 0.7f);
}

/// <summary>A road or a river, with the height of its bed along the way.</summary>
sealed record GroundWay(string Name, GroundLine Line, float Width) {
    public GroundWay? Around(Vector2 centre, float radius, float reach) => Line.Around(centre, radius, reach) is { } near ? this with { Line = near } : null;
}
