using Engine.Jobs;

namespace Vexmoor.DOTSAnimation;

/// <summary>Moves the time of each part on, notes what happens on the way, and decides whether a new pose is worth it.</summary>
unsafe struct ProxyAnimationStateJob : IItemJob {
    const int SightFrames = 2;                          // what a camera saw so lately, it will see again

    public ProxyData** Proxies;
    public float DeltaTime;
    public int Frame, UpdateFrequencyForTest;
    public PendingAnimationEvent* PendingEvents;
    public int EventRoom;
    public int* EventCounter;

    public readonly void Run(int index) {
        var p = Proxies[index];
        bool isForced = p->bForceSkipCull;
        p->IsCulled = true;
        if (p->Clip == null || !isForced && p->AnimationSpeed == 0) return;
        if (p->Clip->time is > 0 and < float.MaxValue) MoveOn(p, index, p->Clip->time);
        else if (!isForced) return;                     // without a length it is a single pose
        p->bForceSkipCull = false;
        bool isUnseen = !p->HasNodes && Frame - p->SeenAt > SightFrames;        // what hangs on nodes may be seen, or asked for
        p->IsBehind |= isUnseen;
        p->IsCulled = !isForced && (isUnseen || IsOthersTurn(p));
    }

    readonly void MoveOn(ProxyData* p, int index, float length) {
        float before = p->AnimationTime, now = before + DeltaTime * p->AnimationSpeed;
        if (p->IsLoop) now = WrapTime(now, length);
        if (EventRoom > 0 && p->Events.Length > 0) ProcessEvents(p, index, before / length, now / length);
        p->AnimationTime = now;
    }

    public static float WrapTime(float time, float duration) {
        time %= duration;
        return time < 0 ? time + duration : time;
    }

    readonly bool IsOthersTurn(ProxyData* p) {
        int every = UpdateFrequencyForTest >= 1 ? UpdateFrequencyForTest : p->UpdateFrequency;
        return every > 1 && (p->UniversalAnimatorID - Frame) % every != 0;
    }

    // Each moment belongs to one step only: to the one that begins with it.
    readonly void ProcessEvents(ProxyData* p, int index, float before, float now) {
        bool isBack = p->AnimationSpeed < 0;
        foreach (ref var e in p->Events.Span) {
            bool isInside = e.NormalizeTime <= now && now <= e.NormalizeEndTime, isDone = e.HasTriggered && !e.IsLoopTrigger;
            if (e.IsContinuousTrigger && e.NormalizeEndTime > e.NormalizeTime) {
                if (isInside && !isDone) Tell(index, e);
                else if (!isInside && e.NormalizeTime <= before && before <= e.NormalizeEndTime) e.HasTriggered = true;
                continue;
            }
            float at = e.NormalizeTime;
            bool isPassed = isBack ? now <= before ? now < at && at <= before : at <= before || at > now
                : before <= now ? before <= at && at < now : at >= before || at < now;
            if (!isPassed || isDone) continue;
            e.HasTriggered = true;
            Tell(index, e);
        }
    }

    readonly void Tell(int index, in AnimationEvent e) {
        int place = Interlocked.Increment(ref *EventCounter) - 1;
        if (place < EventRoom) PendingEvents[place] = new() { UpdateIndex = index, Value1 = e.Value1, Value2 = e.Value2 };
    }
}
