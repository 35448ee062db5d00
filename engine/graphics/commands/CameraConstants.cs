namespace Engine.Graphics;

/// <summary>
/// What shaders know as "camera", in the same order. Projections lead from -1 to 1, as everybody expects; on the GPU depth
/// falls from 1 at the near plane to 0 at the far one. With floats it then tells things apart as well far away as near.
/// </summary>
internal struct CameraConstants {
    public Matrix4 ToView, ToClip, FromClip;
    public Vector3 Position;
    public float Time;
    public Vector2 Size;
    public float Near, Far;

    public CameraConstants(in Matrix4 view, in Matrix4 projection, RectInt viewport) {
        var (toDepth, fromView) = (ToDepth(projection), view.Inverse);
        (ToView, ToClip, FromClip) = (view, toDepth * view, fromView * toDepth.Inverse);         // finer than the inverse of both together
        var eye = fromView.C3;
        Position = new(eye.X, eye.Y, eye.Z);
        Time = (float)(Engine.Time.Game % 3600);        // so that it never gets too coarse
        Size = new(viewport.Width, viewport.Height);
        var back = projection.Inverse;
        (Near, Far) = (Depth(back, -1), Depth(back, 1));

        static float Depth(in Matrix4 back, float z) { var p = back * new Vector4(0, 0, z, 1); return -p.Z / p.W; }
    }

    /// <summary>The projection as the GPU takes it.</summary>
    public static Matrix4 ToDepth(Matrix4 projection) {
        for (int i = 0; i < 4; i++) projection[2, i] = (projection[3, i] - projection[2, i]) / 2;
        return projection;
    }
}
