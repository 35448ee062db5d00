using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Runtime.Intrinsics.X86;
using Engine.Scenes;

namespace Engine.Graphics;

/// <summary>
/// Everything that cameras can see, by slot. What culling and sorting read lies in native arrays. Before each camera draws,
/// that is brought up to date for slots that are awake, and then for what the camera sees. A slot whose box stays where it is
/// falls asleep, and costs nothing until its pose or its mesh changes.
/// </summary>
internal static unsafe class Drawables {
    /// <summary>The part of a slot that the main thread looks at.</summary>
    public struct Slot {
        public Drawable? Owner;
        public int Part;                                // of a plain mesh; -1: the owner is asked in each view
        public Mesh? Mesh;
        public Material? Material;
        public Material? Caster;                        // draws its shadow
        public ShaderValues? OwnValues;                 // of the renderer, when they hold more than instance values
        public ShaderValues? SharedValues;              // the same for others like it
        public long MaterialVersion, SharedVersion, ValuesVersion;         // the second one: of what it shares with others
        public int BoundsVersion, OwnVersion;
        public int Layer, LightmapIndex, Queue, Group;
        public uint RenderLayers;
        public ShadowMode Shadows;
        public bool Mirrored;
        public int Naps;                                // how often it was woken
    }

    /// <summary>What each view asks of every slot in its sight.</summary>
    public struct Trait { public int Queue; public byte Layer; public Sight Sight; }

    /// <summary>
    /// Where a slot is not looked for, where it has nothing to draw, whether somebody wants to know that it is seen,
    /// whether its owner is asked in each view, and whether its shadow is drawn with all others.
    /// </summary>
    [Flags] public enum Sight : byte { NotInPictures = 1, NotInShadows = 2, NoPicture = 4, NoShadow = 8, IsWatched = 16, IsAsked = 32, CastsPlainly = 64 }

    // What a slot is compared with before each picture, in one line of the processor's cache. All the rest of a renderer that tells
    // its changes is looked at only after one.
    struct Known {
        public List<Material?>? Materials;              // none: it must be looked at
        public Material? Material;
        public Mesh? Mesh;
        public long MaterialVersion;
        public int MeshChanges, Group, MaterialCount, Part, LitVersion;
        public int Still, Patience;                     // refreshes without a change, and how many before it falls asleep
        public bool Mirrored, IsAwake;

        public readonly bool IsAsBefore {
            get {
                if (Materials is not { } list || list.Count != MaterialCount || Mesh!.Changes != MeshChanges) return false;
                var now = (uint)Part < (uint)MaterialCount ? list[Part] : null;
                return now == Material && (now == null || now.Version == MaterialVersion && now.Group == Group && !now.IsGone);
            }
        }
    }

    /// <summary>Refreshes without a change before a slot falls asleep, twice as many each time that it was woken.</summary>
    const int StillBeforeSleep = 30, MostNaps = 7;

    /// <summary>Half a size that no plane can reach: nothing lies in the slot.</summary>
    public const float Absent = -1e30f;

    static Slot[] slots = [];
    static Known[] known = [];
    static readonly Stack<int> free = [];
    static ulong[] awake = [];                          // a bit for each
    static int* looked;                                 // those that are looked at now
    static int room, awakeCount, takenCount;
    static uint refresh;
    static (uint Writes, int Taken) refreshed;          // how things stood when all were last looked at

    // One array for each number of the box, and what belongs to it.
    public static float* CentreX, CentreY, CentreZ, ExtentX, ExtentY, ExtentZ;
    public static ulong* Keys;
    public static Trait* Traits;
    static Pose** poses;
    static uint* versions, followed;                    // of the pose; the refresh that brought it up to date
    static int** seenAt;                                // where somebody wants to know it
    static int* noted;                                  // the frame in which he was told
    static Bounds* local;                               // in the space of its object
    static Vector3* lit;                                // where its surroundings were looked up

    /// <summary>Slots up to the last one in use.</summary>
    public static int Count { get; private set; }

    /// <summary>Slots that are looked at whether they are seen or not.</summary>
    public static int AwakeCount => awakeCount;

    /// <summary>Places and instance values of all slots, on the GPU.</summary>
    public static readonly SlotData Data = new();

    public static ref Slot At(int slot) => ref slots[slot];

    public static void Add(Drawable drawable) {
        drawable.Slots = drawable.LastSlots ?? new int[1];
        drawable.Slots[0] = Take(drawable, 0);
    }

    public static void Remove(Drawable drawable) {
        foreach (int s in drawable.Slots) Give(s);
        drawable.LastSlots = drawable.Slots.Length == 1 ? drawable.Slots : null;
        drawable.Slots = [];
    }

    public static void Forget() {
        (slots, known, awake) = ([], [], []);
        free.Clear();
        (Count, room, awakeCount) = (0, 0, 0);
        Data.Forget();
    }

    /// <summary>Shaders have changed: they may take other values of each instance.</summary>
    public static void FollowShaders() {
        SeenRuns.Change();
        for (int s = 0; s < Count; s++) (slots[s].MaterialVersion, known[s].Materials) = (-1, null);
    }

    /// <summary>Before a camera draws. A further one of the same frame finds all boxes as they are, unless something has moved or come.</summary>
    public static void Refresh(bool isFurther) {
        refresh++;
        if (TransformJobs.AreWriting) TransformJobs.Finish();
        if (isFurther && !Pose.IsDisturbed && !Mesh.IsDisturbed && refreshed == (Pose.Writes, takenCount)) return;
        refreshed = (Pose.Writes, takenCount);
        if (Pose.IsDisturbed || Mesh.IsDisturbed) WakeChanged();
        int count = 0;
        for (int w = 0; w * 64 < Count; w++)
            for (ulong bits = awake[w]; bits != 0; bits &= bits - 1) looked[count++] = w * 64 + BitOperations.TrailingZeroCount(bits);
        for (int i = 0; i < count; i++) {
            FetchAhead(looked, i, count);
            int s = looked[i];
            if (!known[s].IsAwake) continue;            // another one has ended it just now
            if (Follow(s)) known[s].Still = 0;
            else if (++known[s].Still > known[s].Patience && slots[s].Owner is RendererDrawable { Renderer.TellsChanges: true }) Sleep(s);
        }
        Data.Send();
        Surroundings.Send();
    }

    /// <summary>Brings up to date what a view sees; true when something needs further slots, so the view must look again.</summary>
    public static bool Follow(int* seen, int count) {
        int taken = takenCount;
        int left = 0;
        for (int i = 0; i < count; i++) if (followed[seen[i]] != refresh) looked[left++] = seen[i];
        for (int i = 0; i < left; i++) {
            FetchAhead(looked, i, left);
            Follow(looked[i]);
        }
        Data.Send();
        Surroundings.Send();
        return taken != takenCount;
    }

    /// <summary>The same, after some of it has moved once more.</summary>
    public static void FollowAgain(int* seen, int count) {
        refresh++;
        if (TransformJobs.AreWriting) TransformJobs.Finish();
        Follow(seen, count);
    }

    /// <summary>Tells who wants to know that a view sees the slot; true when none has in the last frame.</summary>
    public static bool Note(int s) {
        int before = noted[s];
        if (before == Time.Frame) return false;
        noted[s] = *seenAt[s] = Time.Frame;
        return Time.Frame - before > 1;
    }

    /// <summary>Its box may be another one.</summary>
    public static void Wake(Drawable drawable) { foreach (int s in drawable.Slots) Wake(s); }

    /// <summary>Something else of it than its pose, its materials or the data of its mesh has changed.</summary>
    public static void LookAgain(Drawable drawable) { foreach (int s in drawable.Slots) known[s].Materials = null; }

    /// <summary>The memory for that may be gone at once, also between two views of one picture. The next look at it finds the new one.</summary>
    public static void Unwatch(Drawable drawable) { foreach (int s in drawable.Slots) Traits[s].Sight &= ~Sight.IsWatched; }

    static void Wake(int s) {
        if (known[s].IsAwake) return;
        slots[s].Naps = Math.Min(slots[s].Naps + 1, MostNaps);
        PutAwake(s);
    }

    static void PutAwake(int s) {
        (known[s].IsAwake, known[s].Still, known[s].Patience) = (true, 0, StillBeforeSleep << slots[s].Naps);
        awake[s / 64] |= 1ul << s;
        awakeCount++;
    }

    static void Sleep(int s) {
        LeaveAwake(s);
        Pose.Guard(poses[s]);
        slots[s].Mesh?.Guard();
    }

    static void LeaveAwake(int s) {
        if (!known[s].IsAwake) return;
        known[s].IsAwake = false;
        awake[s / 64] &= ~(1ul << s);
        awakeCount--;
    }

    static void WakeChanged() {
        Pose.IsDisturbed = Mesh.IsDisturbed = false;
        for (int s = 0; s < Count; s++) {
            ref var slot = ref slots[s];
            if (known[s].IsAwake || slot.Owner is not { } owner) continue;
            if (Pose.Fresh(poses[s])->Version != versions[s] || owner.BoundsVersion != slot.BoundsVersion || owner.PlainMesh != slot.Mesh) Wake(s);
            else slot.Mesh?.Guard();                    // it was changed, but not its box
        }
    }

    // All of it was last used a frame ago, and lies all over the memory: most of the time would go into waiting for it.
    // Of objects only the lines of the cache with what is read of each in a frame: a material's IsGone and Version, a mesh's version.
    // Fields that have moved cost time and nothing else: the figure "graphics/renderers" shows it.
    static void FetchAhead(int* numbers, int at, int count) {
        const int far = 12, near = 6;
        if (!Sse.IsSupported || at + far >= count) return;
        int s = numbers[at + far];
        ref var next = ref known[s];
        Sse.Prefetch0(poses[s]);
        Sse.Prefetch0((void*)Unsafe.As<List<Material?>?, nint>(ref next.Materials));
        Sse.Prefetch0((byte*)Unsafe.As<Material?, nint>(ref next.Material) + 24);
        Sse.Prefetch0((byte*)Unsafe.As<Material?, nint>(ref next.Material) + 64);
        Sse.Prefetch0((byte*)Unsafe.As<Mesh?, nint>(ref next.Mesh) + 128);
        Sse.Prefetch0(poses[numbers[at + near]]->Parent);
    }

    // True when its box has changed.
    static bool Follow(int s) {
        followed[s] = refresh;
        ref var now = ref known[s];
        if (!now.IsAsBefore) return FollowAll(s);
        bool moved = false;
        if (now.IsAwake || Pose.IsDisturbed) {
            var pose = Pose.Fresh(poses[s]);
            if (moved = pose->Version != versions[s]) {
                if (pose->World.Determinant3 < 0 != now.Mirrored) return FollowAll(s);
                versions[s] = pose->Version;
                Place(s, local[s], pose->World);
                Data.SetPlace(s, pose->World);
            }
        }
        if (now.Part == 0 && (moved || now.LitVersion != Surroundings.VersionOf(s))) {
            Light(s);
            if (now.Materials == null) FollowAll(s);    // it stands in another light
        }
        return moved;
    }

    static void Light(int s) {
        Vector3 centre = new(CentreX[s], CentreY[s], CentreZ[s]);
        int version = Surroundings.VersionOf(s);
        if (known[s].LitVersion == version && !Surroundings.IsElsewhere(centre, lit[s])) return;
        var renderer = ((RendererDrawable)slots[s].Owner!).Renderer;
        Surroundings.LookUp(renderer, version, centre, new(ExtentX[s], ExtentY[s], ExtentZ[s]));
        (known[s].LitVersion, lit[s]) = (version, renderer.LitVersion == version ? renderer.LitAt : centre);
    }

    static bool FollowAll(int s) {
        ref var slot = ref slots[s];
        if (slot.Owner is not { } owner) return false;
        var before = slot;
        var mesh = owner.PlainMesh;
        var renderer = (owner as RendererDrawable)?.Renderer;
        if (slot.Part <= 0 && renderer != null) {
            int wanted = mesh == null ? 1 : Math.Max(1, Math.Min(mesh.PartCount, renderer.Materials.Count));
            if (wanted != owner.Slots.Length) {
                int old = owner.Slots.Length;
                Resize(owner, wanted);
                for (int i = old; i < wanted; i++) Follow(owner.Slots[i]);
                slot = ref slots[s];
            }
        }
        slot.Part = mesh == null ? -1 : Math.Max(0, slot.Part);
        slot.Layer = owner.Owner.SceneObject.Layer;
        if (renderer != null) (slot.RenderLayers, slot.Shadows, slot.LightmapIndex) = (renderer.RenderLayers, renderer.Shadows, renderer.LightmapIndex);
        else (slot.RenderLayers, slot.Shadows, slot.LightmapIndex) = (owner.RenderLayers, owner.Shadows, -1);

        int* sight = renderer == null ? null : renderer.SeenAt;
        if (sight != seenAt[s]) noted[s] = int.MinValue / 2;
        seenAt[s] = sight;

        var pose = Pose.Fresh(poses[s]);
        int boundsVersion = owner.BoundsVersion;
        slot.SharedValues = renderer?.SharedValues;
        bool isChanged = pose->Version != versions[s] || boundsVersion != slot.BoundsVersion || mesh != slot.Mesh;
        if (isChanged) {
            bool moved = pose->Version != versions[s];
            (versions[s], slot.BoundsVersion) = (pose->Version, boundsVersion);
            Place(s, local[s] = owner.LocalBounds, pose->World);
            if (moved) {
                slot.Mirrored = pose->World.Determinant3 < 0;
                Data.SetPlace(s, pose->World);
            }
        }

        if (renderer != null && mesh != null && slot.Part == 0 && (isChanged || renderer.LitVersion != Surroundings.VersionOf(s))) Light(s);

        var material = mesh == null || renderer == null || slot.Part >= renderer.Materials.Count ? null : renderer.Materials[slot.Part];
        if (!material.Alive()) material = null;
        if (material != slot.Material || mesh != slot.Mesh || (material?.Version ?? 0) != slot.MaterialVersion) {
            slot.Material = material;
            slot.Mesh = mesh;
            slot.MaterialVersion = material?.Version ?? 0;
            slot.SharedVersion = material?.SharedVersion ?? 0;
            slot.Queue = material?.Queue ?? 0;
            // So that it is drawn with its equals from the first picture on: many things may come at once.
            if (mesh != null && material is { SlotLook: null }) {
                var shared = slot.SharedValues ?? (slot.LightmapIndex < 0 ? null : SceneEnvironment.Current.LightmapValues(slot.LightmapIndex));
                new ValueSource(null, null, material, shared).FindLook(material, true);
            }
            (Keys[s], slot.Group) = (Key(material, mesh, slot.Part, slot.Mirrored), material?.Group ?? 0);
            slot.ValuesVersion = -1;                    // it may set other values of the instance, or its shader take others
        } else if (material != null && material.Group != slot.Group) (Keys[s], slot.Group) = (Key(material, mesh, slot.Part, slot.Mirrored), material.Group);
        slot.Caster = material?.Caster;
        if (renderer != null) FollowValues(s, ref slot, renderer);
        SeenRuns.Compare(before, slot);
        Traits[s] = TraitOf(slot, sight != null);
        if (renderer is { TellsChanges: true } && mesh != null) {
            ref var now = ref known[s];
            (now.Material, now.MaterialVersion, now.Group, now.Mesh, now.MeshChanges) = (material, material?.Version ?? 0, slot.Group, mesh, mesh.Changes);
            (now.Part, now.Mirrored, now.Materials, now.MaterialCount) = (slot.Part, slot.Mirrored, renderer.Materials, renderer.Materials.Count);
        }
        return isChanged;
    }

    static Trait TraitOf(in Slot slot, bool isWatched) {
        var sight = slot.Shadows switch { ShadowMode.Only => Sight.NotInPictures, ShadowMode.Off => Sight.NotInShadows, _ => default };
        if (isWatched) sight |= Sight.IsWatched;
        if (slot.Part < 0 || slot.SharedValues != null) sight |= Sight.IsAsked;
        bool casts = slot.Part >= 0 ? slot.Material is { Shader.File.CastsShadows: true } : slot.Owner is not RendererDrawable { Renderer.CastsShadows: false };
        if (!casts) sight |= Sight.NoShadow;
        if (slot.Caster != slot.Material) sight |= Sight.CastsPlainly;
        if (slot.Part >= 0 && slot.Material == null) sight |= Sight.NoPicture;
        return new() { Queue = slot.Queue, Layer = (byte)slot.Layer, Sight = sight };
    }

    /// <summary>What a key says of the mesh alone.</summary>
    public const ulong MeshBits = (1ul << 34) - 1;

    // Queue, room for the depth that each camera puts in, group of the material, mirrored, mesh and part, room for the slot.
    static ulong Key(Material? material, Mesh? mesh, int part, bool mirrored) =>
        material == null || mesh == null ? 0
        : (ulong)Math.Clamp(material.Queue, 0, 8191) << 51
            | (ulong)(material.Group & 8191) << 34
            | (mirrored ? 1ul << 33 : 0)
            | (ulong)(mesh.SortNumber << 2 | part & 3) << 20;

    static void FollowValues(int s, ref Slot slot, Renderer renderer) {
        if (slot.ValuesVersion == (renderer.GivenValues?.Version ?? 0) && slot.OwnVersion == renderer.OwnVersion) return;
        renderer.GiveOwnValues();
        var values = renderer.GivenValues;
        (slot.ValuesVersion, slot.OwnVersion) = (values?.Version ?? 0, renderer.OwnVersion);
        Data.SetValues(s, values, slot.Material);
        slot.OwnValues = values is { IsEmpty: false } && slot.Material != null && !AreInstanceValues(values, slot.Material.Shader.File) ? values : null;
    }

    /// <summary>The values of a renderer that a material drawn in place of its own knows, and the instance data lack; null without any.</summary>
    public static ShaderValues? ValuesFor(in Slot slot, Material other) {
        if (slot.Owner?.OwnValues is not { IsEmpty: false } values) return null;
        var (file, own) = (other.Shader.File, slot.Material?.Shader.File);
        if (values.KeywordList.Count > 0 && file.KeywordBits(values.KeywordList) != 0) return values;
        foreach (var e in values.Entries) {
            if (file.Find(e.Id) is not { } found) continue;
            bool isWithData = found.Use == ValueUse.Instance && e.Count <= 4 && own?.Find(e.Id) is { Use: ValueUse.Instance };
            if (!isWithData) return values;
        }
        return null;
    }

    static bool AreInstanceValues(ShaderValues values, ShaderFile file) {
        if (values.KeywordList.Count > 0 && file.KeywordBits(values.KeywordList) != 0) return false;
        foreach (var e in values.Entries) if (file.Find(e.Id) is { } found && (found.Use != ValueUse.Instance || e.Count > 4)) return false;
        return true;
    }

    static void Place(int s, Bounds bounds, in Matrix4 world) {
        var box = bounds.Transformed(world);
        (CentreX[s], CentreY[s], CentreZ[s]) = (box.Centre.X, box.Centre.Y, box.Centre.Z);
        (ExtentX[s], ExtentY[s], ExtentZ[s]) = (box.Extents.X, box.Extents.Y, box.Extents.Z);
        SlotBlocks.Note(s);
        Wake(s);                                        // between two refreshes too: its pose has told of that once, and is guarded no longer
    }

    static void Resize(Drawable owner, int count) {
        var old = owner.Slots;
        for (int i = count; i < old.Length; i++) Give(old[i]);
        owner.Slots = new int[count];
        for (int i = 0; i < count; i++) owner.Slots[i] = i < old.Length ? old[i] : Take(owner, i);
    }

    static readonly Trait nowhere = new() { Sight = Sight.NotInPictures | Sight.NotInShadows };

    static int Take(Drawable owner, int part) {
        int s = free.Count > 0 ? free.Pop() : Count++;
        if (s >= room) Grow();
        slots[s] = new() { Owner = owner, Part = part, BoundsVersion = -1, MaterialVersion = -1, ValuesVersion = -1 };
        known[s] = new() { LitVersion = -1 };
        followed[s] = refresh - 1;
        Traits[s] = nowhere;
        seenAt[s] = null;
        takenCount++;
        SeenRuns.Change();
        PutAwake(s);
        poses[s] = owner.Owner.Transform.Pose;
        versions[s] = poses[s]->Version - 1;
        Keys[s] = 0;
        ExtentX[s] = Absent;
        return s;
    }

    static void Give(int s) {
        SeenRuns.Change();
        LeaveAwake(s);
        (slots[s], known[s], Traits[s]) = (default, default, nowhere);
        ExtentX[s] = Absent;
        SlotBlocks.Note(s);
        free.Push(s);
    }

    static void Grow() {
        int old = room;
        room = Math.Max(256, room * 2);
        Array.Resize(ref slots, room);
        Array.Resize(ref known, room);
        Array.Resize(ref awake, room / 64);
        CentreX = Grown(CentreX, old); CentreY = Grown(CentreY, old); CentreZ = Grown(CentreZ, old);
        ExtentX = Grown(ExtentX, old); ExtentY = Grown(ExtentY, old); ExtentZ = Grown(ExtentZ, old);
        Keys = Grown(Keys, old);
        Traits = Grown(Traits, old);
        versions = Grown(versions, old);
        followed = Grown(followed, old);
        looked = Grown(looked, old);
        noted = Grown(noted, old);
        seenAt = (int**)Grown((nint*)seenAt, old);
        local = Grown(local, old);
        lit = Grown(lit, old);
        poses = (Pose**)Grown((nint*)poses, old);
        new Span<float>(ExtentX + old, room - old).Fill(Absent);
        Data.SetRoom(room);
        SlotBlocks.SetRoom(room);
    }

    static T* Grown<T>(T* array, int old) where T : unmanaged {
        array = (T*)NativeMemory.AlignedRealloc(array, (nuint)(room * sizeof(T)), 64);
        new Span<T>(array + old, room - old).Clear();
        return array;
    }
}
