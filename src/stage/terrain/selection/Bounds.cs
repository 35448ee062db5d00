/*
 * Keeps two corners and derives the rest on each read; unsorted corners give a negative Extent and
 * Size.
 */
using System.Numerics;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>A box along the axes.</summary>
public struct Bounds(Vector3 min, Vector3 max) {
    public Vector3 min = min, max = max;

    public readonly Vector3 Center => (min + max) / 2;
    public readonly Vector3 Extent => (max - min) / 2;
    public readonly Vector3 Size => max - min;
}
