namespace Kestrix.Core.Platform;

/// <summary>Whether the gate shall send datagrams more than once.</summary>
public enum RdcMode : byte {
    Auto,
    ForceOff,
    ForceOn,
    ForceOnDouble,
}
