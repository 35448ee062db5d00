/*
 * Blends a puppet's animations into one set of local bone values, in place, and picks the sprite
 * of each part. Each Apply starts from what the pose holds by then, so lower tracks must come
 * first. Finish then turns the local values into matrices within the figure. PlaceOf reads those,
 * so it lags behind until Finish has run after the last Apply. Clips and parts name their bones;
 * here they become indices, with -1 for no match.
 */
using Engine.Graphics;

namespace Engine.Motion;

/// <summary>The bones of one puppet as they stand now, and the sprites that its parts show.</summary>
sealed unsafe class PuppetPose {
    /// <summary>
    /// Angle is in degrees. Place is as old as the last Finish, and IsTaken is a mark that Release
    /// clears and sets for itself.
    /// </summary>
    struct Bone { public int Parent; public Vector2 Position, Scale; public float Angle; public Matrix3x2 Place; public bool IsTaken; }

    readonly Puppet puppet;
    readonly Bone[] bones;
    readonly int[] boneOf;                              // of each part, -1: the figure itself
    readonly ClipTable clips = new();

    /// <summary>What each part shows; none: nothing.</summary>
    public readonly Sprite?[] Sprites;

    public PuppetPose(Puppet puppet) {
        this.puppet = puppet;
        (bones, boneOf, Sprites) = (new Bone[puppet.Bones.Count], new int[puppet.Parts.Count], new Sprite?[puppet.Parts.Count]);
        for (int i = 0; i < bones.Length; i++) {
            var rest = puppet.Bones[i];
            // Only the bones before this one are searched, so a parent's index is lower than its
            // child's, which Finish relies on.
            bones[i] = new() { Parent = IndexOf(rest.Parent, i), Position = rest.Position, Scale = rest.Scale, Angle = rest.Angle };
            if (rest.Parent.Length > 0 && bones[i].Parent < 0)
                Log.Warning($"Puppet \"{puppet.Name}\": no bone \"{rest.Parent}\" stands before \"{rest.Name}\"", puppet);
        }
        for (int i = 0; i < boneOf.Length; i++) (boneOf[i], Sprites[i]) = (IndexOf(puppet.Parts[i].Bone, bones.Length), puppet.Parts[i].Sprite);
    }

    /// <summary>Moves what an entry moves, over what lower tracks have done.</summary>
    public void Apply(PuppetEntry entry, PuppetStill still) {
        double moment = still switch { PuppetStill.Start => 0, PuppetStill.End => entry.End, _ => entry.Moment };
        if (still == PuppetStill.None) Fade(entry);
        else {
            // A still takes the entry at full share and cuts its chain of earlier entries.
            EndFade(entry);
            Move(entry, moment, 1);
        }
        Swap(entry.Source, moment);
    }

    void Fade(PuppetEntry entry) {
        float share = entry.Share;
        if (share < 1) {
            // The older entry is laid down first, with its own fade, because the new one is mixed
            // over its result. If it leaves a bone at 10 degrees and the new one wants 50, a share
            // of 0.25 gives 20.
            Fade(entry.From!);
            Release(entry.From!, entry, share);
        } else EndFade(entry);
        Move(entry, entry.Moment, share);
    }

    // What it has faded from leaves nothing behind. Without a fade the pose stays.
    void EndFade(PuppetEntry entry) {
        // The walk back stops at an entry that came in without a fade. Share 1 puts the bones that
        // the new entry doesn't move right at rest.
        for (var one = entry; one.From != null && one.Fade > 0; one = one.From) Release(one.From, entry, 1);
        entry.From = null;
    }

    /// <summary>Works out where the bones are within the figure.</summary>
    public void Finish() {
        for (int i = 0; i < bones.Length; i++) {
            ref var b = ref bones[i];
            b.Place = Matrix3x2.CreateScale(b.Scale) * Matrix3x2.CreateRotation(b.Angle * (MathF.PI / 180)) * Matrix3x2.CreateTranslation(b.Position);
            // The parent's Place is already worked out, as its index is lower. Its matrix stands
            // on the right, so it acts last: a bone at (2, 0) under a parent at (1, 0) turned by
            // 90 degrees lands at (1, 2).
            if (b.Parent >= 0) b.Place *= bones[b.Parent].Place;
        }
    }

    /// <summary>Where the pivot of a part is, with its turn and scale.</summary>
    public Matrix3x2 PlaceOf(int part) {
        var p = puppet.Parts[part];
        var own = Matrix3x2.CreateRotation(p.Angle * (MathF.PI / 180)) * Matrix3x2.CreateTranslation(p.Position);
        return boneOf[part] >= 0 ? own * bones[boneOf[part]].Place : own;
    }

    void Move(PuppetEntry entry, double moment, float share) {
        if (entry.Source.Clip is not { } clip || !clip.Alive()) return;
        var places = Find(clip);
        var (before, after, way) = clip.Data.At(moment);
        byte* a = (byte*)before, b = (byte*)after;
        for (int i = 0; i < places.Length; i++) {
            if (places[i] < 0) continue;
            ref var bone = ref bones[places[i]];
            ref readonly var t = ref clip.Data.Targets[i];
            // Zero or more is a byte offset into both samples, Absent leaves the bone's value
            // alone, and other negative numbers mean the fixed value.
            if (t.Rotation != ClipTarget.Absent) {
                var q = t.Rotation >= 0 ? MotionData.Turn(a + t.Rotation, b + t.Rotation, way) : t.FixedRotation;
                // Atan2 gives half the turn about Z, so 360 / PI both doubles it and makes
                // degrees: Z = W = 0.707 gives PI / 4, thus 90.
                bone.Angle = Turned(bone.Angle, MathF.Atan2(q.Z, q.W) * (360 / MathF.PI), share);
            }
            if (t.Position != ClipTarget.Absent) {
                var position = Flat(t.Position >= 0 ? MotionData.Vector(a + t.Position, b + t.Position, way) : t.FixedPosition);
                bone.Position = Vector2.Lerp(bone.Position, position, share);
            }
            if (t.Scale != ClipTarget.Absent) {
                var scale = Flat(t.Scale >= 0 ? MotionData.Vector(a + t.Scale, b + t.Scale, way) : t.FixedScale);
                bone.Scale = Vector2.Lerp(bone.Scale, scale, share);
            }
        }
    }

    // What only the earlier animation moved goes back to rest while the next one comes in.
    void Release(PuppetEntry from, PuppetEntry to, float share) {
        if (from.Source.Clip is not { } clip || !clip.Alive()) return;
        // Marks of an earlier call are still set, so they go first.
        foreach (ref var bone in bones.AsSpan()) bone.IsTaken = false;
        if (to.Source.Clip is { } next && next.Alive()) foreach (int i in Find(next)) if (i >= 0) bones[i].IsTaken = true;
        foreach (int i in Find(clip)) {
            if (i < 0 || bones[i].IsTaken) continue;
            ref var bone = ref bones[i];
            var rest = puppet.Bones[i];
            bone.Angle = Turned(bone.Angle, rest.Angle, share);
            bone.Position = Vector2.Lerp(bone.Position, rest.Position, share);
            bone.Scale = Vector2.Lerp(bone.Scale, rest.Scale, share);
        }
    }

    void Swap(PuppetAnimation animation, double moment) {
        if (animation.Swaps.Count == 0) return;
        for (int p = 0; p < Sprites.Length; p++) {
            bool isNamed = false;
            var shown = puppet.Parts[p].Sprite;
            foreach (var swap in animation.Swaps) {
                if (swap.Part != puppet.Parts[p].Name) continue;
                isNamed = true;
                // The last swap in list order whose time has come wins. With swaps at 0.2 and 0.5,
                // moment 0.3 shows the first, and 0.1 the part's own sprite.
                if (swap.Time <= moment) shown = swap.Sprite;
            }
            if (isNamed) Sprites[p] = shown;
        }
    }

    int[] Find(MotionClip clip) {
        if (clips.Find(clip) is { } known) return known;
        var places = new int[clip.Data.Targets.Length];
        for (int i = 0; i < places.Length; i++) places[i] = IndexOf(clip.Data.Targets[i].Path, bones.Length);
        clips.Add(clip, places);
        return places;
    }

    int IndexOf(string name, int before) {
        for (int i = 0; i < before; i++) if (puppet.Bones[i].Name == name) return i;
        return -1;
    }

    static Vector2 Flat(Vector3 v) => new(v.X, v.Y);
    /// <summary>
    /// Goes the shorter way round: from 350 to 10 the remainder is 20, not -340, so half way is
    /// 360. The result may leave 0 to 360.
    /// </summary>
    static float Turned(float from, float to, float share) => share >= 1 ? to : from + MathF.IEEERemainder(to - from, 360) * share;
}
