/*
 * Compares two ways to copy the stored members of a component: Written is partial, so generated
 * code can extend it, and Reflected is not. Run first calls First, which times the first copy on
 * nine closed types of each kind, and then uses Copy to time later copies on types that are
 * already known. The order matters, because a copy made earlier would turn a first use into a
 * later one.
 */
using System.Diagnostics;
using System.Numerics;
using Engine;
using Engine.Maths;
using Engine.Scenes;

namespace Bench;

public static partial class StoredBench {
    // Each struct as a type argument makes a class that nobody has used before.
    struct A; struct B; struct C; struct D; struct E; struct F; struct G; struct H; struct I;

    sealed partial class Written<T> : Component where T : struct {
        [Stored] public float Speed { get; set; }
        [Stored] public float Height { get; set; }
        [Stored] public int Count { get; set; }
        [Stored] public string Text { get; set; } = "";
        [Stored] public bool Flag { get; set; }
        [Stored] Vector3 place;
        [Stored] Colour tint;
        [Stored] Transform? target;
        [Stored] int number;
        [Stored] float weight;
        public override string ToString() => $"{place}{tint}{target}{number}{weight}";
    }

    /// <summary>
    /// Has the same ten stored members as Written. A member added to one has to be added to the
    /// other, or the two timings no longer cover equal work.
    /// </summary>
    sealed class Reflected<T> : Component where T : struct {
        [Stored] public float Speed { get; set; }
        [Stored] public float Height { get; set; }
        [Stored] public int Count { get; set; }
        [Stored] public string Text { get; set; } = "";
        [Stored] public bool Flag { get; set; }
        [Stored] Vector3 place = default;
        [Stored] Colour tint = default;
        [Stored] Transform? target = null;
        [Stored] int number = 0;
        [Stored] float weight = 0;
        public override string ToString() => $"{place}{tint}{target}{number}{weight}";
    }

    [Bench("engine/stored", "copies of a component with 10 stored members, by accessors from the compiler and by reflection")]
    public static void Run(BenchReport report) {
        Type[] fresh = [typeof(A), typeof(B), typeof(C), typeof(D), typeof(E), typeof(F), typeof(G), typeof(H), typeof(I)];
        double written = First(typeof(Written<>), fresh), reflected = First(typeof(Reflected<>), fresh);
        report.Line($"first use: {BenchReport.Text(written)}, by reflection {BenchReport.Text(reflected)}: {reflected / written:0.0} times as fast");
        Written<A> copy = new();
        Reflected<A> other = new();
        Action ours = Copy(new Written<A> { Speed = 2, Count = 3, Text = "text" }, copy);
        Action theirs = Copy(new Reflected<A> { Speed = 2, Count = 3, Text = "text" }, other);
        report.Compare("a later copy",
            () => { ours(); return (copy.Speed, copy.Count, copy.Text); }, "by reflection",
            () => { theirs(); return (other.Speed, other.Count, other.Text); });
    }

    /// <summary>
    /// Looks the type up once, outside the returned action, so that the later timing holds the copy
    /// alone.
    /// </summary>
    static Action Copy<T>(T from, T to) where T : Component {
        var type = StoredType.Of(typeof(T));
        return () => type.Copy(from, to);
    }

    /// <summary>
    /// The runtime compiles code separately for each struct type argument, so each closed type
    /// gives one fresh sample.
    /// </summary>
    static double First(Type kind, Type[] fresh) {
        var times = new List<double>();
        foreach (var argument in fresh) {
            var type = kind.MakeGenericType(argument);
            // Both objects exist before the clock starts, which keeps their construction out of
            // the sample; the lookup in StoredType.Of is inside it.
            object from = Activator.CreateInstance(type)!, to = Activator.CreateInstance(type)!;
            long start = Stopwatch.GetTimestamp();
            StoredType.Of(type).Copy(from, to);
            times.Add(Stopwatch.GetElapsedTime(start).TotalSeconds);
        }
        // With nine samples the middle one has index 4, so a single slow outlier hardly shifts the
        // result.
        times.Sort();
        return times[times.Count / 2];
    }
}
