namespace Engine.UI;

/// <summary>A polygon round the middle of its rectangle, such as a chart of abilities. The first corner lies at the top, the others follow clockwise.</summary>
public partial class Polygon : Graphic {
    const int MostSides = 1000;                         // more look like a circle, too

    int sides = 3;

    /// <summary>The number of corners.</summary>
    [Stored] public int Sides { get => sides; set { if (sides != value) { sides = value; MarkGeometry(); } } }

    /// <summary>How far out each corner lies, as fractions of half the size: one more than there are sides, the last closes it. Missing ones are 1.</summary>
    [Stored] public List<float> Distances { get; private set; } = [];

    /// <summary>Kept for tweens.</summary>
    public int TargetSides { get; set; }

    /// <summary>Kept for tweens.</summary>
    public List<float> TargetDistances { get; } = [];

    /// <summary>Shows other corners.</summary>
    public void Draw(int sides, List<float> distances) {
        this.sides = sides;
        if (distances != Distances) {
            Distances.Clear();
            Distances.AddRange(distances);
        }
        MarkGeometry();
    }

    /// <inheritdoc/>
    protected override void FillMesh(UIMesh mesh) {
        if (sides < 3) return;
        int shown = Math.Min(sides, MostSides);
        var area = Rect.Area;
        Colour32 colour = Colour;
        mesh.Vertices.Add(mesh.At(area.Centre.X, area.Centre.Y, colour, 0.5f, 0.5f));
        for (int i = 0; i <= shown; i++) {
            var (sin, cos) = MathF.SinCos(MathF.Tau * i / shown);
            var at = new Vector2(sin, cos) * (i < Distances.Count ? Distances[i] : 1) / 2 + new Vector2(0.5f);
            mesh.Vertices.Add(mesh.At(area.X + area.Width * at.X, area.Y + area.Height * at.Y, colour, at.X, at.Y));
            if (i > 0) mesh.AddTriangle(0, i, i + 1);
        }
    }
}
