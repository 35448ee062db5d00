namespace Kestrix.GameHost.AOI.Internal;

/// <summary>How a world finds out who is in whose range.</summary>
public enum AOIAlogrithm {
    CrossLinkedList = 0,
}
