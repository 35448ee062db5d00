/*
 * Keeps a plain model of actors, areas and followed ones, against which AOIWorldTests checks the
 * real world. Callers change Actors directly and then call Look, which brings each area's Inside
 * up to date; Seen only reads what is there. Look is due after each change of place, radius or
 * membership, because a picky area judges a subject once, on entry.
 */
using System.Numerics;

namespace GameHost.Tests.AOI;

/// <summary>Who sees whom, by looking at every pair after every change.</summary>
sealed class SlowWorld {
    public sealed class Area(float radius, bool picky) {
        public float Radius = radius;
        public readonly bool Picky = picky;
        /// <summary>
        /// The value tells whether the subject was accepted when it came in; those refused stay
        /// listed, so that they are not judged again.
        /// </summary>
        public readonly Dictionary<string, bool> Inside = [];
    }

    public sealed class Actor {
        public Vector3 Pos;
        public bool IsPrivate;
        public readonly Dictionary<string, Area> Areas = [];
        public readonly HashSet<string> Follows = [];
    }

    public Dictionary<string, Actor> Actors { get; } = [];

    /// <summary>What a picky area lets be seen, judged where the subject comes in.</summary>
    public static bool Accepts(Vector3 pos) => ((int)pos.X & 1) == 0;

    public void Remove(string who) {
        Actors.Remove(who);
        // Areas may still list the removed one until the next Look, where Holds no longer finds
        // it.
        foreach (Actor other in Actors.Values) other.Follows.Remove(who);
    }

    public void Look() {
        foreach ((string id, Actor actor) in Actors) {
            foreach (Area area in actor.Areas.Values) {
                foreach (string gone in area.Inside.Keys.Where(other => !Holds(actor, area, other)).ToArray()) area.Inside.Remove(gone);
                foreach (string other in Actors.Keys) {
                    // TryAdd keeps the first verdict: who enters at X = 4 stays seen at 5, but who
                    // leaves and returns at 5 is not.
                    if (other != id && Holds(actor, area, other)) area.Inside.TryAdd(other, !area.Picky || Accepts(Actors[other].Pos));
                }
            }
        }
    }

    bool Holds(Actor actor, Area area, string id) {
        // Written as a negation so that NaN is turned away along with zero and negative radii.
        if (!(area.Radius > 0) || actor.IsPrivate || !Actors.TryGetValue(id, out Actor? other) || other.IsPrivate) return false;
        return InRange(actor.Pos.X, area.Radius, other.Pos.X) && InRange(actor.Pos.Z, area.Radius, other.Pos.Z);
    }

    static bool InRange(float center, float radius, float at) => center - radius <= at && at <= center + radius;

    public IEnumerable<(string, string)> Seen() =>
        from observer in Actors
        let within = observer.Value.Areas.Values.SelectMany(area => area.Inside.Where(inside => inside.Value).Select(inside => inside.Key))
        from subject in within.Concat(observer.Value.Follows).Distinct()
        select (observer.Key, subject);
}
