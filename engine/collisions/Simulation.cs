/*
 * Advances the physics by a span of time and decides which colliders may stop each other. Run cuts
 * the span into equal steps, and Once takes the colliders and bodies through each: follow,
 * prepare, solve, finish, correct, then report the contacts. Stops and FindObstacle read the layer
 * masks in Ignored, which Ignore and Reset change.
 */
namespace Engine.Collisions;

/// <summary>Moves the bodies.</summary>
static class Simulation {
    const float LongestStep = 0.034f, LongestRun = 60;

    public static readonly int[] Ignored = new int[32];        // for each layer those that it passes through
    /// <summary>
    /// Set while steps run, so that code called from within a step can't start another. The finally
    /// block clears it even when a step throws.
    /// </summary>
    static bool isRunning;

    public static void Run(float seconds) {
        // Written as a negation so that NaN is turned away along with zero and negative times.
        if (!(seconds > 0) || !float.IsFinite(seconds)) return;
        if (isRunning) throw new InvalidOperationException("A step can't begin within another one");
        if (seconds > LongestRun) Log.Warning($"Bodies can't move by {seconds} s at once: it is {LongestRun} s");
        seconds = Math.Min(seconds, LongestRun);
        isRunning = true;
        try {
            // Rounded up, so no step exceeds LongestStep: 0.1 s gives 3 steps of about 0.033 s.
            int steps = (int)Math.Ceiling(seconds / LongestStep);
            for (int i = 0; i < steps; i++) Once(seconds / steps);
        } finally { isRunning = false; }
    }

    public static void Ignore(int layerA, int layerB, bool ignore) {
        if ((uint)layerA > 31 || (uint)layerB > 31) throw new ArgumentOutOfRangeException(nameof(layerA), "Layers are 0 to 31");
        // Both masks change together, so AreIgnored answers the same in either order.
        Ignored[layerA] = ignore ? Ignored[layerA] | 1 << layerB : Ignored[layerA] & ~(1 << layerB);
        Ignored[layerB] = ignore ? Ignored[layerB] | 1 << layerA : Ignored[layerB] & ~(1 << layerA);
    }

    /// <summary>Whether two colliders stop each other, if they meet.</summary>
    public static bool Stops(Proxy a, Proxy b) =>
        a.Carrier != b.Carrier && a.TouchesBodies && b.TouchesBodies && !a.Collider.IsTrigger && !b.Collider.IsTrigger
        && !AreIgnored(a.Collider.SceneObject.Layer, b.Collider.SceneObject.Layer);

    public static bool AreIgnored(int layerA, int layerB) => (Ignored[layerA] >> layerB & 1) != 0;

    /// <summary>The first thing that can't be pushed away on the way of a collider's middle.</summary>
    public static bool FindObstacle(Proxy of, Vector3 way, float length, out float distance) {
        var ray = new Ray(of.Shape.Centre, way);
        var normal = Vector3.Zero;
        distance = length;
        var walk = new TreeWalk(new(ray.Origin, ray.Direction));
        // A collider without a carrier passes this pattern too, so it counts as an obstacle like a
        // kinematic one.
        while (walk.Next(distance) is { } other)
            if (other.Carrier is not { IsKinematic: false } && Stops(of, other)) other.Shape.Meets(ray, ref distance, ref normal);
        return distance < length;
    }

    public static void Reset() => Array.Clear(Ignored);

    static void Once(float seconds) {
        Colliders.Follow();
        var bodies = Carrier.All;
        for (int i = 0; i < bodies.Count; i++) bodies[i].Prepare(seconds);
        Contacts.Begin();
        if (bodies.Count > 0) Colliders.World.Step(seconds, multiThread: false);
        for (int i = 0; i < bodies.Count; i++) bodies[i].Finish();
        // Bodies can hang below others, which have just carried them along.
        for (bool again = true; again;) { again = false; foreach (var body in bodies) again |= body.Correct(); }
        Contacts.Report();
    }
}
