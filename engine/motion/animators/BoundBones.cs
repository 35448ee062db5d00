/*
 * Writes the clips that a PoseRound has gathered for one animator into the poses of the transforms
 * below it. Pose goes through the layers from 0 upwards: Show copies a clip that is alone on its
 * layer with full weight, while Mix blends the others through Sum. Find turns a clip's target
 * paths into indices once, and PlaceOf gives each transform one entry that the clips share. The
 * Moved flags carry what lower layers wrote up to higher ones, and at the end tell LetGo which
 * parts nobody moves any more. The indices hold until Forget, which closes gaps and therefore
 * drops them.
 */
using Engine.Scenes;

namespace Engine.Motion;

/// <summary>The transforms that an animator moves, found once for each clip, and the loops that move them.</summary>
sealed unsafe class BoundBones {
    const int Missing = -1;

    /// <summary>What is known of a transform beside itself. The sums are in use while clips are mixed.</summary>
    struct Bone {
        /// <summary>
        /// Taken by PlaceOf when the transform is first met, before any clip here has written to
        /// it.
        /// </summary>
        public Quaternion RestRotation;
        public Vector3 RestPosition, RestScale;
        public Vector4 RotationSum;
        public Vector3 PositionSum, ScaleSum;
        public float RotationShare, PositionShare, ScaleShare;
        public Parts Moved, Held;                       // by lower layers in this round; by clips since it rested
        public bool IsMixed;
    }

    [Flags] enum Parts : byte { None, Rotation = 1, Position = 2, Scale = 4 }

    /// <summary>
    /// For each clip an array that runs parallel to its Targets: entry i is a place in transforms
    /// and bones, or Missing.
    /// </summary>
    readonly ClipTable clips = new();
    readonly List<int> mixed = [];
    /// <summary>
    /// Parallel to bones: one index means the same transform in both, and only the first count
    /// entries are in use.
    /// </summary>
    Transform[] transforms = [];
    Bone[] bones = [];
    int count;
    MotionClip? alone;                                  // it was shown last, and nothing else

    /// <summary>Everything is looked up again. Resting poses stay known.</summary>
    public void Forget() {
        // These hold indices, which the loop below shifts: of three transforms with the second
        // dead, the third moves from place 2 to 1.
        clips.Clear();
        alone = null;
        int kept = 0;
        for (int i = 0; i < count; i++) if (transforms[i].Alive()) (transforms[kept], bones[kept++]) = (transforms[i], bones[i]);
        // Drops the references to transforms that are gone. Old bones may stay, since PlaceOf
        // overwrites the whole entry.
        Array.Clear(transforms, kept, count - kept);
        count = kept;
    }

    public void Pose(Animator animator, PoseRound round) {
        var before = alone;
        alone = round.Parts.Count == 1 && IsWhole(round.Parts[0]) ? round.Parts[0].Clip : null;
        // The same clip alone again moves the same parts, so the flags from its first frame still
        // hold, and neither noting nor letting go is needed.
        bool isNew = alone == null || alone != before;
        if (isNew) for (int i = 0; i < count; i++) bones[i].Moved = Parts.None;
        for (int layer = 0; layer <= round.LastLayer; layer++) {
            int parts = 0, last = 0;
            for (int i = 0; i < round.Parts.Count; i++) if (round.Parts[i].Layer == layer) { parts++; last = i; }
            if (parts == 0) continue;
            // Find runs before Show or Sum takes a reference into bones, because it can replace
            // that array with a larger one.
            if (parts == 1 && IsWhole(round.Parts[last])) Show(round.Parts[last], Find(animator, round.Parts[last].Clip), isNew);
            else Mix(animator, round, layer);
        }
        if (isNew) LetGo(round.IsWholePose);
        Scenes.Pose.TouchMany();
    }

    static bool IsWhole(in PoseRound.Part part) => part.Weight > 0.999f;

    // What only others have moved, such as scripts, stays.
    void LetGo(bool toRest) {
        for (int i = 0; i < count; i++) {
            ref var bone = ref bones[i];
            // With Held = Rotation | Position and Moved = Rotation, only Position is left over and
            // returns to rest.
            var left = toRest ? bone.Held & ~bone.Moved : Parts.None;
            // If the round is no whole pose, the flags add up, so that a later whole pose can
            // still bring these parts back to rest.
            bone.Held = toRest ? bone.Moved : bone.Held | bone.Moved;
            var pose = left == Parts.None ? Scenes.Pose.Lost : transforms[i].Pose;
            if (pose == Scenes.Pose.Lost) continue;
            if ((left & Parts.Rotation) != 0) pose->Rotation = bone.RestRotation;
            if ((left & Parts.Position) != 0) pose->Position = bone.RestPosition;
            if ((left & Parts.Scale) != 0) pose->Scale = bone.RestScale;
            Scenes.Pose.Mark(pose);
        }
    }

    // One clip alone: straight into the poses.
    void Show(in PoseRound.Part part, int[] places, bool note) {
        var data = part.Clip.Data;
        var (before, after, way) = data.At(part.Time);
        byte* a = (byte*)before, b = (byte*)after;
        for (int i = 0; i < places.Length; i++) {
            int bone = places[i];
            if (bone == Missing) continue;
            var pose = transforms[bone].Pose;
            if (pose == Scenes.Pose.Lost) continue;
            ref readonly var t = ref data.Targets[i];
            // From 0 up the number is a byte offset into both blocks, between which way blends;
            // Fixed takes one constant value, and Absent leaves the part untouched.
            if (t.Rotation >= 0) pose->Rotation = MotionData.Turn(a + t.Rotation, b + t.Rotation, way);
            else if (t.Rotation == ClipTarget.Fixed) pose->Rotation = t.FixedRotation;
            if (t.Position >= 0) pose->Position = MotionData.Vector(a + t.Position, b + t.Position, way);
            else if (t.Position == ClipTarget.Fixed) pose->Position = t.FixedPosition;
            if (t.Scale >= 0) pose->Scale = MotionData.Vector(a + t.Scale, b + t.Scale, way);
            else if (t.Scale == ClipTarget.Fixed) pose->Scale = t.FixedScale;
            Scenes.Pose.Mark(pose);
            if (note)
                bones[bone].Moved |= (t.Rotation == ClipTarget.Absent ? 0 : Parts.Rotation)
                    | (t.Position == ClipTarget.Absent ? 0 : Parts.Position)
                    | (t.Scale == ClipTarget.Absent ? 0 : Parts.Scale);
        }
    }

    // Several clips of one layer by their shares. What these lack to 1 comes from lower layers, or from the resting pose.
    void Mix(Animator animator, PoseRound round, int layer) {
        mixed.Clear();
        for (int i = 0; i < round.Parts.Count; i++) if (round.Parts[i].Layer == layer) Sum(round.Parts[i], Find(animator, round.Parts[i].Clip));
        foreach (int i in mixed) {
            ref var bone = ref bones[i];
            // Cleared even if the pose turns out to be lost: otherwise Sum on the next layer would
            // neither reset the sums nor list the bone.
            bone.IsMixed = false;
            var pose = transforms[i].Pose;
            if (pose == Scenes.Pose.Lost) continue;
            if (bone.RotationShare > 0) {
                float rest = Math.Max(0, 1 - bone.RotationShare);
                // A part that nothing has moved in this round starts from rest, not from the pose,
                // which may still hold the last frame's result and would feed back into itself.
                var under = ((bone.Moved & Parts.Rotation) != 0 ? pose->Rotation : bone.RestRotation).AsVector4();
                // q and -q are the same turn, so the sign is chosen that doesn't cancel the sum.
                var sum = bone.RotationSum + under * (Vector4.Dot(under, bone.RotationSum) < 0 ? -rest : rest);
                // Normalizing also takes out the total weight, so no division by the share is
                // needed. A sum near zero has no direction, and the rotation stays as it was.
                if (sum.LengthSquared() > 1e-12f) pose->Rotation = Quaternion.Normalize(sum.AsQuaternion());
                bone.Moved |= Parts.Rotation;
            }
            if (bone.PositionShare > 0) {
                pose->Position = Vector((bone.Moved & Parts.Position) != 0 ? pose->Position : bone.RestPosition, bone.PositionSum, bone.PositionShare);
                bone.Moved |= Parts.Position;
            }
            if (bone.ScaleShare > 0) {
                pose->Scale = Vector((bone.Moved & Parts.Scale) != 0 ? pose->Scale : bone.RestScale, bone.ScaleSum, bone.ScaleShare);
                bone.Moved |= Parts.Scale;
            }
            Scenes.Pose.Mark(pose);
        }
        // A share of 0.25 at 2 over 4 gives 0.5 + 4 * 0.75 = 3.5. Weights of 0.5 and 1 make a
        // share of 1.5, and dividing by it gives their weighted average.
        static Vector3 Vector(Vector3 under, Vector3 sum, float share) => share >= 1 ? sum / share : sum + under * (1 - share);
    }

    void Sum(in PoseRound.Part part, int[] places) {
        var data = part.Clip.Data;
        var (before, after, way) = data.At(part.Time);
        byte* a = (byte*)before, b = (byte*)after;
        for (int i = 0; i < places.Length; i++) {
            if (places[i] == Missing) continue;
            ref var bone = ref bones[places[i]];
            // The first clip of the layer to reach this bone clears its sums and lists it once for
            // Mix.
            if (!bone.IsMixed) {
                bone.IsMixed = true;
                mixed.Add(places[i]);
                (bone.RotationSum, bone.PositionSum, bone.ScaleSum) = (default, default, default);
                (bone.RotationShare, bone.PositionShare, bone.ScaleShare) = (0, 0, 0);
            }
            ref readonly var t = ref data.Targets[i];
            if (t.Rotation != ClipTarget.Absent) {
                var turn = (t.Rotation >= 0 ? MotionData.Turn(a + t.Rotation, b + t.Rotation, way) : t.FixedRotation).AsVector4();
                // The first turn meets a sum of zero, so its dot product is 0 and it keeps its
                // sign; later ones are flipped to its side.
                bone.RotationSum += turn * (Vector4.Dot(turn, bone.RotationSum) < 0 ? -part.Weight : part.Weight);
                bone.RotationShare += part.Weight;
            }
            if (t.Position != ClipTarget.Absent) {
                bone.PositionSum += (t.Position >= 0 ? MotionData.Vector(a + t.Position, b + t.Position, way) : t.FixedPosition) * part.Weight;
                bone.PositionShare += part.Weight;
            }
            if (t.Scale != ClipTarget.Absent) {
                bone.ScaleSum += (t.Scale >= 0 ? MotionData.Vector(a + t.Scale, b + t.Scale, way) : t.FixedScale) * part.Weight;
                bone.ScaleShare += part.Weight;
            }
        }
    }

    int[] Find(Animator animator, MotionClip clip) {
        if (clips.Find(clip) is { } known) return known;
        var targets = clip.Data.Targets;
        var places = new int[targets.Length];
        string? missing = null;
        int missingCount = 0;
        for (int i = 0; i < places.Length; i++) {
            string path = targets[i].Path;
            // An empty path means the animator's own transform.
            var found = path.Length == 0 ? animator.Transform : animator.Transform.Find(path);
            places[i] = found == null ? Missing : PlaceOf(found);
            if (found == null && missingCount++ == 0) missing = path;
        }
        // The flag lies on the clip, so it warns once, whichever animator plays it.
        if (missing != null && !clip.HasWarned) {
            clip.HasWarned = true;
            Log.Warning($"Motion clip \"{clip.Name}\" moves {missingCount} of {places.Length} transforms that \"{animator.Name}\" doesn't have, "
                + $"such as \"{missing}\": they are left out", animator);
        }
        // Kept with its missing entries too: a transform added later is found only after Forget.
        clips.Add(clip, places);
        return places;
    }

    int PlaceOf(Transform transform) {
        // A linear search, but Find comes here only for a clip it doesn't know yet.
        for (int i = 0; i < count; i++) if (transforms[i] == transform) return i;
        if (count == transforms.Length) {
            // Room grows 16, 32, 64, and both arrays grow together.
            int room = Math.Max(16, count * 2);
            Array.Resize(ref transforms, room);
            Array.Resize(ref bones, room);
        }
        transforms[count] = transform;
        bones[count] = new() { RestRotation = transform.LocalRotation, RestPosition = transform.LocalPosition, RestScale = transform.LocalScale };
        return count++;
    }
}
