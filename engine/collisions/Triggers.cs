/*
 * Finds overlaps that involve a trigger and tells both sides when one begins or ends. Look
 * searches the tree around the carriers' parts, notes what overlaps in the pairs, turns new and
 * ended pairs into reports, and sends those last. The pairs outlast the call, so that the next one
 * can tell what has changed; Stop empties them.
 */
using Engine.Scenes;

namespace Engine.Collisions;

/// <summary>Who is in which trigger, and the telling of it.</summary>
static class Triggers {
    static readonly Pairs pairs = new();
    static readonly List<(Collider Own, SceneObject? Body, Collider Other, bool Entered)> reports = [];

    public static void Look() {
        // Pairs left from before keep this going without any trigger, or their ends would go
        // untold.
        if (pairs.Count == 0 && (Carrier.All.Count == 0 || Colliders.TriggerCount == 0)) return;
        Colliders.Follow();
        pairs.Begin();
        if (Colliders.TriggerCount > 0)
            foreach (var body in Carrier.All)
                foreach (var part in body.Parts)
                    if (part.TouchesBodies && part.IsInTree) LookAround(part);

        reports.Clear();
        foreach (var pair in pairs.All) {
            bool ended = pairs.HasEnded(pair);
            if (!ended && !pair.IsNew) continue;
            reports.Add((pair.A.Collider, pair.BodyA, pair.B.Collider, !ended));
            reports.Add((pair.B.Collider, pair.BodyB, pair.A.Collider, !ended));
            if (ended) pairs.Drop(pair);
        }
        // Counted by index, as a receiver may call Stop, which empties the list and so ends the
        // loop.
        for (int i = 0; i < reports.Count; i++) {
            var (own, body, other, entered) = reports[i];
            Contacts.Tell(own, body, (own, other, entered),
                static (component, news) => (component as ITriggerReceiver)?.OnTrigger(news.own, news.other, news.entered));
        }
    }

    public static void Stop() { pairs.Clear(); reports.Clear(); }

    static void LookAround(Proxy part) {
        var box = part.Shape.Bounds;
        var walk = new TreeWalk(new(box.Centre, default, box.Extents));
        while (walk.Next(0) is { } other) {
            bool triggers = other.Collider.IsTrigger || part.Collider.IsTrigger && other.Carrier != null;
            if (!triggers || other.Carrier == part.Carrier || !other.TouchesBodies || !part.Shape.Overlaps(other.Shape)) continue;
            // Lower id first: two parts that find each other are noted in the same order both
            // times.
            if (part.Id < other.Id) pairs.Note(part, other); else pairs.Note(other, part);
        }
    }
}
