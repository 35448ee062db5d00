/*
 * Carries a list of byte blocks, each behind its own four-byte length.
 */
namespace Brenk.Common;

public sealed class OctetsVector : MarshalList<Octets, OctetsVector> {
    protected override void Write(OctetsStream stream, Octets item) => stream.marshal(item);
    protected override Octets Read(OctetsStream stream) => stream.unmarshal_Octets();
}
