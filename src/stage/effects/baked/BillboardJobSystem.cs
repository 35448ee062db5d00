/*
 * Gives registered transforms a rotation that depends on the camera, in a job that UpdateObjects
 * starts and OnLateUpdate waits for. The entries lie in three parallel lists, so one index must
 * mean the same entry in each. While a job is under way, players that come or go are only noted,
 * and the next UpdateObjects that finds a camera applies the removals, then the additions, before
 * it starts a new job.
 */
using System.Numerics;
using Engine;
using Engine.Jobs;
using Engine.Maths;
using Engine.Native;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>Turns baked particles to the camera, in one job.</summary>
public sealed unsafe class BillboardJobSystem : Component {
    /// <summary>
    /// The dot of two unit quaternions is the cosine of half the angle between them, so 0.9999
    /// stands for about 1.6 degrees.
    /// </summary>
    const float Same = 0.9999f;

    public struct BillboardInfo { public int RenderMode, RenderAlignment; }

    internal struct BillboardJob : ITransformJob {
        public BillboardInfo* billboardInfos;
        public Vector3 cameraPosition;
        public Quaternion cameraViewQuaternion, cameraVerticalQuaternion;

        public readonly void Run(int index, TransformAccess transform) {
            var now = transform.Rotation;
            var target = Target(billboardInfos[index], transform.Position, now);
            // Compared with the rotation the transform has now, so small turns that are skipped
            // add up until one is large enough to be written.
            if (Quaternion.Dot(target, now) < Same) transform.Rotation = target;
        }

        /// <summary>
        /// Modes 0 and 4 with an alignment other than 0 or 3 match neither guard and end at
        /// Identity, like mode 2.
        /// </summary>
        readonly Quaternion Target(BillboardInfo info, Vector3 place, Quaternion now) {
            var away = place - cameraPosition;
            return info.RenderMode switch {
                0 or 4 when info.RenderAlignment == 3 => Quaternion.Look(away, Vector3.UnitY),
                0 or 4 when info.RenderAlignment == 0 => cameraViewQuaternion,
                1 => Quaternion.Look(away with { Y = now.Turn(Vector3.UnitZ).Y }, Vector3.UnitY),
                3 => cameraVerticalQuaternion,
                _ => Quaternion.Identity
            };
        }
    }

    static BillboardJobSystem? instance;

    readonly TransformList objects = new();
    readonly DynamicList<BakedParticlePlayer?> players = new();
    readonly DynamicNativeArray<BillboardInfo> billboardInfos = new(Lifetime.Permanent);
    readonly List<BakedParticlePlayer> defer_add_players = [];
    readonly List<int> defer_remove_indexes = [];
    JobHandle jobHandle;
    /// <summary>
    /// True while no job can be reading the lists; only then may entries be changed in place.
    /// </summary>
    bool jobCompleted = true;

    public static BillboardJobSystem Instance => instance.Alive() ? instance
        : instance = new SceneObject(nameof(BillboardJobSystem)) { Scene = Scene.Persistent }.Add<BillboardJobSystem>();

    /// <summary>The one that is there; none while nothing turns to the camera.</summary>
    internal static BillboardJobSystem? Current => instance.Alive() ? instance : null;

    public int Count => objects.Count;

    /// <summary>While the job runs, it waits for the next update.</summary>
    public void AddObject(BakedParticlePlayer player) {
        if (jobCompleted) player.billboardJobSystemIndex = Add(player.Transform, player, player.RenderMode, player.RenderAlignment);
        else {
            player.billboardJobSystemIndex = EffectPlayerJobSystem._INDEX_DEFER_ADD;
            defer_add_players.Add(player);
        }
    }

    /// <summary>Gives its place.</summary>
    public int AddObject(Transform transform, int mode, int alignment) {
        // The caller needs the index at once, so this can't be put off. Afterwards jobCompleted is
        // true though removals may still be waiting, which is why Remove looks at both.
        Complete();
        return Add(transform, null, mode, alignment);
    }

    public void Remove(BakedParticlePlayer player) {
        int index = player.billboardJobSystemIndex;
        player.billboardJobSystemIndex = EffectPlayerJobSystem._INDEX_REMOVED;
        if (index == EffectPlayerJobSystem._INDEX_DEFER_ADD) defer_add_players.Remove(player);
        else if (jobCompleted && defer_remove_indexes.Count == 0) RemoveAt(index);      // else the places that wait would be those of others
        else defer_remove_indexes.Add(index);
    }

    public void RemoveAt(int index) {
        // As unsigned numbers the negative marks become huge, so removing a player twice does
        // nothing.
        if ((uint)index >= (uint)objects.Count) return;
        objects.RemoveAt(index);
        players.RemoveAtSwapBack(index);
        billboardInfos.RemoveAtSwapBack(index);
        // The last entry now lies at index, unless it was itself the one removed. A negative mark
        // must stay: that player has already left this place.
        if (index < players.Count && players[index] is { billboardJobSystemIndex: >= 0 } moved) moved.billboardJobSystemIndex = index;
    }

    /// <summary>Begins to turn them. Without a camera everything stays as it is.</summary>
    public void UpdateObjects() {
        if (RD_RenderSetting.m_kMainCamera is not { } camera) return;
        Complete();
        // Highest first, as each removal moves the last entry. With 5 entries and 1 and 4 to go,
        // starting at 1 would move entry 4 there, and it would stay.
        defer_remove_indexes.Sort(static (a, b) => b.CompareTo(a));
        foreach (int index in defer_remove_indexes) RemoveAt(index);
        defer_remove_indexes.Clear();
        foreach (var player in defer_add_players) AddObject(player);
        defer_add_players.Clear();
        if (objects.Count == 0) return;
        var eye = camera.Transform;
        // The pointer is taken only now, because the changes above may have moved the array to
        // other memory.
        var job = new BillboardJob {
            billboardInfos = billboardInfos.InternalArray.Pointer, cameraPosition = eye.Position, cameraViewQuaternion = eye.Rotation,
            cameraVerticalQuaternion = Quaternion.Look(eye.Forward with { Y = 0 }, Vector3.UnitY)
        };
        jobCompleted = false;
        jobHandle = Job.Each(job, objects, writes: true);
    }

    protected override void OnLateUpdate() => Complete();

    protected override void OnDestroyed() {
        // The job reads billboardInfos through a bare pointer, so it must end before the memory is
        // freed.
        Complete();
        billboardInfos.Dispose();
        objects.Dispose();
        if (instance == this) instance = null;
    }

    int Add(Transform transform, BakedParticlePlayer? player, int mode, int alignment) {
        objects.Add(transform);
        players.Add(player);
        return billboardInfos.Add(new() { RenderMode = mode, RenderAlignment = alignment });
    }

    void Complete() {
        jobHandle.Wait();
        jobCompleted = true;
    }
}
