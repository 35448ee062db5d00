/*
 * Holds each player's whole playerInfo as last set, and beside it columns with the few values that
 * stepping needs; the current time and picture are those in the columns. Columns.Step moves eight
 * rows at once and hands difficult groups to EffectPlayerJobSystem.Playback, row by row. Index i
 * is the same player in each column. Adding or removing may move the memory, so Look fetches the
 * pointers again, and a copy of All from before must not be used after that.
 */
using System.Runtime.Intrinsics;
using Engine.Native;
using playerInfo = Client.Stage.EffectPlayerJobSystem.playerInfo;

namespace Client.Stage;

/// <summary>How far all baked players are. What changes in each frame lies in columns, so that a processor moves eight on at once.</summary>
sealed unsafe class PlaybackTable : IDisposable {
    /// <summary>The columns, for a job.</summary>
    public struct Columns {
        public float* Passed, Speed, Interval;          // a speed of 0: it stands
        public int* Index, Count, First, Shown;         // a first picture below 0: it doesn't repeat
        public playerInfo* Infos;                       // all of it, as it was when somebody set it

        public readonly playerInfo this[int i] {
            // Only time and picture are taken from the columns. The quick way in Step changes
            // nothing else, and whatever ends playing goes through the setter.
            get => Infos[i] with { switchIntervalAcc = Passed[i], currentIndex = Index[i] };
            set {
                Infos[i] = value;
                // Three reasons to stand become one speed of 0, which the vector code can test at
                // once. The real speed stays in Infos.
                bool stands = !value.isPlaying || value.isPaused || !(value.switchInterval > 0);
                (Passed[i], Speed[i], Interval[i]) = (value.switchIntervalAcc, stands ? 0 : value.simulationSpeed, value.switchInterval);
                // A loop start outside the pictures, also a negative one, counts as 0.
                int loopsFrom = (uint)value.LoopingIndex < (uint)value.frameCount ? value.LoopingIndex : 0;
                (Index[i], Count[i], First[i]) = (value.currentIndex, value.frameCount, value.Looping ? loopsFrom : -1);
            }
        }

        /// <summary>Moves eight players on. Most of them wait, or come to their next picture; else each goes its own way.</summary>
        public readonly void Step(int at, float delta) {
            var (speed, interval) = (Vector256.Load(Speed + at), Vector256.Load(Interval + at));
            var passed = Vector256.Load(Passed + at) + speed * delta;
            // The speed is tested too, because a standing player may have an interval of 0 and
            // would otherwise seem due.
            var due = (Vector256.GreaterThanOrEqual(passed, interval) & Vector256.GreaterThan(speed, Vector256<float>.Zero)).AsInt32();
            if (due == Vector256<int>.Zero) {
                passed.Store(Passed + at);
                return;
            }
            var (index, count, first) = (Vector256.Load(Index + at), Vector256.Load(Count + at), Vector256.Load(First + at));
            var (left, next) = (passed - interval, index + Vector256<int>.One);
            // With 4 pictures and a loop from 1, index 3 gives next 4, which equals count, so
            // picture 1 follows.
            var repeats = Vector256.Equals(next, count) & Vector256.GreaterThanOrEqual(first, Vector256<int>.Zero);
            // Special are due players that have time left for yet another picture, or that reach
            // the end without repeating.
            var special = due & (Vector256.GreaterThanOrEqual(left, interval).AsInt32() | Vector256.GreaterThanOrEqual(next, count) & ~repeats);
            if (special == Vector256<int>.Zero) {
                Vector256.ConditionalSelect(due.AsSingle(), left, passed).Store(Passed + at);
                Vector256.ConditionalSelect(due, Vector256.ConditionalSelect(repeats, first, next), index).Store(Index + at);
                return;
            }
            // Nothing has been stored yet, so all eight start from their old time, also those that
            // only wait. Storing passed before this would count delta twice.
            for (int i = at; i < at + Vector256<float>.Count; i++) {
                if (Speed[i] == 0) continue;
                var info = this[i];
                EffectPlayerJobSystem.Playback(ref info, delta);
                // The setter works out the speed again, so a player that has just ended stands
                // from now on.
                this[i] = info;
            }
        }
    }

    readonly DynamicNativeArray<float> passed = new(Lifetime.Permanent), speed = new(Lifetime.Permanent), interval = new(Lifetime.Permanent);
    readonly DynamicNativeArray<int> index = new(Lifetime.Permanent), count = new(Lifetime.Permanent);
    readonly DynamicNativeArray<int> first = new(Lifetime.Permanent), shown = new(Lifetime.Permanent);
    readonly DynamicNativeArray<playerInfo> infos = new(Lifetime.Permanent);

    public int Count => infos.Count;

    /// <summary>Until players come or go.</summary>
    public Columns All { get; private set; }

    /// <summary>Whoever is changed shows his picture anew.</summary>
    public playerInfo this[int i] {
        get => All[i];
        set {
            // The copy points to the same memory, so writing through it changes the table.
            var all = All;
            (all[i], all.Shown[i]) = (value, -1);
        }
    }

    public void Add(playerInfo info) {
        foreach (var column in (ReadOnlySpan<DynamicNativeArray<float>>)[passed, speed, interval]) column.Add(0);
        foreach (var column in (ReadOnlySpan<DynamicNativeArray<int>>)[index, count, first, shown]) column.Add(0);
        infos.Add(info);
        // The columns may have grown into new memory, so the pointers must be renewed before the
        // row is filled through them.
        Look();
        this[Count - 1] = info;
    }

    public void RemoveAtSwapBack(int i) {
        foreach (var column in (ReadOnlySpan<DynamicNativeArray<float>>)[passed, speed, interval]) column.RemoveAtSwapBack(i);
        foreach (var column in (ReadOnlySpan<DynamicNativeArray<int>>)[index, count, first, shown]) column.RemoveAtSwapBack(i);
        infos.RemoveAtSwapBack(i);
        Look();
        // Count is now the place just freed. It still lies inside the memory after shrinking: 15
        // players keep 16 places.
        All.Speed[Count] = 0;                           // steps go by eights, also over places where nobody is
    }

    public void Dispose() {
        foreach (var column in (ReadOnlySpan<IDisposable>)[passed, speed, interval, index, count, first, shown, infos]) column.Dispose();
    }

    void Look() => All = new() {
        Passed = passed.InternalArray.Pointer, Speed = speed.InternalArray.Pointer,
        Interval = interval.InternalArray.Pointer, Infos = infos.InternalArray.Pointer,
        Index = index.InternalArray.Pointer, Count = count.InternalArray.Pointer, First = first.InternalArray.Pointer, Shown = shown.InternalArray.Pointer
    };
}
