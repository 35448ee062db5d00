/*
 * Marshals a list of ints; the item's type picks the marshal overload, which Read must match.
 */
namespace Brenk.Common;

public sealed class IntVector : MarshalList<int, IntVector> {
    protected override void Write(OctetsStream stream, int item) => stream.marshal(item);
    protected override int Read(OctetsStream stream) => stream.unmarshal_int();
}
