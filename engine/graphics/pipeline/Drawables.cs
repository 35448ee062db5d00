using System.Runtime.InteropServices;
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
        public ShaderValues? OwnValues;                 // of the renderer, when they hold more than instance values
        public ShaderValues? SharedValues;              // the same for others like it
        public long MaterialVersion, ValuesVersion;
        public int BoundsVersion, OwnVersion;
        public int Layer, LightmapIndex, Queue, Group;
        public uint RenderLayers;
        public ShadowMode Shadows;
        public bool Mirrored;
        public uint Followed;                           // the refresh that brought it up to date
        public int* SeenAt;                             // where somebody wants to know it
        public int AwakeAt, Still, Naps;                // its place in the list, -1 asleep; refreshes without a change; how often it was woken
    }

    /// <summary>Refreshes without a change before a slot falls asleep, twice as many each time that it was woken.</summary>
    const int StillBeforeSleep = 30, MostNaps = 7;

    /// <summary>Half a size that no plane can reach: nothing lies in the slot.</summary>
    public const float Absent = -1e30f;

    static Slot[] slots = [];
    static readonly Stack<int> free = [];
    static int room, awakeCount, takenCount;
    static int[] awake = [];
    static uint refresh;
    static (uint Writes, int Taken) refreshed;          // how things stood when all were last looked at

    // One array for each number of the box, and what belongs to it.
    public static float* CentreX, CentreY, CentreZ, ExtentX, ExtentY, ExtentZ;
    public static ulong* Keys;
    static Pose** poses;
    static uint* versions;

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
        slots = [];
        free.Clear();
        (Count, room, awakeCount, awake) = (0, 0, 0, []);
        Data.Forget();
    }

    /// <summary>Shaders have changed: they may take other values of each instance.</summary>
    public static void FollowShaders() { for (int s = 0; s < Count; s++) slots[s].MaterialVersion = -1; }

    /// <summary>Before a camera draws. A further one of the same frame finds all boxes as they are, unless something has moved or come.</summary>
    public static void Refresh(bool isFurther) {
        refresh++;
        if (TransformJobs.AreWriting) TransformJobs.Finish();
        if (isFurther && !Pose.IsDisturbed && !Mesh.IsDisturbed && refreshed == (Pose.Writes, takenCount)) return;
        refreshed = (Pose.Writes, takenCount);
        if (Pose.IsDisturbed || Mesh.IsDisturbed) WakeChanged();
        for (int i = awakeCount - 1; i >= 0; i--) {     // whoever leaves the list gets its last one in his place
            if (i >= awakeCount) continue;
            int s = awake[i];
            if (Follow(s)) slots[s].Still = 0;
            else if (++slots[s].Still > StillBeforeSleep << slots[s].Naps && slots[s].Owner is RendererDrawable { Renderer.TellsChanges: true }) Sleep(s);
        }
        Data.Send();
        Surroundings.Send();
    }

    /// <summary>Brings up to date what a view sees; true when something needs further slots, so the view must look again.</summary>
    public static bool Follow(int* seen, int count) {
        int taken = takenCount;
        for (int i = 0; i < count; i++) if (slots[seen[i]].Followed != refresh) Follow(seen[i]);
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

    /// <summary>Its box may be another one.</summary>
    public static void Wake(Drawable drawable) { foreach (int s in drawable.Slots) Wake(s); }

    static void Wake(int s) {
        ref var slot = ref slots[s];
        if (slot.AwakeAt >= 0) return;
        slot.Naps = Math.Min(slot.Naps + 1, MostNaps);
        PutAwake(s);
    }

    static void PutAwake(int s) {
        if (awakeCount == awake.Length) Array.Resize(ref awake, Math.Max(256, awakeCount * 2));
        (slots[s].AwakeAt, slots[s].Still) = (awakeCount, 0);
        awake[awakeCount++] = s;
    }

    static void Sleep(int s) {
        LeaveAwake(s);
        Pose.Guard(poses[s]);
        slots[s].Mesh?.Guard();
    }

    static void LeaveAwake(int s) {
        int at = slots[s].AwakeAt;
        if (at < 0) return;
        int last = awake[--awakeCount];
        awake[at] = last;
        slots[last].AwakeAt = at;
        slots[s].AwakeAt = -1;
    }

    static void WakeChanged() {
        Pose.IsDisturbed = Mesh.IsDisturbed = false;
        for (int s = 0; s < Count; s++) {
            ref var slot = ref slots[s];
            if (slot.AwakeAt >= 0 || slot.Owner is not { } owner) continue;
            if (Pose.Fresh(poses[s])->Version != versions[s] || owner.BoundsVersion != slot.BoundsVersion || owner.PlainMesh != slot.Mesh) Wake(s);
            else slot.Mesh?.Guard();                    // it was changed, but not its box
        }
    }

    // True when its box has changed.
    static bool Follow(int s) {
        ref var slot = ref slots[s];
        slot.Followed = refresh;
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

        slot.SeenAt = renderer == null ? null : renderer.SeenAt;

        var pose = Pose.Fresh(poses[s]);
        int boundsVersion = owner.BoundsVersion;
        slot.SharedValues = renderer?.SharedValues;
        bool isChanged = pose->Version != versions[s] || boundsVersion != slot.BoundsVersion || mesh != slot.Mesh;
        if (isChanged) {
            bool moved = pose->Version != versions[s];
            (versions[s], slot.BoundsVersion) = (pose->Version, boundsVersion);
            Place(s, owner.LocalBounds, pose->World);
            if (moved) {
                slot.Mirrored = pose->World.Determinant3 < 0;
                Data.SetPlace(s, pose->World);
            }
        }

        if (renderer != null && mesh != null && slot.Part == 0 && (isChanged || renderer.LitVersion != Surroundings.Version))
            Surroundings.LookUp(renderer, new(CentreX[s], CentreY[s], CentreZ[s]), new(ExtentX[s], ExtentY[s], ExtentZ[s]));

        var material = mesh == null || renderer == null || slot.Part >= renderer.Materials.Count ? null : renderer.Materials[slot.Part];
        if (!material.Alive()) material = null;
        if (material != slot.Material || mesh != slot.Mesh || (material?.Version ?? 0) != slot.MaterialVersion) {
            (slot.Material, slot.Mesh, slot.MaterialVersion, slot.Queue) = (material, mesh, material?.Version ?? 0, material?.Queue ?? 0);
            (Keys[s], slot.Group) = (Key(material, mesh, slot.Part, slot.Mirrored), material?.Group ?? 0);
            slot.ValuesVersion = -1;                    // it may set other values of the instance, or its shader take others
        } else if (material != null && material.Group != slot.Group) (Keys[s], slot.Group) = (Key(material, mesh, slot.Part, slot.Mirrored), material.Group);
        if (renderer != null) FollowValues(s, ref slot, renderer);
        SeenRuns.Compare(before, slot);
        return isChanged;
    }

    // Queue, room for the depth that each camera puts in, group of the material, mirrored, mesh and part, room for the slot.
    static ulong Key(Material? material, Mesh? mesh, int part, bool mirrored) =>
        material == null || mesh == null ? 0
        : (ulong)Math.Clamp(material.Queue, 0, 8191) << 51 | (ulong)(material.Group & 8191) << 34 | (mirrored ? 1ul << 33 : 0) | (ulong)(mesh.SortNumber << 2 | part & 3) << 20;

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
        foreach (var e in values.Entries)
            if (file.Find(e.Id) is { } known && !(known.Use == ValueUse.Instance && e.Count <= 4 && own?.Find(e.Id) is { Use: ValueUse.Instance })) return values;
        return null;
    }

    static bool AreInstanceValues(ShaderValues values, ShaderFile file) {
        if (values.KeywordList.Count > 0 && file.KeywordBits(values.KeywordList) != 0) return false;
        foreach (var e in values.Entries) if (file.Find(e.Id) is { } known && (known.Use != ValueUse.Instance || e.Count > 4)) return false;
        return true;
    }

    static void Place(int s, Bounds local, in Matrix4 world) {
        var box = local.Transformed(world);
        (CentreX[s], CentreY[s], CentreZ[s]) = (box.Centre.X, box.Centre.Y, box.Centre.Z);
        (ExtentX[s], ExtentY[s], ExtentZ[s]) = (box.Extents.X, box.Extents.Y, box.Extents.Z);
        SlotBlocks.Note(s);
    }

    static void Resize(Drawable owner, int count) {
        var old = owner.Slots;
        for (int i = count; i < old.Length; i++) Give(old[i]);
        owner.Slots = new int[count];
        for (int i = 0; i < count; i++) owner.Slots[i] = i < old.Length ? old[i] : Take(owner, i);
    }

    static int Take(Drawable owner, int part) {
        int s = free.Count > 0 ? free.Pop() : Count++;
        if (s >= room) Grow();
        slots[s] = new() { Owner = owner, Part = part, BoundsVersion = -1, MaterialVersion = -1, ValuesVersion = -1, Followed = refresh - 1 };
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
        slots[s] = new() { AwakeAt = -1 };
        ExtentX[s] = Absent;
        SlotBlocks.Note(s);
        free.Push(s);
    }

    static void Grow() {
        int old = room;
        room = Math.Max(256, room * 2);
        Array.Resize(ref slots, room);
        CentreX = Grown(CentreX, old); CentreY = Grown(CentreY, old); CentreZ = Grown(CentreZ, old);
        ExtentX = Grown(ExtentX, old); ExtentY = Grown(ExtentY, old); ExtentZ = Grown(ExtentZ, old);
        Keys = Grown(Keys, old);
        versions = Grown(versions, old);
        poses = (Pose**)Grown((nint*)poses, old);
        new Span<float>(ExtentX + old, room - old).Fill(Absent);
        Data.SetRoom(room);
        SlotBlocks.SetRoom(room);
    }

    static T* Grown<T>(T* array, int old) where T : unmanaged {
        array = (T*)NativeMemory.AlignedRealloc(old == 0 ? null : array, (nuint)(room * sizeof(T)), 64);
        new Span<T>(array + old, room - old).Clear();
        return array;
    }
}
