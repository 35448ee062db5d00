/*
 * Forwards ray queries to Physics.RayCast and returns its answer and hit unchanged; the overloads
 * that take plain numbers first build their Ray through Towards, so both kinds ask the same query.
 */
using System.Numerics;
using Engine.Collisions;
using Engine.Maths;

namespace Vexmoor;

// Rays against the colliders of the world.
public static partial class EngineExtension {
    /// <summary>
    /// Distance, layers and triggers are left to what Physics.RayCast does without them; the longer
    /// overloads pass on only what their caller names.
    /// </summary>
    public static bool Raycast(Ray ray, out CastHit hit) => Physics.RayCast(ray, out hit);

    public static bool Raycast(Ray ray, out CastHit hit, float maxDistance) => Physics.RayCast(ray, out hit, maxDistance);

    public static bool Raycast(Ray ray, out CastHit hit, float maxDistance, int layerMask) => Physics.RayCast(ray, out hit, maxDistance, layerMask);

    public static bool Raycast(float x, float y, float z, float dx, float dy, float dz, out CastHit hit) =>
        Physics.RayCast(Towards(x, y, z, dx, dy, dz), out hit);

    public static bool Raycast(float x, float y, float z, float dx, float dy, float dz, out CastHit hit, float maxDistance) =>
        Physics.RayCast(Towards(x, y, z, dx, dy, dz), out hit, maxDistance);

    public static bool Raycast(float x, float y, float z, float dx, float dy, float dz, out CastHit hit, float maxDistance, int layerMask) =>
        Physics.RayCast(Towards(x, y, z, dx, dy, dz), out hit, maxDistance, layerMask);

    public static bool Raycast(float x, float y, float z, float dx, float dy, float dz, out CastHit hit, float maxDistance, int layerMask, bool triggers) =>
        Physics.RayCast(Towards(x, y, z, dx, dy, dz), out hit, maxDistance, layerMask, triggers);

    /// <summary>
    /// The last three numbers are a direction, not an end point: from (1, 2, 3) towards (4, 2, 3),
    /// pass 3, 0, 0. They reach Ray as given, with no normalising or check for zero length here.
    /// </summary>
    static Ray Towards(float x, float y, float z, float dx, float dy, float dz) => new(new Vector3(x, y, z), new Vector3(dx, dy, dz));
}
