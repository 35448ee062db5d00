/*
 * Leads the same crowd through AOIWorld and through PlainGrid and compares the time of a step.
 * Walkers supplies the positions; Run loads both sides, prints what they see at first, and then
 * times the steps. The world reports changes through a callback, while the grid finds them only in
 * Look, which has to follow the moves.
 */
using System.Diagnostics;
using System.Numerics;
using Kestrix.GameHost.AOI.Internal;

namespace Bench.GameHost;

/// <summary>10,000 people walk through a space of 2 by 2 km, 20 steps a second, and each sees 50 m far.</summary>
public static class SightBench {
    const int Count = 10_000;
    const float Side = 2000, Range = 50, StepLength = 0.25f;

    sealed class Walkers {
        /// <summary>
        /// The fixed seed gives two Walkers the same places and steps, so both sides get the same
        /// crowd.
        /// </summary>
        readonly Random random = new(5);
        readonly Vector3[] pos = new Vector3[Count];
        readonly Vector3[] step = new Vector3[Count];
        int steps;

        public Walkers() {
            for (int i = 0; i < Count; i++) {
                pos[i] = new Vector3(random.NextSingle() * Side, 0, random.NextSingle() * Side);
                (float sin, float cos) = MathF.SinCos(random.NextSingle() * MathF.Tau);
                step[i] = new Vector3(sin, 0, cos) * StepLength;
            }
        }

        public Vector3 this[int i] => pos[i];

        /// <summary>Twenty steps there, twenty back: what grows with the crowd has its size after one round.</summary>
        public void Walk() {
            // Calls 0 to 19 add the step, 20 to 39 subtract it, and call 40 adds again, so nobody
            // gets farther than about 20 x 0.25 = 5 m from the start.
            float sign = steps++ / 20 % 2 == 0 ? 1 : -1;
            for (int i = 0; i < Count; i++) pos[i] += sign * step[i];
        }
    }

    [Bench("gamehost/sight", "a step of 10,000 walkers who see 50 m far: the sorted range lists, and a plain grid hash")]
    public static void Run(BenchReport report) {
        var walkers = new Walkers();
        var world = new AOIWorld(AOIAlogrithm.CrossLinkedList, 0);
        var grid = new PlainGrid(Range);
        string[] ids = new string[Count];
        long enters = 0, leaves = 0;
        // Attached before the first actor is added, so that the sights of the loading phase are
        // counted too.
        world.AOIEventCallback += (_, _, isEnter) => _ = isEnter ? enters++ : leaves++;
        long start = Stopwatch.GetTimestamp();
        for (int i = 0; i < Count; i++) {
            ids[i] = $"{i:x24}";
            world.AddActor(ids[i], walkers[i], false, null);
            world.AddAOI(ids[i], AOIWorld.PRIMARY_AOI_NAME, new AOISettings { Radius = Range });
        }
        report.Line($"all come in one by one: {BenchReport.Text(Stopwatch.GetElapsedTime(start).TotalSeconds / Count)} each");
        for (int i = 0; i < Count; i++) grid.Add(walkers[i]);
        grid.Look();
        report.Line($"both see {enters} and {grid.Enters} at first");

        // A second crowd at the starting places, because each side walks its own people and must
        // not move those of the other.
        var others = new Walkers();
        void Step() {
            walkers.Walk();
            for (int i = 0; i < Count; i++) world.MoveActor(ids[i], walkers[i]);
        }
        // Enters less leaves is the number of sights that hold now, so the two results can be
        // compared after equal numbers of steps.
        report.Compare("step", () => { Step(); return enters - leaves; }, "grid hash", () => {
            others.Walk();
            for (int i = 0; i < Count; i++) grid.Move(i, others[i]);
            grid.Look();
            return grid.Enters - grid.Leaves;
        });
        // The sum counts both kinds of notice, whereas in the difference an enter and a leave
        // would cancel out.
        long before = enters + leaves;
        Step();
        report.Line($"{enters + leaves - before} notices in a step");
        report.Allocated("step", Step);
    }
}
