using Engine;
using Engine.Scenes;

namespace Client.Base;

/// <summary>The clock of effects and interface: game seconds summed up from frame to frame.</summary>
public class UT_TimeManager : Component {
    static UT_TimeManager? instance;

    double processTime;                                 // floats would lose more with every hour
    double m_fLastRealTime;

    public float m_fProcessTime { get => (float)processTime; set => processTime = value; }

    /// <summary>The first active one in the loaded scenes; none when there is none.</summary>
    public static UT_TimeManager? Instance {
        get {
            if (!instance.Alive()) instance = Scene.Find<UT_TimeManager>();
            return instance;
        }
    }

    public void Init() {
        m_fProcessTime = 0;
        m_fLastRealTime = 0;
    }

    public float GetProcessTime() => m_fProcessTime;

    /// <summary>Moves the clock by hand in previews without a running game. Here the game always runs.</summary>
    public void AddProcessDebugTime(float fDeltaTime) { }

    protected override void OnUpdate() {
        double now = Time.Game;
        processTime += now - m_fLastRealTime;
        m_fLastRealTime = now;
    }
}
