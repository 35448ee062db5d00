using System.Numerics;
using Engine.Maths;

namespace Client.Stage;

// Matrices that lean figures in the picture without turning them in the world.
public static partial class RD_Utils {
    const float Near = 1e-4f, LeastCosine = 0.01f;

    public static Matrix4 shearMatrix = Matrix4.Identity, ShearVP, Vinv_Shear_V_Matrix = Matrix4.Identity;
    public static Vector3 ShearUp, ShearCameraPos;

    static Matrix4 shearView, shearProjection;

    /// <summary>For figures whose up axis is this; the same direction and camera give the same matrices.</summary>
    public static void CalculateShearMatrix(Vector3 shearUp) {
        if (RD_RenderSetting.m_kMainCamera is not { } camera) return;
        var (view, projection) = (camera.WorldToView, camera.Projection);
        bool isSamePlace = IsAlmostEqual(shearUp, ShearUp, Near) && IsAlmostEqual(cameraPosition, ShearCameraPos, Near);
        if (isSamePlace && view == shearView && projection == shearProjection) return;
        (ShearUp, ShearCameraPos, shearView, shearProjection) = (shearUp, cameraPosition, view, projection);
        ShearVP = projection * view;

        float sign = cameraUp.Y >= 0 ? 1 : -1;
        float upright = Math.Max(sign * cameraUp.Y, LeastCosine);       // a camera that looks straight down leans nothing without end
        float along = Vector3.Dot(shearUp, cameraUp);
        along = MathF.CopySign(Math.Max(MathF.Abs(along), LeastCosine), along);
        // How far an upright axis leans towards the camera, and how far this one does.
        shearMatrix[2, 1] = Vector3.Dot(shearUp, cameraForward) / along - sign * cameraForward.Y / upright;
        Vinv_Shear_V_Matrix = view.Inverse * shearMatrix * view;
    }
}
