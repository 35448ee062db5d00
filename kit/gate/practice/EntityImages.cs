using System.Buffers.Binary;
using System.Numerics;
using Kestrix.Common;
using MessagePack;

namespace Gate;

/// <summary>The bytes that tell a client what an entity is like.</summary>
static class EntityImages {
    /// <summary>Nothing but the entity's existence.</summary>
    public static byte[] Plain() => [PacketHeader.NONE, MessagePackCode.MinFixMap];

    /// <summary>An entity at a place, looking that way (degrees).</summary>
    public static byte[] At(Vector3 position, float yaw) {
        var bytes = new byte[2 + 6 * 5];
        bytes[0] = PacketHeader.HAS_TRANSFORM;
        float[] values = [position.X, position.Y, position.Z, 0, yaw, 0];
        for (int i = 0; i < values.Length; i++) {
            bytes[1 + i * 5] = MessagePackCode.Float32;
            BinaryPrimitives.WriteSingleBigEndian(bytes.AsSpan(2 + i * 5), values[i]);
        }
        bytes[^1] = MessagePackCode.MinFixMap;
        return bytes;
    }

    /// <summary>The system message that moves an entity.</summary>
    public static byte[] MoveTo(Vector3 position, float yaw) {
        var bytes = new byte[1 + 6 * 4];
        bytes[0] = UpdateSysMessageId.POS_DIR;
        float[] values = [position.X, position.Y, position.Z, 0, yaw, 0];
        for (int i = 0; i < values.Length; i++) BinaryPrimitives.WriteSingleLittleEndian(bytes.AsSpan(1 + i * 4), values[i]);
        return bytes;
    }
}
