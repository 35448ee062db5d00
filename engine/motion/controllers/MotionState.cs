namespace Engine.Motion;

/// <summary>A state of a controller: a clip with a name.</summary>
[Stored] public sealed partial class MotionState {
    /// <summary>What it is played by.</summary>
    public string Name = "";
    /// <summary>None leaves everything to lower layers.</summary>
    public MotionClip? Clip;
    /// <summary>Higher ones overwrite what their clips move.</summary>
    public int Layer;
    /// <summary>A factor.</summary>
    public float Speed = 1;
    /// <summary>A float parameter, 0 to 1, that says which moment to show.</summary>
    public string TimeFrom = "";
    /// <summary>A bool parameter: the state plays by itself as long as it is true.</summary>
    public string While = "";

    // Names are seldom changed, so the number of each is worked out once.
    struct Known {
        string? text;
        int id;

        public int Of(string name) {
            if (!ReferenceEquals(text, name)) (text, id) = (name, Animator.IdOf(name));
            return id;
        }
    }
    Known name, timeFrom, whileTrue;

    internal int Id => name.Of(Name);
    internal int TimeFromId => timeFrom.Of(TimeFrom);
    internal int WhileId => whileTrue.Of(While);
}
