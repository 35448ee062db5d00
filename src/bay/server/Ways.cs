using System.Numerics;

namespace Bay;

/// <summary>
/// How people find their ways: the places that lead from one to another on foot, or none; a number that is another one whenever walls or bridges have changed;
/// and whether something that has come, such as a barrier, closes a place.
/// </summary>
public sealed record Ways(Func<Vector3, Vector3, IReadOnlyList<Vector3>?> Find, Func<int> Changes, Func<Vector3, bool> IsClosed);
