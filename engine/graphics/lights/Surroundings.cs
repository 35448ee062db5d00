using Engine.Scenes;

namespace Engine.Graphics;

/// <summary>
/// The light of probes for each thing that is seen and has no lightmap, in one buffer that every shader reads. It is looked up where the thing
/// stands, and again only when that has moved, or while other probes come in place of the old ones.
/// </summary>
internal static unsafe class Surroundings {
    const float Change = 2.5f,                          // seconds from one set to the next
        Moved = 0.1f, Largest = 12;                     // metres: what is larger stands in more than one light
    const int Turns = 8;                                // meanwhile each thing is looked up in one of so many frames: all of them in each would be felt

    static readonly Stack<int> free = [];
    static ProbeLight[] lights = [];
    static int used, first = int.MaxValue, last = -1;   // the changed ones
    static GpuBuffer? buffer;
    static LightProbes? probes;
    static float left, step = 1;                        // of the change: seconds, and the part of the way that things go at their turn
    static int frame, lastTurns;                        // frames of all changes; and those left in which things go the rest of the way

    /// <summary>Rises when it is the turn of a thing to get other light.</summary>
    public static int VersionOf(int slot) => (frame + slot % Turns) / Turns;

    /// <summary>Other probes are coming in place of the old ones.</summary>
    public static bool IsChanging => lastTurns > 0;

    /// <summary>Before the cameras draw.</summary>
    public static void Follow() {
        var now = SceneEnvironment.Current.Probes;
        if (!now.Alive()) now = null;
        if (now != probes) (probes, left, lastTurns) = (now, Change, Turns);
        step = 1;
        if (!IsChanging) return;
        frame++;
        if (left <= 0) { lastTurns--; return; }
        step = Math.Min(1, Turns * Time.Delta / (left + (Turns - 1) * Time.Delta));
        left -= Time.Delta;
    }

    /// <summary>So far from where its light was looked up that it may be another one.</summary>
    public static bool IsElsewhere(Vector3 centre, Vector3 litAt) => Vector3.DistanceSquared(centre, litAt) >= Moved * Moved;

    /// <summary>The renderer's box is somewhere else, or the probes are others.</summary>
    public static void LookUp(Renderer renderer, int version, Vector3 centre, Vector3 extents) {
        if (probes == null && renderer.Surroundings < 0) return;
        bool isFirst = renderer.LitVersion < 0;
        // What moves has no more turns than what stands.
        if (renderer.LitVersion == version && (left > 0 || !IsElsewhere(centre, renderer.LitAt))) return;
        (renderer.LitVersion, renderer.LitAt) = (version, centre);
        var light = probes == null || renderer.LightmapIndex >= 0 || extents.LengthSquared() > Largest * Largest ? ProbeLight.Open : probes.At(centre);
        if (renderer.Surroundings < 0) {
            if (light.Reach is { X: > 0.995f, Y: 0 }) return;      // nothing round it
            renderer.Surroundings = Take();
            lights[renderer.Surroundings] = ProbeLight.Open;
        }
        int at = renderer.Surroundings;
        lights[at] = isFirst ? light : ProbeLight.Mix(lights[at], light, step);
        (first, last) = (Math.Min(first, at), Math.Max(last, at));
    }

    /// <summary>The renderer is not shown any more.</summary>
    public static void Give(Renderer renderer) {
        if (renderer.Surroundings >= 0) free.Push(renderer.Surroundings);
        (renderer.Surroundings, renderer.LitVersion) = (-1, -1);
    }

    static int Take() {
        if (free.TryPop(out int at)) return at;
        if (used == lights.Length) Array.Resize(ref lights, Math.Max(256, used * 2));
        return used++;
    }

    /// <summary>Brings what has changed to the GPU.</summary>
    public static void Send() {
        if (last < 0 || GlContext.Current == null) return;
        if (!buffer.Alive() || buffer.Count < lights.Length) {
            buffer.DestroyNow();
            buffer = new(lights.Length, sizeof(ProbeLight), "Surroundings");
            ShaderValues.Global.SetBuffer("engine_Surroundings", buffer);
            (first, last) = (0, used - 1);
        }
        CommandList.Now.Write(buffer, new ReadOnlySpan<ProbeLight>(lights, first, last - first + 1), first * sizeof(ProbeLight));
        (first, last) = (int.MaxValue, -1);
    }

    public static void Forget() {
        free.Clear();
        (lights, used, first, last, buffer, probes, left, step, lastTurns) = ([], 0, int.MaxValue, -1, null, null, 0, 1, 0);
    }
}
