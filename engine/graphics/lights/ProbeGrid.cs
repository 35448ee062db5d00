namespace Engine.Graphics;

/// <summary>Stored light at evenly spaced points over a ground, in rows from the corner with the lowest x and z.</summary>
public sealed class ProbeGrid {
    const float Low = 5, High = 14, Below = 4;          // metres over and under the ground between which its light gives way to the open sky

    /// <summary>Numbers of each point in <see cref="Lamps"/>: the three channels.</summary>
    public const int LampNumbers = 12;

    /// <summary>The first point, along x and z.</summary>
    public required Vector2 Corner { get; init; }
    /// <summary>Metres between neighbours.</summary>
    public required float Step { get; init; }
    /// <summary>Points along x and along z: at least two.</summary>
    public required int Width { get; init; }
    /// <summary>Points along x and along z: at least two.</summary>
    public required int Depth { get; init; }
    /// <summary>How high the ground lies at each point.</summary>
    public required Half[] Heights { get; init; }
    /// <summary>How much of the sky is seen from each: 255 for all of it.</summary>
    public required byte[] Sky { get; init; }
    /// <summary>What lamps bring to each; empty for a grid without lamps.</summary>
    public required Half[] Lamps { get; init; }

    /// <summary>The ground below a point.</summary>
    public Vector3 GroundAt(int x, int z) => new(Corner.X + x * Step, (float)Heights[z * Width + x], Corner.Y + z * Step);

    /// <summary>Puts its light over that of a coarser grid. Towards its edge the other one comes through.</summary>
    internal void Cover(Vector3 place, ref ProbeLight light) {
        float x = (place.X - Corner.X) / Step, z = (place.Z - Corner.Y) / Step;
        float share = Math.Min(1, Math.Min(Math.Min(x, Width - 1 - x), Math.Min(z, Depth - 1 - z)));
        if (!(share > 0)) return;
        int left = Math.Min((int)x, Width - 2), near = Math.Min((int)z, Depth - 2);
        var (here, height) = (default(ProbeLight), 0f);
        for (int k = 0; k < 2; k++)
            for (int i = 0; i < 2; i++) {
                float part = (i == 0 ? 1 - (x - left) : x - left) * (k == 0 ? 1 - (z - near) : z - near);
                int at = (near + k) * Width + left + i;
                height += part * (float)Heights[at];
                here.Reach.X += part * Sky[at] / 255;
                if (Lamps.Length == 0) continue;
                var lamps = Lamps.AsSpan(at * LampNumbers, LampNumbers);
                here.Red += Numbers(lamps) * part;
                here.Green += Numbers(lamps[4..]) * part;
                here.Blue += Numbers(lamps[8..]) * part;
                here.Reach.Y += part;
            }
        float up = place.Y - height, away = Math.Clamp(Math.Max((up - Low) / (High - Low), -up / Below - 1), 0, 1);
        light = ProbeLight.Mix(light, ProbeLight.Mix(here, ProbeLight.Open, away), share);
    }

    static Vector4 Numbers(ReadOnlySpan<Half> from) => new((float)from[0], (float)from[1], (float)from[2], (float)from[3]);
}
