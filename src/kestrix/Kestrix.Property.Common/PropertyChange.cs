namespace Kestrix.Property.Common;

/// <summary>
/// One replicated change. <see cref="PropertyId"/> says where in the entity: 0 a field of the entity itself, odd v a field of
/// component v / 2, any other v the nested container with id v / 2.
/// </summary>
public record struct PropertyChange(
    byte ObjectType, byte OpType, uint PropertyId, uint Flag, ReadOnlyMemory<byte> WritePayload, ReadOnlyMemory<byte> ReadPayload);
