namespace Kestrix.GameHost;

/// <summary>An order of the cluster's operators to the game.</summary>
public readonly record struct ClusterControlMessage(string Cmd, int ClusterId, int RoleId, string SerialId, ReadOnlyMemory<byte> Body);
