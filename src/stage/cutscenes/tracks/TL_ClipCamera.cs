using Engine;
using Engine.Motion;

namespace Client.Stage;

/// <summary>A way of the camera along a path, from one of its points to another: 1.5 is between the second and the third.</summary>
[Stored]
public sealed partial class TL_ClipCamera : TimelineClip {
    /// <summary>Where the camera looks: along the path, at something, or always the same way.</summary>
    public enum CameraRotationType { Railcam, Lookat, Manual }

    public double m_fStart, m_fEnd;
    public CameraRotationType m_uCameraRotation;
    /// <summary>Names from child to child, from the track's object to the path and to what is looked at.</summary>
    public List<string> m_kInsidePath = [], m_kTargetPath = [];
}
