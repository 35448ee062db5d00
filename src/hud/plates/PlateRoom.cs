using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Jobs;
using Engine.Native;

namespace Client.Hud;

/// <summary>
/// Sees to it that plates leave faces free, and that each can be read: one that would lie over a nearer plate or face goes, one over a face
/// farther away lets it shine through. Both happen slowly. Whoever speaks or is selected comes first.
/// </summary>
sealed unsafe class PlateRoom : IDisposable {
    const float FadesPerSecond = 5, HeadTop = 0.35f, FaceSize = 0.15f;          // metres from the head's anchor down to the middle of the face, and half of the face

    readonly List<RoleHUDComponent> owners = [];
    NativeList<Plate> plates;
    NativeList<int> order;
    JobHandle job;

    /// <summary>Takes over what the last job found, and starts the next one.</summary>
    public void Update(in DrawView view, Camera eye) {
        if (!order.IsCreated) (plates, order) = (new(64), new(64));
        job.Wait();
        for (int i = 0; i < owners.Count; i++) owners[i].Wanted = plates.Pointer[i].Wanted;
        owners.Clear();
        plates.Clear();
        float step = Time.Delta * FadesPerSecond, unitsPerMetre = view.HalfCanvasSize.Y * eye.Projection.C1.Y;
        var ahead = eye.Transform.Forward;
        foreach (var one in HUD_Helper.Live) {
            if (one is not RoleHUDComponent { HasSeat: true } role) continue;
            if (role.Shown != role.Wanted) role.Shown += Math.Clamp(role.Wanted - role.Shown, -step, step);
            var (at, isSeen) = role.Anchor(false, view);
            if (role.Extent == default) role.Wanted = 1;
            if (!isSeen || role.Extent == default) continue;
            float depth = Vector3.Dot(at - view.MainCameraPos, ahead), scale = view.ScaleAt(at), metre = unitsPerMetre / Math.Max(depth, eye.Near);
            var place = view.ToCanvas(at);
            owners.Add(role);
            plates.Add(new() {
                Box = role.Extent * scale + new Vector4(place, place.X, place.Y), Wanted = role.Wanted, IsFirst = role.ComesFirst, Depth = depth,
                Face = place - new Vector2(0, HeadTop * metre), FaceSize = role.HeadHUDTransform != null ? FaceSize * metre : 0
            });
        }
        order.SetCount(owners.Count);
        for (int i = 0; i < owners.Count; i++) order.Pointer[i] = i;
        job = Job.Run(new GiveWay { Plates = plates.Pointer, Order = order.Pointer, Count = owners.Count }, Job.Sort(order.Array, new NearestFirst { Plates = plates.Pointer }));
    }

    public void Dispose() {
        job.Wait();
        owners.Clear();
        plates.Dispose();
        order.Dispose();
    }

    struct Plate {
        /// <summary>Left, bottom, right, top.</summary>
        public Vector4 Box;
        public Vector2 Face;
        public float FaceSize, Depth, Wanted;
        public bool IsFirst;

        // Who is seen keeps the place for a while, though somebody else has come a little nearer.
        public readonly float Rank => IsFirst ? Depth - 1e6f : Wanted > 0 ? Depth * 0.85f : Depth;
    }

    struct NearestFirst : IComparer<int> {
        public Plate* Plates;
        public readonly int Compare(int a, int b) => Plates[a].Rank.CompareTo(Plates[b].Rank);
    }

    struct GiveWay : IJob {
        const float SmallestFace = 8, Through = 0.4f, Beyond = 3;        // so many times as far away, faces don't count

        public Plate* Plates;
        public int* Order;
        public int Count;

        public readonly void Run() {
            int taken = 0;                              // the order begins with those who keep their places
            for (int i = 0; i < Count; i++) {
                ref var plate = ref Plates[Order[i]];
                // Coming back needs more room than staying.
                var box = plate.Box + (plate.Wanted > 0 ? 3 : -3) * new Vector4(1, 1, -1, -1);
                plate.Wanted = Room(box, plate.Depth, taken, plate.IsFirst);
                if (plate.Wanted > 0) (Order[taken++], Order[i]) = (Order[i], Order[taken - 1]);
            }
        }

        readonly float Room(Vector4 box, float depth, int taken, bool isFirst) {
            for (int i = 0; i < taken; i++) if (Meet(box, Plates[Order[i]].Box)) return 0;
            if (isFirst) return 1;
            float room = 1;
            for (int i = 0; i < Count; i++) {
                ref var other = ref Plates[i];
                if (other.FaceSize < SmallestFace || other.Depth == depth || other.Depth > depth * Beyond || !Meet(box, new(other.Face - new Vector2(other.FaceSize), other.Face.X + other.FaceSize, other.Face.Y + other.FaceSize))) continue;
                if (other.Depth < depth) return 0;
                room = Through;
            }
            return room;
        }

        static bool Meet(Vector4 a, Vector4 b) => a.X < b.Z && b.X < a.Z && a.Y < b.W && b.Y < a.W;
    }
}
