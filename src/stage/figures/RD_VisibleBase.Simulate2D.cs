using System.Numerics;
using Engine;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Stage;

// Models that stand in the world like sprites: they turn one of eight sides to the camera and lean to it.
public partial class RD_VisibleBase {
    static readonly Visible_Toward_Enum[] s_towardLut8 = [
        Visible_Toward_Enum.Top, Visible_Toward_Enum.TopRight, Visible_Toward_Enum.Right, Visible_Toward_Enum.BottomRight,
        Visible_Toward_Enum.Bottom, Visible_Toward_Enum.BottomLeft, Visible_Toward_Enum.Left, Visible_Toward_Enum.TopLeft];

    /// <summary>For each side a tilt, and a turn against the camera.</summary>
    [Stored] public Vector2
        m_kTop = new(0, 0), m_kTopRight = new(0, 45), m_kRight = new(0, 90), m_kBottomRight = new(0, 135),
        m_kBottom = new(0, -180), m_kBottomLeft = new(0, -135), m_kLeft = new(0, -90), m_kTopLeft = new(0, -45);
    /// <summary>How it leans, in degrees, and how far it stands before its place.</summary>
    [Stored] public float m_fRotation = -15, m_fOffset = 0.5f;
    /// <summary>It stands like a sprite, unless somebody says otherwise.</summary>
    [Stored] public bool m_bEnable2DSimulation = true;

    /// <summary>It has stood so since that was last undone.</summary>
    public bool m_bPreEnable2DSimulation = true;
    public Matrix4 m_kShearMatrix = Matrix4.Identity, m_kShearMatrixInverseTranspose = Matrix4.Identity;

    protected bool m_bCanShearMatrix, m_bHasMountSimulate2D;
    bool m_bCurEnable2DSimulation = true, m_bEnableShearMatrix, m_bTowardCacheValid, m_bLookAtPos;
    Vector2[]? m_cachedAngles;
    Visible_Toward_Enum m_lastToward, m_kLockToward = Visible_Toward_Enum.None;
    float m_fParentEulerY, m_lastParentEulerY, m_lastCameraEulerY, m_lastCameraEulerX;
    Vector3 m_kLookAtPos;

    public bool enableShearMatrix => m_bEnableShearMatrix;
    public bool curEnable2DSimulation { get => m_bCurEnable2DSimulation && RD_Utils.Open2DSimulation; set => m_bCurEnable2DSimulation = value; }

    public virtual void Set2DSimulation(bool enable) {
        m_bCurEnable2DSimulation = enable;
        EnableShearMatrix(m_bCanShearMatrix && curEnable2DSimulation, true);
    }

    /// <summary>As its template says.</summary>
    public virtual void Resume2DSimulation() => Set2DSimulation(m_bEnable2DSimulation);

    /// <summary>Holds it in one direction, or lets it turn again.</summary>
    public void SetLockToward(Visible_Toward_Enum iToward) => m_kLockToward = iToward;

    /// <summary>It turns to a place in the world instead of the camera, until it goes back to its pool.</summary>
    public void SetLookAtPos(Vector3 kCameraVec3) => (m_kLookAtPos, m_bLookAtPos) = (kCameraVec3, true);

    // ---- each frame ----

    void _tickSimulate2D() {
        bool stands = curEnable2DSimulation;
        if (!stands && !m_bCanShearMatrix && !m_bPreEnable2DSimulation && !m_bHasMountSimulate2D) return;
        if (!RD_Utils.Open2DSimulation || !m_bCanShearMatrix) EnableShearMatrix(false);
        if (stands) {
            var up = Simulate2D();
            if (!m_bCanShearMatrix) return;
            EnableShearMatrix(true);
            CalcShearMatrix(up);
            ApplyShearMatrix(m_kShearMatrix, m_kShearMatrixInverseTranspose);
            return;
        }
        if (_getPreSimulate2D()) {
            _resetTransform();
            _refreshShadowTransform();
            _disablePreSimulate2D();
        }
        var mountUp = _tryMountSimulate2D();
        if (m_bCanShearMatrix) _tryMountCalcShearMatrix(mountUp);
    }

    /// <summary>Turns it to the camera now, and gives its upright axis.</summary>
    public Vector3 Simulate2D() {
        m_bPreEnable2DSimulation = true;
        m_fParentEulerY = m_kParentRotation.ToEuler().Y;
        var owner = m_kParent ?? this;
        var own = followCamera.Alive() ? followCamera.Transform : m_kParent?.followCamera is { } other && other.Alive() ? other.Transform : null;
        var euler = own?.EulerAngles ?? RD_Utils.cameraEuler;
        var (forward, up, right) = own == null ? (RD_Utils.cameraForward, RD_Utils.cameraUp, RD_Utils.cameraRight) : (own.Forward, own.Up, own.Right);

        int toward = (int)(owner.m_kLockToward != Visible_Toward_Enum.None ? owner.m_kLockToward : _calcTowardCached(euler.Y, euler.X));
        var angles = m_cachedAngles![toward];
        if (own == null && !m_bLookAtPos && m_fRotation == RD_Utils.DefaultRotate && angles == RD_Utils.DefaultTowardAngles[toward]) {
            var shared = RD_Utils.towardCaches[toward];
            Transform.SetPose(m_kParentPosition - forward * m_fOffset, shared.rotation);
            return shared.up;
        }
        Vector3 facing, axis = right, upright = up;
        if (m_bLookAtPos) {
            (axis, upright) = (Vector3.UnitX, Vector3.UnitY);
            facing = Quaternion.About(Vector3.UnitY, angles.Y).Turn(Transform.Position - owner.m_kLookAtPos);
            Transform.LocalPosition = Vector3.Zero;
        } else {
            facing = Quaternion.About(Vector3.UnitY, euler.Y + angles.Y).Turn(Vector3.UnitZ);
            Transform.Position = m_kParentPosition - forward * m_fOffset;
        }
        var leaning = Quaternion.About(axis, RD_Utils.extraTilt + angles.X + m_fRotation).Turn(upright);
        var side = Vector3.Cross(leaning, facing).Normalized();
        Transform.Rotation = Quaternion.Look(Vector3.Cross(side, leaning), leaning);
        return leaning;
    }

    Visible_Toward_Enum _calcTowardCached(float cameraRotY, float cameraRotX) {
        bool isAsBefore = m_lastParentEulerY == m_fParentEulerY && m_lastCameraEulerY == cameraRotY && m_lastCameraEulerX == cameraRotX;
        if (m_bTowardCacheValid && isAsBefore) return m_lastToward;
        (m_bTowardCacheValid, m_lastParentEulerY, m_lastCameraEulerY, m_lastCameraEulerX) = (true, m_fParentEulerY, cameraRotY, cameraRotX);
        return m_lastToward = TowardOf(m_fParentEulerY, cameraRotY);
    }

    /// <summary>The side that is seen of somebody who looks in a direction.</summary>
    internal static Visible_Toward_Enum TowardOf(float yaw, float cameraYaw) {
        float apart = yaw - cameraYaw;
        apart -= MathF.Floor(apart / 360) * 360;
        return s_towardLut8[(int)((Math.Clamp(apart, 0, 360) + 22.5f) * (1 / 45f)) & 7];
    }

    // Once; they come from its template.
    void InitAngles() => m_cachedAngles ??= [default, m_kBottom, m_kBottomLeft, m_kLeft, m_kTopLeft, m_kTop, m_kTopRight, m_kRight, m_kBottomRight];

    // ---- leaning in the picture alone ----

    /// <summary>False when nothing has changed and nothing is forced.</summary>
    public virtual bool EnableShearMatrix(bool enable, bool force = false) {
        if (enable == m_bEnableShearMatrix && !force) return false;
        m_bEnableShearMatrix = enable;
        RD_Utils.SetUnitShearEnable(m_lUuid, enable);
        if (m_kRenderer.Alive()) m_kRenderer.EnableShearMatrix(enable);
        foreach (var gfx in AttachedGfxs()) gfx.EnableShearMatrix(enable ? m_lUuid : -1);
        return true;
    }

    public virtual void ApplyShearMatrix(Matrix4 shearMatrix, Matrix4 shearMatrix_I_T) {
        if (m_kRenderer.Alive()) m_kRenderer.ApplyShearMatrix(shearMatrix, shearMatrix_I_T);
    }

    public Matrix4 CalcShearMatrix(Vector3 up) {
        RD_Utils.CalculateShearMatrix(up);
        var away = Transform.Position - RD_Utils.cameraPosition;
        m_kShearMatrix = RD_Utils.ShearVP * Moved(away) * RD_Utils.Vinv_Shear_V_Matrix * Moved(-away);
        m_kShearMatrixInverseTranspose = m_kShearMatrix.Transposed.Inverse;
        RD_Utils.SetUnitShearMatrix(m_lUuid, m_kShearMatrix);
        return m_kShearMatrix;

        static Matrix4 Moved(Vector3 by) => Matrix4.Pose(by, Quaternion.Identity, Vector3.One);
    }

    /// <summary>How the shadow is cast of somebody who leans.</summary>
    public virtual void RefreshRoleShadowMatrix(Quaternion rotation, Vector3 position, Vector3 scale) {
        if (curEnable2DSimulation && m_kRenderer.Alive()) m_kRenderer.ApplyRotateMatrix(rotation, position, scale);
    }

    // ---- what roles on mounts do otherwise ----

    internal virtual bool _getPreSimulate2D() => m_bPreEnable2DSimulation;
    internal virtual void _disablePreSimulate2D() => m_bPreEnable2DSimulation = false;
    internal virtual void _resetTransform() => Transform.SetLocalPose(Vector3.Zero, Quaternion.Identity);
    internal virtual Vector3 _tryMountSimulate2D() => Vector3.Zero;
    internal virtual void _tryMountCalcShearMatrix(Vector3 up) { }
}
