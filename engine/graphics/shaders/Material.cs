using Engine.Assets;

namespace Engine.Graphics;

/// <summary>A shader with values: how a surface looks.</summary>
public sealed partial class Material : ShaderValues {
    readonly List<string> passesOff = [];
    Shader? shader;
    int queue = -1;

    /// <summary>Without a shader it has the error shader, which nobody overlooks.</summary>
    public Material(Shader? shader) => this.shader = shader;

    /// <summary>For content files, whose members follow.</summary>
    internal Material() { }

    /// <summary>How it is drawn. Values, keywords and queue stay when it is exchanged.</summary>
    [Stored] public Shader Shader {
        get => shader.Alive() ? shader : Shader.Error;
        set { Changing(0); shader = value; Changed(0); }
    }

    /// <summary>It has one of its own that is there; else it is drawn as an error.</summary>
    public bool HasShader => shader.Alive();

    /// <summary>Its place in the render queue: opaque up to 2500, then transparent. That of its shader until set.</summary>
    [Stored] public int Queue { get => queue >= 0 ? queue : Shader.File.Queue; set { Changing(0); queue = value; Changed(0); } }

    /// <summary>Switches a pass by its name. All are on at first.</summary>
    public void SetPass(string pass, bool on) {
        if (on == !passesOff.Contains(pass)) return;
        Changing(0);
        if (on) passesOff.Remove(pass); else passesOff.Add(pass);
        Changed(0);
    }

    /// <summary>An equal one, with "(Clone)" added to its name.</summary>
    public Material Copy() {
        var copy = new Material(shader) { Name = Name + "(Clone)", queue = queue };
        copy.passesOff.AddRange(passesOff);
        copy.CopyFrom(this);
        return copy;
    }

    private protected override void Changing(int id, string? keyword = null) => HasChanged = true;

    private protected override void TakeOver(Asset fresh) {
        var other = (Material)fresh;
        (shader, queue) = (other.shader, other.queue);
        passesOff.Clear();
        passesOff.AddRange(other.passesOff);
        CopyFrom(other);
        Changed(0);
    }

    /// <inheritdoc/>
    public override bool Has(ValueName name) => base.Has(name) || Shader.File.Find(name) != null;

    /// <summary>Made for one renderer, with which it ends.</summary>
    internal bool IsOwned;

    // Where the list that is being recorded keeps the values of this material, while it has no look.
    internal (long, long, long) KeptKey;
    internal int KeptSet;

    /// <summary>Its look for things that bring their instance values themselves. Materials that share it are drawn together.</summary>
    internal Look? SlotLook { get; set { field = value; Group = value?.Number ?? NumberAlone; } }

    /// <summary>13 bits by which things are sorted: the same for materials that share their look.</summary>
    internal int Group { get => field != 0 ? field : NumberAlone; private set; }
    int NumberAlone => Look.MostNumbers | Id & (Look.MostNumbers - 1);

    /// <summary>Differs whenever something was set that things in slots don't bring themselves.</summary>
    internal long SharedVersion { get; private set; } = NextVersion();

    private protected override void Changed(int id) {
        if (id != 0 && Shader.File.IsFree(id) && TryGet(id, out var e) && e is { Count: > 0, Room: <= 4 }) { ChangedForSlots(); return; }
        base.Changed(id);
        if (SlotLook != null) SeenRuns.Change();        // also between the look of a view and its draws: others would be drawn like this one
        (SharedVersion, SlotLook) = (Version, null);
    }

    internal ulong PassesOn {
        get {
            ulong on = ~0ul;
            if (passesOff.Count > 0) for (int i = 0; i < Shader.File.Passes.Count; i++) if (!IsPassOn(Shader.File.Passes[i].Name)) on &= ~(1ul << i);
            return on;
        }
    }
    /// <summary>What draws its shadow: itself, or the one for all whose shadows are plain.</summary>
    internal Material Caster => passesOff.Count == 0 && Shader.File.CastsPlainly ? BuiltInGraphics.ShadowMaterial : this;

    internal bool IsPassOn(string pass) => passesOff.Count == 0 || !passesOff.Contains(pass);

    // What stands in content files, by name.
    [Stored("textures")] Dictionary<string, Texture?> StoredTextures {
        get => Stored(ValueKind.Texture, n => GetTexture(n));
        set { foreach (var (name, texture) in value) SetTexture(name, texture); }
    }
    [Stored("colours")] Dictionary<string, Colour> StoredColours {
        get => Stored(ValueKind.Colour, n => GetColour(n));
        set { foreach (var (name, colour) in value) SetColour(name, colour); }
    }
    [Stored("numbers")] Dictionary<string, float> StoredNumbers {
        get => Stored(ValueKind.Float, n => GetFloat(n));
        set { foreach (var (name, number) in value) SetFloat(name, number); }
    }
    [Stored("vectors")] Dictionary<string, Vector4> StoredVectors {
        get => Stored(ValueKind.Vector, n => GetVector(n));
        set { foreach (var (name, vector) in value) SetVector(name, vector); }
    }

    Dictionary<string, T> Stored<T>(ValueKind kind, Func<ValueName, T> get) {
        var all = new Dictionary<string, T>();
        foreach (var e in Entries) if (e.Kind == kind) all[ValueName.TextOf(e.Id)] = get(e.Id);
        return all;
    }

    private protected override ShaderValue? Known(int id) => Shader.File.Find(id);
}
