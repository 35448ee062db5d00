using System.Numerics;
using Engine.Graphics;

namespace Client.UI;

/// <summary>Where a camera stands below its parent, and how much it sees.</summary>
public readonly record struct CameraSnapshot(Vector3 kLocalPosition, Quaternion kLocalRotation, float fFOV) {
    /// <summary>What the wheel has added to it.</summary>
    public Vector3 Offset { get; init; }

    public static CameraSnapshot Of(Camera camera) => new(camera.Transform.LocalPosition, camera.Transform.LocalRotation, camera.FieldOfView);

    public void Show(Camera camera) {
        (camera.Transform.LocalPosition, camera.Transform.LocalRotation) = (kLocalPosition, kLocalRotation);
        camera.FieldOfView = fFOV;
    }
}
