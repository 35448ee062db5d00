using Engine;
using Engine.Cameras;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>Two paths: one for the camera, one for what it looks at.</summary>
public sealed partial class CA_Track : Component {
    [Stored] public CameraPath? m_kMovePath, m_kTargetPath;
    /// <summary>From the time that has passed to the way that is done, both 0 to 1; none: evenly.</summary>
    [Stored] public Curve? m_kCurve;
    /// <summary>Seconds from end to end, and back to where the camera was.</summary>
    [Stored] public float m_fDuration, m_fRecoverDuration;
    /// <summary>Seconds to get going, and to stop.</summary>
    [Stored] public float m_fEaseIn, m_fEaseOut;
}
