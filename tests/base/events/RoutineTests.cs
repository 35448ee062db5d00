/*
 * Checks that CoroutineManager runs twenty routines at a time, lets the others wait in order, and
 * gives places free when routines end, fail or are killed. Steps is the probe: it logs its number
 * in steps at each step and in cleaned when its finally block runs. A request runs the first step
 * itself, and App.RunFrames drives the later ones. The group tests stop several routines together,
 * also when one starts another while it ends.
 */
using System.Collections;
using Engine;
using Engine.Tests;
using Vexmoor.Base;

namespace Base.Tests;

public sealed class RoutineTests : EngineTest {
    readonly List<int> steps = [];
    readonly List<int> cleaned = [];
    static CoroutineManager manager => CoroutineManager.Instance;

    /// <summary>
    /// The finally block of an iterator runs only if the first step was taken, so a number in
    /// cleaned proves both a start and an end. With a count of 0 it ends within that first step.
    /// </summary>
    IEnumerator Steps(int number, int count) {
        try {
            for (int i = 0; i < count; i++) {
                steps.Add(number);
                yield return null;
            }
        } finally { cleaned.Add(number); }
    }

    [Fact]
    public void Twenty_run_and_the_others_wait_in_order() {
        // Numbers 0 to 19 get places and 20 to 24 wait. Number 3 has only two steps, and 100 is
        // put at the front of the queue.
        var handlers = Enumerable.Range(0, 25).Select(i => manager.StartCoroutineRequestInternal(Steps(i, i == 3 ? 2 : 1000), false)).ToList();
        var front = manager.StartCoroutineRequestInternal(Steps(100, 1000), true);
        Assert.Equal(26, steps.Count);                  // everybody's first step runs in the request
        Assert.Equal(20, manager.Number);

        steps.Clear();
        manager.KillCoroutine(handlers[20].id);         // waits, and never goes on
        App.RunFrames(2);                               // number 3 ends in the second
        Assert.True(handlers[3].isFinish);
        // The place of number 3 is still empty at this point and is filled in the frames after it,
        // by 100 ahead of 21.
        Assert.Equal(19, manager.Number);
        App.RunFrames(2);
        Assert.Contains(100, steps);
        Assert.DoesNotContain(21, steps);
        Assert.Equal([20, 3], cleaned);

        manager.KillCoroutine(front.id);
        // Killing twice must free one place, not two.
        manager.KillCoroutine(front.id);
        App.RunFrames(3);
        Assert.Contains(21, steps);
        Assert.Equal(20, manager.Number);
    }

    [Fact]
    public void One_that_ends_at_once_or_fails_holds_no_place() {
        Assert.True(manager.StartCoroutineRequestInternal(Steps(1, 0), false).isFinish);
        // Its first step succeeds in the request and the failure comes in a later frame, so it has
        // held a place that must be given back.
        var failing = manager.StartCoroutineRequestInternal(Fail(), false);
        App.RunFrames(2);
        Assert.Contains("on purpose", TakeError());
        Assert.True(failing.isFinish);
        Assert.Equal(0, manager.Number);

        static IEnumerator Fail() {
            yield return null;
            throw new Exception("on purpose");
        }
    }

    [Fact]
    public void The_first_wait_is_honoured() {
        // The wait is returned by the step that runs inside the request. Nine frames of 0.1 stay
        // below one second, and two more pass it with room for rounding.
        bool done = false;
        manager.StartCoroutineRequestInternal(WaitFirst(), false);
        App.RunFrames(9, 0.1f);
        Assert.False(done);
        App.RunFrames(2, 0.1f);
        Assert.True(done);

        IEnumerator WaitFirst() {
            yield return Wait.Seconds(1);
            done = true;
        }
    }

    [Fact]
    public void A_group_ends_together() {
        var group = new CoroutineGroup();
        // This one ends by itself before the group is stopped, and must not be cleaned up a second
        // time.
        group.StartCoroutine(Steps(1, 2), false);
        group.StartCoroutine(Steps(2, 1000), false);
        group.StartCoroutine(Steps(3, 1000), false);
        App.RunFrames(3);
        group.StopAllCoroutine();
        Assert.Equal([1, 2, 3], cleaned);
        Assert.Equal(0, manager.Number);
        var last = group.StartCoroutine(Steps(4, 1000), false);
        group.Dispose();
        Assert.True(last.isFinish);
        // A disposed group hands back a finished routine, yet its first step has run, as the 5 in
        // cleaned shows.
        Assert.True(group.StartCoroutine(Steps(5, 1000), false).isFinish);
        Assert.Equal([1, 2, 3, 4, 5], cleaned);
    }

    [Fact]
    public void A_routine_that_starts_the_next_one_as_it_ends_holds_up_nothing() {
        int begun = 0;
        var group = new CoroutineGroup();
        IEnumerator Next() {
            begun++;
            // Each end asks for a successor, so stopping until nothing is left would never return.
            // StopAllCoroutine ends only what it found, and the start made during Dispose runs no
            // step.
            try { yield return null; yield return null; } finally { group.StartCoroutine(Next(), false); }
        }
        group.StartCoroutine(Next(), false);
        group.StopAllCoroutine();
        Assert.Equal(2, begun);                         // the next one goes on
        group.Dispose();
        Assert.Equal(2, begun);
        group = new();
        group.StartCoroutine(Next(), false);
        App.Stop();
        // The third begins with the request; whether its end still begins a fourth is left open,
        // as long as Stop returns.
        Assert.InRange(begun, 3, 4);
    }

    [Fact]
    public void Routines_end_with_their_manager_also_those_that_wait() {
        int finished = 0;
        // Held in a variable so that the requests and the destruction surely go to the same
        // manager. Five of the 25 are waiting, but they too have taken a first step and must be
        // finished and cleaned.
        var here = manager;
        for (int i = 0; i < 25; i++) here.StartCoroutineRequestInternal(Steps(i, 1000), false).Finish = _ => finished++;
        here.SceneObject.Destroy();
        App.RunFrames(1);
        Assert.Equal((25, 25), (finished, cleaned.Count));
    }
}
