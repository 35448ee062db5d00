namespace Client.Scripts;

/// <summary>A class of the host as scripts see it, or more members for a class of another list. Generated for each line of an area's <c>Exports</c>.</summary>
sealed unsafe class ScriptType(string name, Type type, delegate*<ClassFiller, void> fill,
    delegate*<nint, object, void> put = null, delegate*<nint, int, object> take = null) {
    public string Name => name;
    public Type Type => type;
    /// <summary>A struct, which travels as a table of its fields.</summary>
    public bool IsValue => put != null;
    /// <summary>Not a global: scripts meet it only in objects.</summary>
    public bool IsHidden { get; init; }
    /// <summary>Only more members for a class that another list has.</summary>
    public bool IsMore { get; init; }
    /// <summary>Its place among all, once its list has been added.</summary>
    public int Index { get; set; } = -1;

    public void Fill(ClassFiller filler) => fill(filler);

    /// <summary>A struct onto the stack.</summary>
    public void Put(nint state, object value) => put(state, value);

    /// <summary>A struct out of a table.</summary>
    public object Take(nint state, int index) => take(state, index);
}
