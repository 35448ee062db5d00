/*
 * Carries a list of 16-bit numbers, two bytes each, least byte first.
 */
namespace Brenk.Common;

public sealed class ShortVector : MarshalList<short, ShortVector> {
    protected override void Write(OctetsStream stream, short item) => stream.marshal(item);
    protected override short Read(OctetsStream stream) => stream.unmarshal_short();
}
