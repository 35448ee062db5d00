using System.Numerics;
using System.Security.Cryptography;
using Engine;
using Engine.Maths;

namespace Builder;

/// <summary>A ground as its field has it: quick to ask at many places, and just as it is drawn.</summary>
sealed class GroundPoints(Ground ground, GroundField field, List<string> kinds) {
    public Ground Ground => ground;
    public GroundField Field => @field;

    /// <summary>Says all that it depends on.</summary>
    public string Key { get; private init; } = "";

    // That of the last level: several files in a row ask for the same one.
    static (string Key, GroundField Field)? last;

    readonly float step = ground.Size / (field.Side - 1);
    readonly Vector3[] colours = [.. kinds.Select(GroundMesh.ColourOf)];

    /// <summary>That of a level; none when it has no "ground". Working it out takes long, so all who ask share it.</summary>
    public static GroundPoints? Of(Source file, ContentNode level) {
        if (level.Get("ground") is not { } name) return null;
        byte[] rules = file.Open(name.Text) ?? throw name.Fault($"there is no file \"{name.Text}\"");
        var ground = new Ground(ContentNode.Read(name.Text, rules));
        var kinds = Ground.Needed(Ground.Needed(level, "terrain"), "layers").List;
        var texts = kinds.ConvertAll(static k => k.Text);
        string key = $"{Ground.Version} {string.Join(' ', texts)} {Convert.ToHexString(SHA256.HashData(rules))}";
        if (last is not (var known, var field) || known != key) {
            field = GroundField.FromBytes(file.Once("field", key, () => ground.ToField(kinds).ToBytes(), name.Text), kinds.Count);
            last = (key, field);
        }
        return new(ground, field, texts) { Key = key };
    }

    public Vector3 At(Vector2 place) {
        var at = (place - ground.Corner) / step;
        return new(place.X, Grid.Between(field.Heights, field.Side, field.Side, at.X, at.Y) / 65535 * ground.Tall + ground.Lowest, place.Y);
    }

    /// <summary>Which way the ground points up there.</summary>
    public Vector3 Normal(Vector2 place) {
        var (aside, ahead) = (new Vector2(step, 0), new Vector2(0, step));
        return Vector3.Normalize(new(At(place - aside).Y - At(place + aside).Y, step * 2, At(place - ahead).Y - At(place + ahead).Y));
    }

    /// <summary>How much of a kind of ground lies there, from 0 to 1.</summary>
    public float Cover(Vector2 place, string kind) {
        var at = Vector2.Clamp((place - ground.Corner) / step + new Vector2(0.5f), default, new(field.Side - 1));
        return kinds.IndexOf(kind) is >= 0 and var layer ? field.Cover[layer][(int)at.Y * field.Side + (int)at.X] / 255f : 0;
    }

    /// <summary>How much of each kind lies there and round it: without its steps, a road that lies askew has straight edges.</summary>
    public float[] Kinds(Vector2 place) => [.. kinds.Select(kind => {
        float sum = 0;
        for (int x = -1; x <= 1; x++)
            for (int y = -1; y <= 1; y++) sum += Cover(place + new Vector2(x, y) * step, kind) * (2 - Math.Abs(x)) * (2 - Math.Abs(y)) / 16;
        return sum;
    })];

    public Vector3 ColourOf(int kind) => colours[kind];

    /// <summary>The colour of what lies there, in wide warm and cool spots.</summary>
    public Colour Colour(Vector2 place) {
        var sum = Vector3.Zero;
        foreach (string kind in kinds) sum += GroundMesh.ColourOf(kind) * Cover(place, kind);
        sum *= Vector3.One + Noise.At(place.X, place.Y, 19, 90) * new Vector3(0.16f, 0.09f, -0.1f) + Noise.At(place.X, place.Y, 5, 91) * new Vector3(0.07f);
        return new(sum.X, sum.Y, sum.Z);
    }
}
