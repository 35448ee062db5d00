using System.Numerics;

namespace Bay;

/// <summary>How people find their ways: the places that lead from one to another on foot, or none; and a number that is another one whenever walls or bridges have changed.</summary>
public sealed record Ways(Func<Vector3, Vector3, IReadOnlyList<Vector3>?> Find, Func<int> Changes);
