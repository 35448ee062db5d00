using System.Numerics;
using Engine.Graphics;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>All of a camera that the choice of a terrain's detail depends on.</summary>
public readonly struct CameraCache(Camera camera) {
    public readonly Vector3 _cameraPosition = camera.Transform.Position;
    public readonly Quaternion _cameraRotation = camera.Transform.Rotation;
    public readonly float _fov = camera.FieldOfView, _aspectRatio = camera.Aspect, _near = camera.Near, _far = camera.Far;
    readonly float halfHeight = camera.Orthographic ? camera.HalfHeight : 0;
    readonly int pixelHeight = PictureHeight(camera);

    /// <summary>Pixels that are drawn, and made larger for the window.</summary>
    public static int PictureHeight(Camera camera) => (int)(camera.PixelHeight * Math.Min(1, RenderPipeline.Current.Scale));

    public bool Equals(in CameraCache other) =>
        Vector3.DistanceSquared(_cameraPosition, other._cameraPosition) < 9.99999944e-11f
        && Quaternion.Dot(_cameraRotation, other._cameraRotation) > 0.999999f
        && (_fov, _aspectRatio, _near, _far) == (other._fov, other._aspectRatio, other._near, other._far)
        && (halfHeight, pixelHeight) == (other.halfHeight, other.pixelHeight);
}

/// <summary>What of a camera says how large an error looks.</summary>
public readonly record struct LODParameters(bool isOrthographic, float orthoSize, float fieldOfView);
