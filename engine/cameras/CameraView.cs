using Engine.Graphics;

namespace Engine.Cameras;

/// <summary>What one virtual camera shows.</summary>
readonly record struct CameraView(Vector3 Position, Quaternion Rotation, float FieldOfView, float Near, float Far, Texture? Image, Colour Colour, float Alpha) {
    /// <summary>Place, rotation and lens between the two; overlays are not mixed but laid over each other.</summary>
    public CameraView Mix(in CameraView to, float share) => this with {
        Position = Vector3.Lerp(Position, to.Position, share), Rotation = Quaternion.Slerp(Rotation, to.Rotation, share),
        FieldOfView = FieldOfView + (to.FieldOfView - FieldOfView) * share, Near = Near + (to.Near - Near) * share, Far = Far + (to.Far - Far) * share
    };
}
