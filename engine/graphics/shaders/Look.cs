using System.Runtime.InteropServices;

namespace Engine.Graphics;

/// <summary>
/// What a shader finds in a material, looked up once and kept until the material changes: its constants, which stay in a buffer on the GPU, its
/// textures and buffers, and the program and render state of each pass. A draw only names it. Whoever writes shaders or sets values does nothing
/// for it; a material that changes in every frame has none, and is written with each list of commands.
/// Materials share a look when they have the same textures, and the same of all values that their shader declares with "uniform"; what it declares
/// with "instance" may differ. So declare colours and the like as "instance": a crowd in a hundred colours is then one draw.
/// </summary>
internal sealed unsafe class Look {
    const int KeptFrames = 120;                         // after its last draw

    /// <summary>Numbers begin anew after so many: then two may have the same, and things are only sorted less well.</summary>
    public const int MostNumbers = 4096;

    static readonly Dictionary<(ShaderFile File, int Hash), Look> all = [];
    static readonly List<Look> unused = [];
    static int generation, lastNumber;

    public readonly ShaderFile File;
    /// <summary>Those of the material, and of what it is drawn with.</summary>
    public readonly ulong Keywords;

    public readonly int Number = ++lastNumber & (MostNumbers - 1);

    readonly (ShaderFile, int) key;
    readonly ulong passes;                              // those that are on
    readonly Form form;
    readonly byte[] constants;
    readonly BoundObject[] objects;                     // in the order of the file

    GpuShelf.Place place;
    long globalsSeen = -1, constantsChange = -1, objectsChange = -1, statesChange;
    int lastUse, changedIn, lostSeen = Texture.Lost;

    /// <summary>Another one must take its place.</summary>
    public bool IsOld { get; private set; }

    /// <summary>Differs when its constants or objects have changed.</summary>
    public int Changes { get; private set; }

    // Where the list that is being recorded keeps it.
    public (long Recording, int Changes) KeptKey;
    public int KeptSet;

    Look(ShaderFile file, int hash, in Draft draft) {
        (File, Keywords, passes, key) = (file, draft.Keywords, draft.Passes, (file, hash));
        form = Form.Of(file, draft);
        (constants, objects) = file.LeftByLooks.TryPop(out var left) ? left : (new byte[file.ConstantBytes], new BoundObject[draft.Objects.Count]);
        draft.Constants.AsSpan(0, constants.Length).CopyTo(constants);
        draft.Objects.CopyTo(objects);
        statesChange = Globals.LastChange(form.StateNames);
    }

    // What it doesn't take from the material. One whose values change all the time, as those of the sky do, gets new looks, but always of the same form.
    internal sealed class Form {
        public readonly RenderState[] States;           // of the passes
        public readonly ShaderValue[] OpenConstants;    // not given by the material: those for every shader count, or the default
        public readonly (int At, int Name)[] OpenObjects;
        public readonly int[] ConstantNames, ObjectNames, StateNames;
        public readonly HashSet<int> Unset;             // given by nobody: they have their defaults, until the first value for every shader of that name
        public readonly List<(int Pass, ulong Keywords, ShaderProgram Program)> Programs = [];

        Form(in Draft draft) {
            States = [.. draft.States];
            OpenConstants = [.. draft.OpenConstants];
            OpenObjects = [.. draft.OpenObjects];
            StateNames = [.. draft.OpenStates];
            Unset = [.. draft.Unset];
            (ConstantNames, ObjectNames) = ([.. draft.OpenConstants.Select(static v => v.Id)], [.. draft.OpenObjects.Select(static o => o.Name)]);
        }

        public static Form Of(ShaderFile file, in Draft draft) {
            foreach (var known in file.Forms) if (known.Takes(draft)) return known;
            var made = new Form(draft);
            file.Forms.Add(made);
            return made;
        }

        /// <summary>Whether a draft has it. One material may set a default that another one leaves out.</summary>
        public bool Takes(in Draft draft) {
            bool isSame = OpenConstants.AsSpan().SequenceEqual(CollectionsMarshal.AsSpan(draft.OpenConstants))
                && OpenObjects.AsSpan().SequenceEqual(CollectionsMarshal.AsSpan(draft.OpenObjects))
                && StateNames.AsSpan().SequenceEqual(CollectionsMarshal.AsSpan(draft.OpenStates))
                && States.AsSpan().SequenceEqual(CollectionsMarshal.AsSpan(draft.States));
            if (!isSame) return false;
            foreach (int name in draft.Unset) Unset.Add(name);
            return true;
        }
    }

    static GlobalValues Globals => (GlobalValues)ShaderValues.Global;

    /// <summary>
    /// The look of a material with what else a draw has, such as values of its own or a lightmap. Things in slots bring its instance values themselves.
    /// </summary>
    public static Look Of(ShaderFile file, in ValueSource source, Material material, bool isOfSlots) {
        if (generation != GlContext.Generation) { Forget(); generation = GlContext.Generation; }
        draft.Fill(file, source, isOfSlots);
        draft.Passes = material.PassesOn;
        int hash = draft.Hash(file);
        for (; all.TryGetValue((file, hash), out var known); hash++) {
            if (known.Equals(draft)) return known;
        }
        var made = new Look(file, hash, draft);
        all.Add((file, hash), made);
        return made;
    }

    /// <summary>
    /// There is a first value for every shader of this name: it counts for materials that set none, and what they share with others
    /// is no longer the same.
    /// </summary>
    public static void EndThoseWithout(int name) {
        foreach (var look in all.Values) if (look.form.Unset.Contains(name)) unused.Add(look);
        EndUnused();
    }

    /// <summary>Ends those that nobody has drawn with for some time.</summary>
    public static void EndFrame() {
        if (Time.Frame % KeptFrames != 0) return;
        foreach (var look in all.Values) if (Time.Frame - look.lastUse > KeptFrames) unused.Add(look);
        EndUnused();
    }

    static void EndUnused() {
        foreach (var look in unused) look.End();
        unused.Clear();
    }

    public static void Forget() {
        foreach (var look in all.Values) {
            look.IsOld = true;
            look.form.Programs.Clear();
        }
        SeenRuns.Change();
        all.Clear();
    }

    void End() {
        if (IsOld) return;
        IsOld = true;
        all.Remove(key);
        SeenRuns.Change();
        Array.Clear(objects);                           // a material may still know it, and would keep their memory
        File.LeftByLooks.Push((constants, objects));
        LeaveShelf();
    }

    /// <summary>Before each use: takes over what has changed for every shader. False when it is old.</summary>
    public bool Follow() {
        if (IsOld) return false;                        // what it had may be another one's by now
        lastUse = Time.Frame;
        if (lostSeen != Texture.Lost && HasLost()) { End(); return false; }
        if (globalsSeen == ShaderValues.Global.Version) return true;
        globalsSeen = ShaderValues.Global.Version;
        if (form.StateNames.Length > 0 && Globals.LastChange(form.StateNames) != statesChange) { End(); return false; }
        if (Globals.LastChange(form.ConstantNames) is var constant && constant != constantsChange) {
            (constantsChange, changedIn) = (constant, Time.Frame);
            Changes++;
            LeaveShelf();
        }
        if (Globals.LastChange(form.ObjectNames) is var change && change != objectsChange) {
            objectsChange = change;
            Changes++;
            foreach (var (at, name) in form.OpenObjects) {
                objects[at] = ShaderValues.Global.TryGet(name, out var e) ? new() { Object = e.Object, Offset = e.Offset, Bytes = e.Bytes } : default;
            }
        }
        return true;
    }

    // In place of a texture that has ended counts what the next of the draw's values has.
    bool HasLost() {
        lostSeen = Texture.Lost;
        foreach (ref readonly var bound in objects.AsSpan()) if (bound.Object is Texture { IsGone: true }) return true;
        return false;
    }

    public ReadOnlySpan<BoundObject> Objects => objects;

    /// <summary>The render state of a pass as its file says it.</summary>
    public ref readonly RenderState State(int pass) => ref form.States[pass];

    /// <summary>None when it doesn't compile.</summary>
    public ShaderProgram? FindProgram(GlContext context, ProgramSet set, int pass, ulong keywords) {
        foreach (ref readonly var p in CollectionsMarshal.AsSpan(form.Programs)) if (p.Keywords == keywords && p.Pass == pass) return p.Program;
        var found = set.Find(context, pass, keywords);
        if (found != null) form.Programs.Add((pass, keywords, found));
        return found;
    }

    /// <summary>Its place on the GPU; none while its constants change from frame to frame, or when they are too many.</summary>
    public GpuShelf.Place PlaceOn(GpuShelf shelf) {
        if (place.Buffer != 0 || changedIn == Time.Frame || GlslWriter.IsLarge(File)) return place;
        place = shelf.Take(File.ConstantBytes);
        Write(new((void*)place.Memory, File.ConstantBytes));
        return place;
    }

    /// <summary>Which of its constants are 0, and which textures missing, where that saves work.</summary>
    public UInt128 Zeros {
        get {
            if (!Gpu.IsSoftware || zerosOf == Changes) return zeros;
            zerosOf = Changes;
            Span<byte> now = File.ConstantBytes <= 4096 ? stackalloc byte[File.ConstantBytes] : new byte[File.ConstantBytes];
            Write(now);
            return zeros = ZeroValues.Of(File, now, objects);
        }
    }
    UInt128 zeros;
    int zerosOf = -1;

    /// <summary>Writes its constants as they are now.</summary>
    public void Write(Span<byte> to) {
        constants.CopyTo(to);
        foreach (var v in form.OpenConstants) {
            bool found = ShaderValues.Global.TryGet(v.Id, out var e) && e.Count > 0;
            ValueSource.Pack(v, found ? ShaderValues.Global : null, e, to);
        }
    }

    void LeaveShelf() {
        if (place.Buffer != 0 && generation == GlContext.Generation && GlContext.Current is { } context) CommandList.Shelf(context).Give(place);
        place = default;
    }

    bool Equals(in Draft other) => !IsOld && Keywords == other.Keywords && passes == other.Passes
        && constants.AsSpan().SequenceEqual(other.Constants.AsSpan(0, File.ConstantBytes))
        && HasObjects(other) && form.Takes(other);

    bool HasObjects(in Draft other) {
        for (int i = 0, open = 0; i < objects.Length; i++) {
            if (open < form.OpenObjects.Length && form.OpenObjects[open].At == i) { open++; continue; }
            var (a, b) = (objects[i], other.Objects[i]);
            if (!ReferenceEquals(a.Object, b.Object) || a.Offset != b.Offset || a.Bytes != b.Bytes) return false;
        }
        return true;
    }

    static Draft draft = new();

    // What a look is made of, in memory that is used again and again.
    internal struct Draft() {
        public ulong Keywords, Passes;
        public byte[] Constants = new byte[1024];
        public readonly List<BoundObject> Objects = [];
        public readonly List<ShaderValue> OpenConstants = [];
        public readonly List<(int At, int Name)> OpenObjects = [];
        public readonly List<int> OpenStates = [], Unset = [];
        public readonly List<RenderState> States = [];

        public void Fill(ShaderFile file, in ValueSource source, bool isOfSlots) {
            Objects.Clear(); OpenConstants.Clear(); OpenObjects.Clear(); OpenStates.Clear(); Unset.Clear(); States.Clear();
            Keywords = source.OwnKeywords(file);
            if (Constants.Length < file.ConstantBytes) Constants = new byte[file.ConstantBytes * 2];
            Constants.AsSpan(0, file.ConstantBytes).Clear();
            foreach (var v in file.Values) {
                bool isOwn = source.FindOwn(v.Id, out var from, out var e), isKnown = Globals.Knows(v.Id);
                if (v.IsConstant) {
                    if (isOwn && e.Count > 0 && !(isOfSlots && v.MayDiffer && e.Count <= 4)) ValueSource.Pack(v, from, e, Constants);
                    else if (isKnown) OpenConstants.Add(v);
                    else {
                        ValueSource.Pack(v, null, default, Constants);
                        Unset.Add(v.Id);
                    }
                } else {
                    if (!isOwn && isKnown) OpenObjects.Add((Objects.Count, v.Id)); else if (!isOwn) Unset.Add(v.Id);
                    Objects.Add(new() { Object = e.Object, Offset = e.Offset, Bytes = e.Bytes });
                }
            }
            foreach (var pass in file.Passes) {
                var state = pass.State.Read(source);
                if (pass.Fragment == null) state.HideColour = true;
                States.Add(state);
                pass.State.AddNames(OpenStates);
            }
            for (int i = OpenStates.Count - 1; i >= 0; i--) if (source.FindOwn(OpenStates[i], out _, out var e) && e.Count > 0) OpenStates.RemoveAt(i);
        }

        public readonly int Hash(ShaderFile file) {
            var hash = new HashCode();
            hash.Add(Keywords);
            hash.AddBytes(Constants.AsSpan(0, file.ConstantBytes));
            foreach (var o in Objects) hash.Add(o.Object == null ? 0 : System.Runtime.CompilerServices.RuntimeHelpers.GetHashCode(o.Object));
            return hash.ToHashCode();
        }
    }
}
