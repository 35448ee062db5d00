/*
 * Marshals a list of longs; Read must take a long for each one written.
 */
namespace Brenk.Common;

public sealed class LongVector : MarshalList<long, LongVector> {
    protected override void Write(OctetsStream stream, long item) => stream.marshal(item);
    protected override long Read(OctetsStream stream) => stream.unmarshal_long();
}
