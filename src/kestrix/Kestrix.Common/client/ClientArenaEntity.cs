using System.Numerics;

namespace Kestrix.Common.Entity;

/// <summary>A client entity with a place in the world.</summary>
public class ClientArenaEntity(string? entityId) : ClientEntity(entityId) {
    public Vector3 Position { get; private set; }

    public float Pitch { get; private set; }

    public float Yaw { get; private set; }

    public float Roll { get; private set; }

    /// <summary>The place that came with the entity's image.</summary>
    public void OnSerializeTransform(float x, float y, float z, float pitch, float yaw, float roll) =>
        (Position, Pitch, Yaw, Roll) = (new Vector3(x, y, z), pitch, yaw, roll);

    /// <summary>The server has moved the entity.</summary>
    public void OnUpdateTransform(float x, float y, float z, float pitch, float yaw, float roll) {
        OnSerializeTransform(x, y, z, pitch, yaw, roll);
        OnTransformUpdated();
    }

    public virtual void OnTransformUpdated() { }

    public virtual void OnSpawn() { }
}
