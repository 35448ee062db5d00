namespace Engine.Effects;

/// <summary>One particle, in the space of its emitter or in the world.</summary>
internal struct Particle {
    public Vector3 Position, Velocity;
    public Vector2 Size;                                // two numbers, since objects can be stretched
    public float Age, Lifetime, Angle, Spin;
    public uint Seed;                                   // its picture on a sheet
    public int Trail;                                   // its place among the trails, or -1
}
