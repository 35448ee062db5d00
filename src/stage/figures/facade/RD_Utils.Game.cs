using System.Numerics;
using Engine.Motion;
using Engine.Scenes;

namespace Client.Stage;

// Beginning, end and late frames.
public static partial class RD_Utils {
    /// <summary>Labels for makers are drawn over the picture.</summary>
    public static bool ShowGUILog = true;

    /// <summary>Before effects are asked for. Scripts call it, and may do so again.</summary>
    public static void Init() {
        StartExtraRenders();
        LoadFresnel();
        SetTowardAngles();
    }

    /// <summary>At the end of a game.</summary>
    public static void UnInit() {
        for (int i = m_kRootVisibleAnimators.Count - 1; i >= 0; i--) Forget(m_kRootVisibleAnimators[i]);      // they may join the next game
        ForgetUnits();
        EndExtraRenders();
        EndGraphs();
        EndEffects();
        ForgetNames();
    }

    /// <summary>In each late frame, between the two ticks of the visuals.</summary>
    public static void LateUpdate() {
        TickAnimatorPlayable(Engine.Time.Delta);
        TickDropItem();
    }

    // Things that are drawn by the hundred without objects of their own.
    static partial void StartExtraRenders();
    static partial void EndExtraRenders();
    static partial void TickDropItem();
}
