using System.Text;

namespace Engine.Scenes;

/// <summary>Place, turn and size of a scene object, and its place in the scene graph. Every object has exactly one.</summary>
public unsafe class Transform : Component {
    const int MostLevels = 1000;                        // whoever goes through a tree calls itself for each, on a stack of 1 MB

    ChildList children = new();
    Pose* memory = Scenes.Pose.Take();
    Transform? parent;
    int height;                                         // so many levels below it, or fewer; always less than that of its parent

    // Jobs may be writing poses: whoever touches one on the main thread waits for them first.
    Pose* pose {
        get { if (TransformJobs.AreWriting) TransformJobs.Finish(); return memory; }
        set => memory = value;
    }

    /// <summary>The callbacks that any component of its object ever had: so whoever moves needn't ask the object.</summary>
    internal ComponentCalls Heard;

    /// <summary>Where it was last found among its siblings, or among the root objects of its scene.</summary>
    internal int Place;

    /// <summary>Rises with every transform that goes, or takes the place of another.</summary>
    internal static int PosesLost { get; private set; }

    /// <summary>The memory behind all these members; fixed until the object is destroyed.</summary>
    internal Pose* Pose => pose;

    internal override string? WhyStays => "A transform goes only with its object";

    // ---- the tree ----

    /// <summary>None for a root object.</summary>
    public Transform? Parent => parent;

    /// <summary>The number of direct children.</summary>
    public int ChildCount => children.Count;

    /// <summary>A direct child, counted from 0.</summary>
    public Transform Child(int index) {
        if ((uint)index >= (uint)ChildCount) throw NoChild(index);
        return children[index];
    }

    ArgumentOutOfRangeException NoChild(int index) =>
        new(nameof(index), index, ChildCount == 0 ? $"\"{Name}\" has no children" : $"The children of \"{Name}\" are 0 to {ChildCount - 1}");

    internal ReadOnlySpan<Transform> Children => children.All;

    /// <summary>Hangs the object below another one, or makes it a root object of its scene.</summary>
    public void SetParent(Transform? parent, bool keepWorldPose = true) {
        MainThread.Check();
        if (IsGone) throw new InvalidOperationException("A destroyed object can't get a parent");
        if (parent is { IsGone: true }) throw new InvalidOperationException("A destroyed object can't get children");
        var old = this.parent;
        if (parent == old) return;
        if (parent != null && height >= parent.height) {        // else it is neither above the parent nor too tall
            for (var t = parent; t != null; t = t.parent)
                if (t == this) throw new ArgumentException($"\"{Path}\" can't go below itself", nameof(parent));
            CheckLevels(parent);
        }

        if (keepWorldPose) KeepPoseUnder(parent);
        if (old != null) old.children.Remove(this);
        else SceneObject.Scene?.RemoveRoot(SceneObject);
        Hang(parent, parent == null ? SceneObject.Scene : null);
        AfterParentChange(keepWorldPose);

        if (old == null || parent == null || !old.SceneObject.LivesLike(parent.SceneObject)) {
            bool isSpared = SceneObject.TrySpare(old, parent);
            SceneObject.FollowParent();
            if (isSpared) SceneObject.LiveOn();
        }
        TellObject(ComponentCalls.ParentChanged);
        old?.TellObject(ComponentCalls.ChildrenChanged);
        parent?.TellObject(ComponentCalls.ChildrenChanged);
    }

    void TellObject(ComponentCalls callback) { if ((Heard & callback) != 0) SceneObject.Tell(callback); }

    /// <summary>The place among the children of its parent, or among the root objects; too large a value means last.</summary>
    public int SiblingIndex {
        get => parent != null ? parent.children.IndexOf(this) : SceneObject.Scene?.IndexOf(SceneObject) ?? 0;
        set {
            MainThread.Check();
            int at = SiblingIndex;
            if (parent == null) { SceneObject.Scene?.Move(SceneObject, value); return; }
            int to = Math.Clamp(value, 0, parent.ChildCount - 1);
            if (to == at) return;
            parent.children.Move(this, to);
            parent.SceneObject.Tell(ComponentCalls.ChildrenChanged);
        }
    }

    /// <summary>The object at a path of names from here down, such as "Bg/Scroll View"; inactive ones too.</summary>
    public Transform? Find(string path) {
        var at = this;
        ReadOnlySpan<char> rest = path;
        while (rest.Length > 0) {
            int slash = rest.IndexOf('/');
            var name = slash < 0 ? rest : rest[..slash];
            rest = slash < 0 ? default : rest[(slash + 1)..];
            Transform? next = null;
            foreach (var child in at.Children)
                if (!child.SceneObject.IsLeaving && name.SequenceEqual(child.SceneObject.Name)) { next = child; break; }
            if (next == null) return null;
            at = next;
        }
        return path.Length == 0 ? null : at;
    }

    /// <summary>Names from the root: "Root/Body/Head".</summary>
    public string Path {
        get {
            if (parent == null) return SceneObject.Name;
            var text = new StringBuilder(SceneObject.Name);
            for (var t = parent; t != null; t = t.parent) text.Insert(0, '/').Insert(0, t.SceneObject.Name);
            return text.ToString();
        }
    }

    // ---- the pose ----

    /// <summary>The place in the world.</summary>
    public Vector3 Position {
        get { var w = Scenes.Pose.Fresh(pose)->World.C3; return new(w.X, w.Y, w.Z); }
        set => LocalPosition = parent == null ? value : parent.ToLocal(value);
    }

    /// <summary>The place within the parent.</summary>
    public Vector3 LocalPosition {
        get => pose->Position;
        set {
            MainThread.Check();
            if (pose->Position == value) return;        // scripts place in each frame what stands still
            pose->Position = value;
            Touch();
        }
    }

    /// <summary>The turn in the world.</summary>
    public Quaternion Rotation {
        get => Scenes.Pose.Fresh(pose)->WorldRotation;
        set => LocalRotation = parent == null ? value : Quaternion.Conjugate(parent.Rotation) * value;
    }

    /// <summary>The turn within the parent.</summary>
    public Quaternion LocalRotation {
        get => pose->Rotation;
        set {
            MainThread.Check();
            value = Unit(value);
            if (pose->Rotation == value) return;
            pose->Rotation = value;
            Touch();
        }
    }

    /// <summary>The turn in the world as angles about X, Y and Z, in degrees, read as 0 up to 360.</summary>
    public Vector3 EulerAngles { get => Rotation.ToEuler(); set => Rotation = Quaternion.Euler(value.X, value.Y, value.Z); }

    /// <summary>The turn within the parent as angles about X, Y and Z, in degrees, read as 0 up to 360.</summary>
    public Vector3 LocalEulerAngles { get => LocalRotation.ToEuler(); set => LocalRotation = Quaternion.Euler(value.X, value.Y, value.Z); }

    /// <summary>The size in the world, as near as three numbers can say it.</summary>
    public Vector3 WorldScale {
        get {
            if (parent == null) return pose->Scale;
            var p = Scenes.Pose.Fresh(pose);
            var back = Quaternion.Conjugate(p->WorldRotation);          // what is left has the scale on its diagonal, with signs
            return new(back.Turn(Axis(p->World.C0)).X, back.Turn(Axis(p->World.C1)).Y, back.Turn(Axis(p->World.C2)).Z);
        }
    }

    /// <summary>The size within the parent.</summary>
    public Vector3 LocalScale {
        get => pose->Scale;
        set {
            MainThread.Check();
            if (pose->Scale == value) return;
            pose->Scale = value;
            Touch();
        }
    }

    /// <summary>Sets place and turn in the world.</summary>
    public void SetPose(Vector3 position, Quaternion rotation) {
        if (parent == null) SetLocalPose(position, rotation);
        else SetLocalPose(parent.ToLocal(position), Quaternion.Conjugate(parent.Rotation) * rotation);
    }

    /// <summary>Sets place and turn within the parent.</summary>
    public void SetLocalPose(Vector3 position, Quaternion rotation) {
        MainThread.Check();
        rotation = Unit(rotation);
        if (pose->Position == position && pose->Rotation == rotation) return;
        pose->Position = position;
        pose->Rotation = rotation;
        Touch();
    }

    /// <summary>Its X axis in the world.</summary>
    public Vector3 Right => Rotation.Turn(Vector3.UnitX);

    /// <summary>Its Y axis in the world.</summary>
    public Vector3 Up => Rotation.Turn(Vector3.UnitY);

    /// <summary>Its Z axis in the world. Setting it turns the object, with world up; a zero vector changes nothing.</summary>
    public Vector3 Forward {
        get => Rotation.Turn(Vector3.UnitZ);
        set { if (value.LengthSquared() > 1e-12f) Rotation = Quaternion.Look(value, Vector3.UnitY); }
    }

    /// <summary>Turns the object towards a point.</summary>
    public void LookAt(Vector3 point) => Forward = point - Position;

    /// <summary>A point of its own space in the world, scale included.</summary>
    public Vector3 ToWorld(Vector3 localPoint) => Scenes.Pose.Fresh(pose)->World.Point(localPoint);

    /// <summary>A point of the world in its own space, scale included.</summary>
    public Vector3 ToLocal(Vector3 worldPoint) {
        var p = Scenes.Pose.Fresh(pose);
        return Scenes.Pose.ToLocal(p->World, p->WorldRotation, worldPoint);
    }

    /// <summary>From its own space to the world.</summary>
    public Matrix4 LocalToWorld => Scenes.Pose.Fresh(pose)->World;

    /// <summary>From the world to its own space.</summary>
    public Matrix4 WorldToLocal => Scenes.Pose.Fresh(pose)->World.Inverse;

    /// <summary>Differs whenever the world pose has changed.</summary>
    public uint PoseVersion => Scenes.Pose.Fresh(pose)->Version;

    // ---- for other parts of the engine ----

    static readonly List<Transform> watched = [], written = [];
    static uint bulkSeen;
    int watchers, watchedAt;
    uint versionSeen;
    bool leadsToWatched, isWritten;                     // watched, or above one that is or was; written since the last look

    /// <summary>
    /// From now on <see cref="TakeMoved"/> tells when this transform has moved, until it is destroyed or <see cref="Unwatch"/> was called as often.
    /// </summary>
    internal void Watch() {
        if (watchers++ > 0) return;
        versionSeen = PoseVersion - 1;
        watchedAt = watched.Count;
        watched.Add(this);
        LeadUp();
        NoteWrite();
    }

    internal void Unwatch() {
        if (watchers == 0 || --watchers > 0) return;
        watched[watchedAt] = watched[^1];
        watched[watchedAt].watchedAt = watchedAt;
        watched.RemoveAt(watched.Count - 1);
    }

    /// <summary>The watched transforms that have moved since the last call; costs as much as there were writes to them and what is above them.</summary>
    internal static void TakeMoved(List<Transform> into) {
        into.Clear();
        bool all = bulkSeen != Scenes.Pose.BulkWrites;
        if (!all && written.Count == 0) return;
        bulkSeen = Scenes.Pose.BulkWrites;
        foreach (var t in written) {
            t.isWritten = false;
            if (!all) t.GatherMoved(into);
        }
        written.Clear();
        if (all) foreach (var t in watched) t.TakeIfMoved(into);
    }

    /// <summary>Nobody may ask for a long time: what is destroyed meanwhile is let go.</summary>
    internal static void SweepMoved() => written.RemoveAll(static t => t.IsGone);

    void GatherMoved(List<Transform> into) {
        if (watchers > 0) TakeIfMoved(into);
        foreach (var child in Children) if (child.leadsToWatched) child.GatherMoved(into);
    }

    void TakeIfMoved(List<Transform> into) {
        uint version = PoseVersion;
        if (version == versionSeen) return;
        versionSeen = version;
        into.Add(this);
    }

    void LeadUp() { for (var t = this; t is { leadsToWatched: false }; t = t.parent) t.leadsToWatched = true; }

    void Touch() {
        Scenes.Pose.Touch(pose);
        if (leadsToWatched) NoteWrite();
    }

    void NoteWrite() {
        if (isWritten) return;
        isWritten = true;
        written.Add(this);
    }

    /// <summary>Where it would be if it had just been copied from the other one.</summary>
    internal virtual Vector3 PlaceLike(Transform other) => other.LocalPosition;

    /// <summary>Runs before any callback, also on inactive objects and in templates.</summary>
    internal virtual void AfterParentChange(bool keepWorldPose) { }

    /// <summary>Takes over the place of another transform, which then tests as missing.</summary>
    internal virtual void Replace(Transform old) {
        PosesLost++;
        Scenes.Pose.Give(pose);
        pose = old.pose;
        old.pose = Scenes.Pose.Lost;
        parent = old.parent;
        (Place, height, Heard) = (old.Place, old.height, old.Heard);
        if (parent != null) parent.children.Replace(old, this);
        (children, old.children) = (old.children, new());
        foreach (var child in Children) child.parent = this;
        old.parent = null;
        leadsToWatched = old.leadsToWatched;
        if (old.isWritten) NoteWrite();
        if (old.watchers > 0) {
            int count = old.watchers;
            old.ForgetWatchers();
            Watch();
            watchers = count;
        }
        old.IsGone = true;
    }

    /// <summary>Refuses a tree that would be too deep with this one below the parent.</summary>
    internal void CheckLevels(Transform? newParent) {
        if (newParent == null || height < newParent.height) return;
        int levels = 1;
        for (var t = newParent; t != null; t = t.parent) levels++;
        if (levels + height <= MostLevels) return;
        Measure();                                      // what was tall may have left
        if (levels + height > MostLevels) throw new InvalidOperationException($"\"{Name}\" can't go there: no tree may have more than {MostLevels} levels");
    }

    int Measure() {
        height = 0;
        foreach (var child in Children) height = Math.Max(height, child.Measure() + 1);
        return height;
    }

    /// <summary>Makes it a child, or a root object of the scene; none: of no scene.</summary>
    internal void Hang(Transform? parent, Scene? scene) {
        this.parent = parent;
        SceneObject.PartOf?.Moves(SceneObject);
        var own = pose;
        if (parent != null) {
            int above = height;
            for (var t = parent; t != null && t.height <= above; t = t.parent) t.height = ++above;
            parent.children.Add(this);
            own->Parent = parent.memory;
            parent.SceneObject.PartOf?.Gets(SceneObject);
        } else {
            scene?.AddRoot(SceneObject);
            own->Parent = null;
        }
        own->ParentVersion = 0;
        Scenes.Pose.Touch(own);
        if (leadsToWatched) { NoteWrite(); parent?.LeadUp(); }
    }

    internal void Unhang() {
        if (parent != null) parent.children.Remove(this);
        else SceneObject.Scene?.RemoveRoot(SceneObject);
        parent = null;
        pose->Parent = null;
        Touch();
    }

    /// <summary>The pose is lost: from now on it reads as that of the origin.</summary>
    internal void DropPose() {
        PosesLost++;
        ForgetWatchers();
        if (pose == Scenes.Pose.Lost) return;
        Scenes.Pose.Give(pose);
        pose = Scenes.Pose.Lost;
        Scenes.Pose.Writes++;
    }

    void ForgetWatchers() {
        watchers = Math.Min(watchers, 1);
        Unwatch();
    }

    void KeepPoseUnder(Transform? newParent) {
        var (position, rotation, scale) = (Position, Rotation, WorldScale);
        if (newParent != null) {
            position = newParent.ToLocal(position);
            rotation = Quaternion.Conjugate(newParent.Rotation) * rotation;
            var up = newParent.WorldScale;
            scale = new(Divide(scale.X, up.X), Divide(scale.Y, up.Y), Divide(scale.Z, up.Z));
        }
        var before = pose->Scale;
        scale = new(Settled(scale.X, before.X), Settled(scale.Y, before.Y), Settled(scale.Z, before.Z));
        (pose->Position, pose->Rotation, pose->Scale) = (position, Unit(rotation), scale);
        static float Divide(float a, float b) => float.IsFinite(a / b) ? a / b : a;

        // Turned parents make a size inexact, always to the same side: after many changes it would be another one. Six bits less are never off.
        static float Settled(float now, float before) =>
            MathF.Abs(now - before) <= 1e-5f * MathF.Abs(before) ? before : BitConverter.Int32BitsToSingle(BitConverter.SingleToInt32Bits(now) + 32 & ~63);
    }

    static Vector3 Axis(Vector4 column) => new(column.X, column.Y, column.Z);

    // Many small turns one after another would slowly change the size of what they turn.
    static Quaternion Unit(Quaternion q) {
        float square = q.LengthSquared();
        if (MathF.Abs(square - 1) < 1e-6f) return q;
        return square > 1e-12f && float.IsFinite(square) ? q * (1 / MathF.Sqrt(square)) : Quaternion.Identity;
    }
}
