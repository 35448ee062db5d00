namespace Vexmoor.MuliThreadJobWork;

public static class MJ_JobDefine {
    /// <summary>What a job leaves behind decides where it goes next.</summary>
    public enum JobState {
        /// <summary>Queued or idle.</summary>
        WAIT = 0,
        WORK = 1,
        /// <summary>Failed; is delivered.</summary>
        FAIL = 2,
        /// <summary>Done; is delivered.</summary>
        FINISH = 3,
        /// <summary>Failed, and goes back into its queue for another try.</summary>
        FAIL_AGAIN = 4,
        /// <summary>Parked: leaves the workers without being delivered.</summary>
        Suspend = 5
    }
}
