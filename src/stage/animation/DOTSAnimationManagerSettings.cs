namespace Vexmoor.DOTSAnimation;

/// <summary>What of the animation by jobs is on, and how much is done at a time.</summary>
public sealed class DOTSAnimationManagerSettings {
    public static DOTSAnimationManagerSettings Instance { get; } = new();

    /// <summary>Figures play at all while it is in use.</summary>
    public bool EnableCustom2 { get; set; } = true;
    /// <summary>Parts of figures may have animators of their own.</summary>
    public bool EnableCustom3 { get; set; } = true;
    /// <summary>Files come through the resources of the game, if it has any. Off: at once, from beside the program.</summary>
    public bool allowAsyncLoading { get; set; } = true;
    /// <summary>Off: everybody stands still, and it costs nothing.</summary>
    public bool EnableDOTSAnimationUpdate { get; set; } = true;
    /// <summary>Off: animators take no orders.</summary>
    public bool EnableDOTSAnimatorInterface { get; set; } = true;
    /// <summary>Animators play the first clip that they get, for ever, and no other.</summary>
    public bool PlayOnceWithForcedLoopForTest { get; set; }
    /// <summary>Off: meshes are drawn as they were made, without their bones.</summary>
    public bool EnableGPUSkin { get; set; } = true;
    /// <summary>Clips tell when they pass the moments that somebody has registered.</summary>
    public bool EnableAnimationEvents { get; set; }
    /// <summary>Nodes that follow a bone take its size too.</summary>
    public bool ApplyBindPointScale { get; set; } = true;
    /// <summary>Nodes that follow a bone are only written when it has moved: for many that stand still.</summary>
    public bool EnableBindPointTransformCheck { get; set; }
    /// <summary>The box of a part grows to where its first pose reaches.</summary>
    public bool UpdateBoundsAfterFirstFrame { get; set; } = true;
    /// <summary>Metres round the bones.</summary>
    public float BoundsPadding { get; set; } = 0.1f;
    /// <summary>Pixels in a row of the texture with the bones; three make a bone.</summary>
    public int MatricesTexWidth { get; set; } = 1023;
    /// <summary>Bones lie below each other in bands of so many rows.</summary>
    public int MatricesGroupHeight { get; set; } = 16;
    /// <summary>Parts that one thread takes at a time.</summary>
    public int ScheduleBatchSize { get; set; } = 16;
    /// <summary>At least 1: every part moves only in each so manieth frame, to see how that looks.</summary>
    public int UpdateFrequencyForTest { get; set; } = 2;

    /// <summary>Loads the machine in every frame with products of matrices, on the main thread and by jobs, to see what a game does then.</summary>
    public bool EnableMatrixTest { get; set; }
    /// <summary>Rounds in one run on the main thread.</summary>
    public int MainThreadMatrixCalculationCount { get; set; } = 1000;
    /// <summary>Runs on the main thread in a frame.</summary>
    public int MainThreadMatrixCalculationRepeatCount { get; set; } = 10;
    /// <summary>Items of the job. With this many nobody lives to see its end: set it and the rounds lower first.</summary>
    public int TestJobParallelCount { get; set; } = 1000000;
    /// <summary>Items that one thread takes at a time.</summary>
    public int TestJobBatchSize { get; set; } = 32;
    /// <summary>Rounds for each item.</summary>
    public int TestJobCalculationCount { get; set; } = 1000000;
}
