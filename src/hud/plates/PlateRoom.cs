using System.Numerics;
using System.Runtime.CompilerServices;
using Client.Base;
using Client.Stage;
using Engine;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Jobs;
using Engine.Native;
using Engine.Scenes;

namespace Client.Hud;

/// <summary>
/// Sees to it that plates leave faces free, and that each can be read: a name that would lie over a nearer plate or face goes, one over a face
/// farther away lets it shine through; bars and marks stay, as one fights by them. Under the interface there are none, nor behind walls if a game wishes so.
/// All that happens slowly, and begins before they meet: two that come together on the canvas never lie over each other. Nor do they lie on somebody nearer.
/// Whoever speaks comes first, then who is selected, and what is said lies beside the interface and the faces of those who talk. Signs over places
/// take part, and small pictures come last, but step over signs. What has gone comes back once there has been room for a while.
/// </summary>
sealed unsafe class PlateRoom : IDisposable {
    const float FadesPerSecond = 5, StepsPerFade = 2.4f, Margin = 12, Gap = 4;
    const float Rests = 0.6f;                            // seconds that there must be room for what comes back
    const int MostFaces = 10;                            // that words keep off: with each more it takes far longer to find their place
    // Metres from the head's anchor down to the middle of the face, and half of the face; down to hat and hips, and half of the shoulders.
    const float HeadTop = 0.35f, FaceSize = 0.15f, HatTop = 0.15f, HipsTop = 1.1f, Shoulders = 0.26f;
    /// <summary>Who is seen less than this isn't tapped: what lets a face shine through has more.</summary>
    public const float LeastTapped = 0.3f;
    const float Jump = 2, Turn = 0.8f;                   // metres, and the cosine of an angle: an eye that moves farther in a frame is elsewhere
    const int LooksPerFrame = 16, LooksAtRest = 4;                               // from an eye that stands, walls come and go only with those who walk

    /// <summary>What nobody sees through.</summary>
    static readonly int walls = UT_Layer.MASK_GROUND | UT_Layer.MASK_TERRAIN | UT_Layer.MASK_SCENEOBJECT | UT_Layer.MASK_OBSTRUCT;

    /// <summary>Far outside every picture: someone with a face and without a plate.</summary>
    static readonly Vector4 nowhere = new(float.MaxValue);

    /// <summary>What isn't a plate and has a box on the canvas, too, over a place in the world. Whoever lists something here takes it out again.</summary>
    public readonly List<(IGivesWay One, Vector4 Box, Vector3 At, float Depth)> Signs = [];

    /// <summary>How many metres from the player names can be read; 0 is no end. Whoever speaks or is selected is read from anywhere.</summary>
    public float NameDistance;

    /// <summary>Nothing is shown behind what is solid, nor what the edge of the picture would cut.</summary>
    public bool OnlyWhole;

    /// <summary>A place of the world that words leave free as they do faces, and so many metres round it.</summary>
    public (Vector3 At, float Metres) Seen;

    public void ForgetWishes() => (NameDistance, OnlyWhole, Seen) = (0, false, default);

    readonly List<IGivesWay> owners = [];
    readonly List<(IGivesWay One, Vector3 A, Vector3 B)> inPicture = [];          // and two places of it: seen with either, it isn't hidden
    readonly List<Vector4> talking = [], standing = [];                          // faces of those who speak and of the player, and how they stand there
    int nextLook;
    Vector3 lastEye, cutFrom, lastAhead;
    float sees;                                          // seconds ahead
    NativeList<Plate> plates;
    NativeList<int> order;
    JobHandle job;

    public void Update(in DrawView view, Camera eye, KeptPlaces kept) {
        var ahead = eye.Transform.Forward;
        bool isCut = Vector3.DistanceSquared(view.MainCameraPos, cutFrom) > Jump * Jump || Vector3.Dot(ahead, lastAhead) < Turn;
        (cutFrom, lastAhead, sees) = (view.MainCameraPos, ahead, isCut ? 0 : 1 / FadesPerSecond + 2 * Time.RealDelta);
        float step = Time.RealDelta * FadesPerSecond;
        if (!isCut && step < 1) {
            Look(view, eye, kept, Time.RealDelta, step);
            return;
        }
        // What was seen before tells little of this picture, which stands for long or is the first one from there. So all is settled in it: what is there,
        // what hides it, and who gives way.
        for (int i = 0; i < 3; i++) Look(view, eye, kept, i == 0 ? Time.RealDelta : 0, 1);
    }

    // Takes over what the last job found, and starts the next one.
    void Look(in DrawView view, Camera eye, KeptPlaces kept, float delta, float step) {
        if (!order.IsCreated) (plates, order) = (new(64), new(64));
        job.Wait();
        for (int i = 0; i < owners.Count; i++)
            if (IsTheSame(owners[i])) (owners[i].Wanted, owners[i].Rest) = (plates.Pointer[i].Wanted, plates.Pointer[i].Rest);
        owners.Clear();
        plates.Clear();
        LookForWalls(view.MainCameraPos, step);
        inPicture.Clear();
        float unitsPerMetre = view.HalfCanvasSize.Y * eye.Projection.C1.Y;
        var ahead = eye.Transform.Forward;
        var player = NameDistance > 0 ? LC_WorldManager.Instance.GetPlayer() : null;
        LookWhoTalks(view, eye, unitsPerMetre);
        foreach (var one in HUD_Helper.Live) {
            if (one is RoleEmojiComponent { HasSeat: true } picture) {
                picture.Shown += Math.Clamp(picture.Wanted - picture.Shown, -step, step);
                if (picture.Anchor(true, view) is not (var over, true)) continue;
                var spot = view.ToCanvas(over);
                var mark = picture.Extent * view.ScaleAt(over) + new Vector4(spot, spot.X, spot.Y);
                float up = StepOver(mark);
                picture.Shift.Y += (up - picture.Shift.Y) * Math.Min(1, step * StepsPerFade);
                mark += new Vector4(0, up, 0, up);
                inPicture.Add((picture, over, over - new Vector3(0, HeadTop, 0)));
                Add(picture, picture.HeadHUDTransform ?? (object)picture, new() {
                    Box = mark, IsMark = true, Depth = Vector3.Dot(over - view.MainCameraPos, ahead),
                    IsOut = picture.IsBehindWall || IsCut(mark + Slack(picture.Wanted), view.HalfCanvasSize) || kept.Meet(mark + Slack(picture.Wanted))
                });
            }
            if (one is not RoleHUDComponent { HasSeat: true } role) continue;
            role.Shown += Math.Clamp(role.Wanted - role.Shown, -step, step);
            role.BarsShown += Math.Clamp(role.BarsWanted - role.BarsShown, -step, step);
            foreach (var sign in role.Signs)
                if (sign.IsThere) sign.Shown += Math.Clamp(sign.Wanted - sign.Shown, -step, step);
                else (sign.Shown, sign.Wanted) = (0, 0);
            var (at, isSeen) = role.Anchor(false, view);
            if (role.Extent == default) role.Wanted = role.BarsWanted = 1;
            if (!isSeen) continue;
            float depth = Vector3.Dot(at - view.MainCameraPos, ahead), scale = view.ScaleAt(at), metre = unitsPerMetre / Math.Max(depth, eye.Near);
            var place = view.ToCanvas(at);
            var (face, faceSize) = (place - new Vector2(0, HeadTop * metre), role.HeadHUDTransform != null ? FaceSize * metre : 0);
            object whose = role.HeadHUDTransform ?? (object)role;
            if (role.Extent == default) {
                if (faceSize > 0) Add(role, whose, new() { Box = nowhere, Depth = depth, Face = face, FaceSize = faceSize });
                continue;
            }
            if (role.Anchor(role.HeadHUDTransform != null, view) is (var head, true)) inPicture.Add((role, head, head - new Vector3(0, HeadTop, 0)));
            var box = role.Extent * scale + new Vector4(place, place.X, place.Y);
            if (role.Speaks) {
                var inside = IntoPicture(box, view.HalfCanvasSize - new Vector2(Margin));
                role.Aside = kept.WayOut(box + new Vector4(inside, inside.X, inside.Y), view.HalfCanvasSize, role.Aside, standing, talking);
                role.Shift = inside + role.Aside;
            } else role.Shift = role.Aside = default;
            box += new Vector4(role.Shift, role.Shift.X, role.Shift.Y);
            role.BarsWanted = role.Speaks || (role.ComesFirst || !role.IsBehindWall) && !kept.Meet(box + Slack(role.BarsWanted)) ? 1 : 0;
            if (role.BarsWanted == 0) {
                (role.Wanted, role.Rest) = (0, Rests);
                foreach (var sign in role.Signs) sign.Wanted = 0;
                continue;
            }
            // A step farther to lose it than to read it.
            bool isOut = !role.Speaks && IsCut(box + Slack(role.Wanted), view.HalfCanvasSize)
                || !role.ComesFirst && player != null && Vector3.Distance(at, player.Position) > NameDistance + role.Wanted;
            Add(role, whose, new() {
                Box = BoxOf(role.PlateExtent), IsFirst = role.ComesFirst, Speaks = role.Speaks, IsOut = isOut, Depth = depth, Face = face, FaceSize = faceSize
            });
            foreach (var sign in role.Signs)
                if (sign.IsThere) Add(sign, whose, new() {
                    Box = BoxOf(sign.Extent), IsFirst = role.ComesFirst, Speaks = role.Speaks, IsOut = isOut, Depth = depth
                });

            Vector4 BoxOf(Vector4 extent) =>
                extent == default ? nowhere : extent * scale + new Vector4(place + role.Shift, place.X + role.Shift.X, place.Y + role.Shift.Y);
        }
        foreach (var (one, box, at, depth) in Signs) {
            var place = view.ToCanvas(at);
            float metre = unitsPerMetre / Math.Max(depth, eye.Near);
            inPicture.Add((one, End(box.X), End(box.Z)));
            var room = box + Slack(one.Wanted);
            Add(one, one, new() { Box = box, Depth = depth, IsOut = one.IsBehindWall || IsCut(room, view.HalfCanvasSize) || kept.Meet(room) });

            Vector3 End(float x) => at + (eye.Transform.Right * (x - place.X) + eye.Transform.Up * ((box.Y + box.W) / 2 - place.Y)) / metre;
        }
        order.SetCount(owners.Count);
        for (int i = 0; i < owners.Count; i++) order.Pointer[i] = i;
        var sorted = Job.Sort(order.Array, new NearestFirst { Plates = plates.Pointer });
        job = Job.Run(new GiveWay { Plates = plates.Pointer, Order = order.Pointer, Count = owners.Count, Delta = delta }, owners.Count, sorted);
    }

    /// <summary>Where words find no place but on somebody's body, they keep off the faces.</summary>
    void LookWhoTalks(in DrawView view, Camera eye, float unitsPerMetre) {
        talking.Clear();
        standing.Clear();
        var ahead = eye.Transform.Forward;
        foreach (var one in HUD_Helper.Live) {
            if (one is not RoleHUDComponent { HasSeat: true, HeadHUDTransform: not null } role || !role.Speaks && role.RoleType != ERoleType.Player) continue;
            if (role.Anchor(false, view) is not (var at, true) || talking.Count == MostFaces) continue;
            float metre = unitsPerMetre / Math.Max(Vector3.Dot(at - view.MainCameraPos, ahead), eye.Near);
            var place = view.ToCanvas(at);
            talking.Add(Below(HeadTop - FaceSize, HeadTop + FaceSize, FaceSize));
            standing.Add(Below(HatTop, HipsTop, Shoulders));

            Vector4 Below(float top, float bottom, float side) =>
                new(place.X - side * metre, place.Y - bottom * metre, place.X + side * metre, place.Y - top * metre);
        }
        float depth = Vector3.Dot(Seen.At - view.MainCameraPos, ahead);
        if (Seen.Metres <= 0 || depth <= eye.Near) return;
        var (spot, size) = (view.ToCanvas(Seen.At), Seen.Metres * unitsPerMetre / depth);
        var light = new Vector4(spot - new Vector2(size), spot.X + size, spot.Y + size);
        talking.Add(light);
        standing.Add(light);
    }

    // What is of the same one doesn't give way to each other.
    void Add(IGivesWay owner, object whose, Plate plate) {
        owners.Add(owner);
        (plate.Of, plate.Wanted, plate.Shown, plate.Rest) = (RuntimeHelpers.GetHashCode(whose), owner.Wanted, owner.Shown, owner.Rest);
        owner.Way = owner.Way.To(plate.FaceSize > 0 ? plate.Face : new Vector2(plate.Box.X + plate.Box.Z, plate.Box.Y + plate.Box.W) / 2, Time.RealDelta);
        plate.Way = owner.Way.Speed * sees;
        plates.Add(plate);
    }

    // How far a small picture must rise to stand on the signs that it would meet; it begins beside them.
    float StepOver(Vector4 mark) {
        float up = 0, beside = (mark.Z - mark.X) / 2;
        foreach (var (one, box, _, _) in Signs)
            if (one.Wanted > 0 && KeptPlaces.Meet(mark + new Vector4(-beside, 0, beside, 0), box)) up = Math.Max(up, box.W - mark.Y + Gap);
        return up;
    }

    // A few in each frame, in turn; all while something could fade.
    void LookForWalls(Vector3 eye, float step) {
        if (!OnlyWhole) {
            foreach (var (one, _, _) in inPicture) one.IsBehindWall = false;
            return;
        }
        int looks = Math.Max(Vector3.DistanceSquared(eye, lastEye) < 1e-6f ? LooksAtRest : LooksPerFrame, (int)MathF.Ceiling(inPicture.Count * step));
        lastEye = eye;
        for (int i = Math.Min(looks, inPicture.Count); i > 0; i--) {
            var (one, a, b) = inPicture[nextLook++ % inPicture.Count];
            if (IsTheSame(one)) one.IsBehindWall = IsWallBefore(a, eye) && IsWallBefore(b, eye);
        }
    }

    // What was used again since the last picture has no way yet: what was found out is about its last user.
    static bool IsTheSame(IGivesWay one) => one.Way != default;

    static bool IsWallBefore(Vector3 at, Vector3 eye) {
        var way = at - eye;
        float length = way.Length() - FaceSize;
        return length > 0 && Physics.RayCast(new(eye, Vector3.Normalize(way)), out _, length, walls, triggers: false);
    }

    // The edge of the picture would cut what stands there: half a name tells nothing.
    public bool IsCut(Vector4 box, Vector2 half) => OnlyWhole && (box.X < -half.X || box.Y < -half.Y || box.Z > half.X || box.W > half.Y);

    // How far a box must move to lie in the picture. One that is too large shows its left and upper end.
    static Vector2 IntoPicture(Vector4 box, Vector2 half) => new(
        Math.Max(-half.X - box.X, Math.Min(0, half.X - box.Z)), Math.Min(half.Y - box.W, Math.Max(0, -half.Y - box.Y)));

    /// <summary>Added to a box: coming back needs more room than staying.</summary>
    public static Vector4 Slack(float wanted) => (wanted > 0 ? Gap : 3 * Gap) * new Vector4(-1, -1, 1, 1);

    public void Dispose() {
        job.Wait();
        foreach (var one in owners) one.Wanted = 1;
        foreach (var (one, _, _) in inPicture) (one.IsBehindWall, one.Wanted) = (false, 1);
        owners.Clear();
        inPicture.Clear();
        plates.Dispose();
        order.Dispose();
    }

    struct Plate {
        /// <summary>Left, bottom, right, top.</summary>
        public Vector4 Box;
        /// <summary>Only with the first of somebody's plates.</summary>
        public Vector2 Face;
        /// <summary>How far it goes while it would fade.</summary>
        public Vector2 Way;
        public float FaceSize, Depth, Wanted;
        /// <summary>How much of it is seen now.</summary>
        public float Shown;
        /// <summary>Seconds until it may come back.</summary>
        public float Rest;
        /// <summary>The same for all that is somebody's.</summary>
        public int Of;
        public bool IsFirst, Speaks, IsMark, IsOut;

        /// <summary>What is of him from so many metres below his anchor to so many, and so far to both sides.</summary>
        public readonly Vector4 Below(float top, float bottom, float side) {
            float metre = FaceSize / PlateRoom.FaceSize, anchor = Face.Y + HeadTop * metre;
            return new(Face.X - side * metre, anchor - bottom * metre, Face.X + side * metre, anchor - top * metre);
        }

        // Who is seen keeps the place for a while, though somebody else has come a little nearer.
        public readonly float Rank => (Wanted > 0 ? Depth * 0.85f : Depth) + (Speaks ? -2e6f : IsFirst ? -1e6f : IsMark ? 1e6f : 0);
    }

    struct NearestFirst : IComparer<int> {
        public Plate* Plates;
        public readonly int Compare(int a, int b) => Plates[a].Rank.CompareTo(Plates[b].Rank);
    }

    struct GiveWay : IJob {
        const float SmallestFace = 8, Through = 0.7f, Beyond = 3;        // so many times as far away, faces don't count

        public Plate* Plates;
        public int* Order;
        public int Count;
        public float Delta;

        public readonly void Run() {
            int taken = 0;                              // the order begins with those who keep their places
            for (int i = 0; i < Count; i++) {
                ref var plate = ref Plates[Order[i]];
                var box = plate.Box + Slack(plate.Wanted);
                float room = plate.IsOut ? 0 : Room(box, plate, taken);
                if (room == 0) {
                    (plate.Wanted, plate.Rest) = (0, Rests);
                    continue;
                }
                bool rests = plate.Wanted == 0 && !plate.IsFirst && (plate.Rest -= Delta) > 0;
                plate.Wanted = rests ? 0 : room;
                (Order[taken++], Order[i]) = (Order[i], Order[taken - 1]);
            }
            // Whoever comes waits until the one before has gone: of two names over each other none can be read.
            for (int i = 0; i < Count; i++) if (Plates[i].Wanted > 0 && Plates[i].Shown == 0 && IsLeft(Plates[i])) Plates[i].Wanted = 0;
        }

        readonly bool IsLeft(in Plate plate) {
            for (int i = 0; i < Count; i++)
                if (Plates[i].Shown > 0 && Plates[i].Wanted == 0 && Plates[i].Of != plate.Of && KeptPlaces.Meet(plate.Box, Plates[i].Box)) return true;
            return false;
        }

        readonly float Room(Vector4 box, in Plate plate, int taken) {
            for (int i = 0; i < taken; i++) {
                ref var other = ref Plates[Order[i]];
                // Who is about to come keeps others from coming, not from staying.
                if (other.Of != plate.Of && (other.Wanted > 0 || plate.Wanted == 0) && KeptPlaces.Meet(box, other.Box, other.Way - plate.Way)) return 0;
            }
            if (plate.Speaks || plate.IsMark) return 1;          // a small picture may lie over faces
            float room = 1;
            for (int i = 0; i < Count; i++) {
                ref var other = ref Plates[i];
                if (other.FaceSize < SmallestFace || other.Of == plate.Of || other.Depth > plate.Depth * Beyond) continue;
                var way = other.Way - plate.Way;
                var face = other.Below(HeadTop - FaceSize, HeadTop + FaceSize, FaceSize);
                if (other.Depth < plate.Depth) {         // he hides what lies there, but for his face not who is selected
                    if (KeptPlaces.Meet(box, plate.IsFirst ? face : other.Below(HatTop, HipsTop, Shoulders), way)) return 0;
                } else if (!plate.IsFirst && KeptPlaces.Meet(box, face, way)) room = Through;
            }
            return room;
        }
    }
}
