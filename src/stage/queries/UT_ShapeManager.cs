/*
 * Keeps shapes on four shelves, one for each kind, with numbers from one shared counter, so a
 * number belongs to at most one shelf. A Create method takes a shape from its shelf and fills it,
 * and an Update method finds it again, or gives false if it is gone. For boxes and rings, Set also
 * works out what the queries read later, such as matrices and edge points, so their fields must be
 * changed through it. Releasing a shape puts it back for reuse under a new number.
 */
using System.Numerics;
using Client.Base;
using Engine.Maths;

namespace Client.Stage;

/// <summary>
/// Boxes, cylinders, balls and pieces of rings that scripts make, move and ask, each by its number. Numbers are never given twice.
/// What ends in "Lua" takes and gives vectors as single numbers, and stands a box or ball on the point that is given.
/// </summary>
public static partial class UT_ShapeManager {
    /// <summary>The living shapes of one kind, and used ones for the next.</summary>
    sealed class Shelf<T> where T : class, IShape, new() {
        const int MostIdle = 10000;

        readonly Dictionary<int, T> live = [];
        readonly Pool<T> idle = new(static () => new(), most: MostIdle);

        /// <summary>
        /// A live view, not a copy: adding a shape while walking it makes the next step throw.
        /// </summary>
        public Dictionary<int, T>.KeyCollection Ids => live.Keys;

        public T? Find(int id) => live.GetValueOrDefault(id);

        /// <summary>
        /// The shape may come from the pool with its old values, so the caller must fill in all its
        /// fields.
        /// </summary>
        public T Add(out int id) {
            var shape = idle.Take();
            live.Add(id = m_iSelfIncreaseID++, shape);
            return shape;
        }

        /// <summary>
        /// The object may serve another number afterwards, so a reference from GetShape mustn't be
        /// used past this.
        /// </summary>
        public bool Release(int id) {
            if (!live.Remove(id, out var shape)) return false;
            idle.GiveBack(shape);
            return true;
        }

        public void Clear() {
            live.Clear();
            idle.Clear();
        }
    }

    static readonly Shelf<Box> m_kBoxes = new();
    static readonly Shelf<Sphere> m_kSpheres = new();
    static readonly Shelf<Cylinder> m_kCylinders = new();
    static readonly Shelf<FanRing> m_kFanRings = new();
    /// <summary>
    /// Counts up across the four shelves, so lookups by number may try them in any order.
    /// </summary>
    static int m_iSelfIncreaseID;

    /// <summary>False when no shape has the number.</summary>
    public static bool ReleaseShape(int id) => m_kBoxes.Release(id) || m_kSpheres.Release(id) || m_kCylinders.Release(id) || m_kFanRings.Release(id);

    /// <summary>Releases all. Their numbers don't come again.</summary>
    public static void Clear() {
        m_kBoxes.Clear();
        m_kSpheres.Clear();
        m_kCylinders.Clear();
        m_kFanRings.Clear();
    }

    /// <summary>The shape itself, which stays the manager's; none for an unknown number.</summary>
    public static IShape? GetShape(int id) => m_kBoxes.Find(id) ?? m_kSpheres.Find(id) ?? m_kCylinders.Find(id) ?? (IShape?)m_kFanRings.Find(id);

    /// <summary>Fills the list anew with all numbers.</summary>
    public static List<int> GetAllShapesID(List<int> allIDs) {
        // The numbers are copied, so the caller may create or release shapes while walking the
        // list. What comes back is the same list that was passed in.
        allIDs.Clear();
        foreach (int id in m_kBoxes.Ids) allIDs.Add(id);
        foreach (int id in m_kSpheres.Ids) allIDs.Add(id);
        foreach (int id in m_kCylinders.Ids) allIDs.Add(id);
        foreach (int id in m_kFanRings.Ids) allIDs.Add(id);
        return allIDs;
    }

    // ---- boxes ----

    /// <summary>The size is that of the whole edges.</summary>
    public static int CreateBox(Vector3 center, Vector3 size, Quaternion rotation) {
        Set(m_kBoxes.Add(out int id), center, size, rotation);
        return id;
    }

    /// <summary>
    /// Half the height lifts the centre: with sy 2 and no turn, a box put at (0, 0, 0) has its
    /// centre at (0, 1, 0).
    /// </summary>
    public static int CreateBoxLua(float cx, float cy, float cz, float sx, float sy, float sz, float qx, float qy, float qz, float qw) =>
        CreateBox(Above(cx, cy, cz, sy * 0.5f, new(qx, qy, qz, qw)), new(sx, sy, sz), new(qx, qy, qz, qw));

    public static bool UpdateBox(int id, Vector3 center, Vector3 size, Quaternion rotation) {
        if (m_kBoxes.Find(id) is not { } box) return false;
        Set(box, center, size, rotation);
        return true;
    }

    /// <summary>
    /// Keeps the size: extends.Y is already half the height, while extends is doubled because Set
    /// halves it again.
    /// </summary>
    public static bool UpdateBoxLua(int id, float cx, float cy, float cz, float qx, float qy, float qz, float qw) =>
        m_kBoxes.Find(id) is { } box && UpdateBox(id, Above(cx, cy, cz, box.extends.Y, new(qx, qy, qz, qw)), box.extends * 2, new(qx, qy, qz, qw));

    static void Set(Box box, Vector3 center, Vector3 size, Quaternion rotation) {
        (box.center, box.extends) = (center, size * 0.5f);
        // With a scale of 1, lengths in the box's space are true lengths, so extends can be
        // compared there as it is. The inverse must follow, or queries would use the old place.
        box.localToWorld = Matrix4.Pose(center, rotation, Vector3.One);
        box.worldToLocal = box.localToWorld.Inverse;
    }

    // ---- cylinders ----

    public static int CreateCylinder(Vector3 lowerEndPoint, Vector3 axis, float radius, float height) {
        Set(m_kCylinders.Add(out int id), lowerEndPoint, axis, radius, height);
        return id;
    }

    /// <summary>
    /// Nothing is lifted here, unlike for a box or ball, since a cylinder is described from its
    /// lower end.
    /// </summary>
    public static int CreateCylinderLua(float lx, float ly, float lz, float ax, float ay, float az, float radius, float height) =>
        CreateCylinder(new(lx, ly, lz), new(ax, ay, az), radius, height);

    public static bool UpdateCylinder(int id, Vector3 lowerEndPoint, Vector3 axis, float radius, float height) {
        if (m_kCylinders.Find(id) is not { } cylinder) return false;
        Set(cylinder, lowerEndPoint, axis, radius, height);
        return true;
    }

    public static bool UpdateCylinderLua(int id, float lx, float ly, float lz, float ax, float ay, float az) =>
        m_kCylinders.Find(id) is { } cylinder && UpdateCylinder(id, new(lx, ly, lz), new(ax, ay, az), cylinder.radius, cylinder.height);

    /// <summary>
    /// The axis is brought to length 1, because the line test reads heights and distances from
    /// products with it.
    /// </summary>
    static void Set(Cylinder cylinder, Vector3 lowerEndPoint, Vector3 axis, float radius, float height) =>
        (cylinder.lowerEndPoint, cylinder.axis, cylinder.radius, cylinder.height) = (lowerEndPoint, axis.Normalized(), radius, height);

    // ---- balls ----

    public static int CreateSphere(Vector3 center, float radius) {
        var sphere = m_kSpheres.Add(out int id);
        (sphere.center, sphere.radius) = (center, radius);
        return id;
    }

    /// <summary>
    /// The rotation isn't stored; it gives the direction in which the centre is lifted by the
    /// radius.
    /// </summary>
    public static int CreateSphereLua(float cx, float cy, float cz, float radius, float qx, float qy, float qz, float qw) =>
        CreateSphere(Above(cx, cy, cz, radius, new(qx, qy, qz, qw)), radius);

    public static bool UpdateSphere(int id, Vector3 center, float radius) {
        if (m_kSpheres.Find(id) is not { } sphere) return false;
        (sphere.center, sphere.radius) = (center, radius);
        return true;
    }

    public static bool UpdateSphereLua(int id, float cx, float cy, float cz, float qx, float qy, float qz, float qw) =>
        m_kSpheres.Find(id) is { } sphere && UpdateSphere(id, Above(cx, cy, cz, sphere.radius, new(qx, qy, qz, qw)), sphere.radius);

    // ---- pieces of rings ----

    /// <summary>The angle is the whole opening, in degrees.</summary>
    public static int CreateFanRing(Vector2 center, float outerRadius, float innerRadius, Vector2 forward, float angle) {
        // Radii and angle must be in place before Set, which works out the edges from them.
        // UpdateFanRing leaves them as they are and changes the centre and direction.
        var ring = m_kFanRings.Add(out int id);
        (ring.outerRadius, ring.innerRadius, ring.angle) = (outerRadius, innerRadius, angle);
        Set(ring, center, forward);
        return id;
    }

    public static bool UpdateFanRing(int id, Vector2 center, Vector2 forward) {
        if (m_kFanRings.Find(id) is not { } ring) return false;
        Set(ring, center, forward);
        return true;
    }

    static void Set(FanRing ring, Vector2 center, Vector2 forward) {
        // Needs length 1, since the angle test takes its product with another direction for a
        // cosine.
        var f = forward.Normalized();
        (ring.center, ring.forward) = (center, f);
        var (s, c) = MathF.SinCos(HalfAngle(ring));
        // The direction turned by half the angle to both sides. For forward (0, 1) and an angle of
        // 90, left is about (0.707, 0.707) and right (-0.707, 0.707).
        Vector2 left = new(f.X * c + f.Y * s, f.Y * c - f.X * s), right = new(f.X * c - f.Y * s, f.Y * c + f.X * s);
        (ring.leftStart, ring.leftEnd) = (center + left * ring.innerRadius, center + left * ring.outerRadius);
        (ring.rightStart, ring.rightEnd) = (center + right * ring.innerRadius, center + right * ring.outerRadius);
    }

    /// <summary>
    /// In radians, as the sine and cosine need it: an opening of 90 degrees gives about 0.785.
    /// </summary>
    static float HalfAngle(FanRing ring) => ring.angle * 0.5f * (MathF.PI / 180);

    // Up from a point, as the shape is turned.
    static Vector3 Above(float x, float y, float z, float height, Quaternion rotation) => new Vector3(x, y, z) + rotation.Turn(Vector3.UnitY) * height;
}
