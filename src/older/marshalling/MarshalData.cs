namespace Brenk.Common;

/// <summary>A record that can be written, read and copied.</summary>
public abstract class MarshalData : Marshal, ICloneable {
    public abstract object Clone();
    public abstract OctetsStream marshal(OctetsStream stream);
    public abstract OctetsStream unmarshal(OctetsStream stream);
}
