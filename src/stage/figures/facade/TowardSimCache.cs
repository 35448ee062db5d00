using System.Numerics;

namespace Client.Stage;

/// <summary>How a figure stands that shows the camera one of its eight sides.</summary>
public struct TowardSimCache {
    public Vector3 up;
    public Quaternion rotation;
}
