namespace Brenk.Common;

/// <summary>Something that writes itself into a stream, and reads itself again.</summary>
public interface Marshal {
    OctetsStream marshal(OctetsStream stream);
    OctetsStream unmarshal(OctetsStream stream);
}
