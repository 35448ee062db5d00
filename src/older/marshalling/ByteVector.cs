/*
 * Marshals a list of bytes; Read must take back what Write puts in.
 */
namespace Brenk.Common;

public sealed class ByteVector : MarshalList<byte, ByteVector> {
    protected override void Write(OctetsStream stream, byte item) => stream.marshal(item);
    protected override byte Read(OctetsStream stream) => stream.unmarshal_byte();
}
