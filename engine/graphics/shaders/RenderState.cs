/*
 * Turns what a shader file says about culling, depth, colour, blending and stencil into the small
 * numbers that a draw runs with. PassState gathers the words, through Take for one line or Parse
 * for a list, and holds each part as a StateNumber, which is a fixed number or the id of a named
 * value. Over lays one such state on another, and Read then looks up the named values and gives a
 * RenderState that can be compared. Over has to come before Read, because Read puts a default in
 * place of each part still null.
 */
namespace Engine.Graphics;

/// <summary>One number of a render state: written in the shader file, or taken from the value with this name.</summary>
internal readonly record struct StateNumber(int Value, int NameId = 0) {
    /// <summary>
    /// NameId 0 marks a plain number. For a named value, missing goes along into the lookup too, so
    /// both ways share one default.
    /// </summary>
    public static byte Read(StateNumber? number, int missing, in ValueSource values) =>
        (byte)(number is not { } n ? missing : n.NameId == 0 ? n.Value : values.Int(n.NameId, missing));
}

/// <summary>The render state of a pass as its shader file says it. A part that is null was not mentioned.</summary>
internal sealed class PassState {
    /// <summary>
    /// Null differs from a written default: Over lets only null give way, and ShaderPass.IsPlain
    /// asks for null in the first three.
    /// </summary>
    public StateNumber? Cull, DepthTest, DepthWrite, BlendSource, BlendTarget, StencilReference, StencilTest, StencilStep;
    public bool? Colour;

    /// <summary>
    /// The place of a word is the number that is stored, here and in the lists below. Moving a word
    /// therefore also changes what the defaults in Read mean: 2 is "back" here.
    /// </summary>
    static readonly string[] sides = ["off", "front", "back"];
    static readonly string[] switches = ["off", "on"];
    /// <summary>
    /// The empty first entry keeps 0 free of a word, so "never" is 1 and "less-equal" is 4.
    /// </summary>
    static readonly string[] tests = ["", "never", "less", "equal", "less-equal", "greater", "not-equal", "greater-equal", "always"];
    static readonly string[] steps = ["keep", "zero", "replace", "invert", "up", "down"];
    static readonly string[] factors = ["zero", "one", "target-colour", "source-colour", "1-target-colour", "source-alpha",
        "1-source-colour", "target-alpha", "1-target-alpha", "saturate", "1-source-alpha"];

    /// <summary>Takes one line such as "depth less-equal on"; what is wrong with it, or null. Sets known when the first word is a state.</summary>
    public string? Take(ReadOnlySpan<string> words, out bool known) {
        known = true;
        switch (words[0]) {
            case "cull":
                return Count(words, 1, "#cull off, front or back") ?? Number(words[1], sides, ref Cull);
            case "colour":
                if (words.Length != 2 || words[1] is not ("on" or "off")) return "expected #colour on or #colour off";
                Colour = words[1] == "on";
                return null;
            case "depth":
                // Each step returns null when all is well, so ?? goes on to the next and stops at
                // the first fault. What was stored before it stays: "depth less-equal maybe" sets
                // DepthTest to 4, then reports "maybe".
                return Count(words, 2, "#depth with a test and on or off, such as #depth less-equal on")
                    ?? Number(words[1], tests, ref DepthTest) ?? Number(words[2], switches, ref DepthWrite);
            case "blend":
                // These are the numbers of "one" and "zero", the same as the defaults in Read, but
                // being written they win in Over.
                if (words.Length == 2 && words[1] == "off") { BlendSource = new(1); BlendTarget = new(0); return null; }
                return Count(words, 2, "#blend off or two factors, such as #blend source-alpha 1-source-alpha")
                    ?? Number(words[1], factors, ref BlendSource) ?? Number(words[2], factors, ref BlendTarget);
            case "stencil":
                // The reference has no words of its own, hence the empty list: only a number or a
                // value name will do.
                return Count(words, 3, "#stencil with reference, test and step, such as #stencil 32 always replace")
                    ?? Number(words[1], [], ref StencilReference) ?? Number(words[2], tests, ref StencilTest) ?? Number(words[3], steps, ref StencilStep);
            default:
                known = false;
                return null;
        }
    }

    /// <summary>What this one does not mention is that of the other.</summary>
    public PassState Over(PassState other) => new() {
        Cull = Cull ?? other.Cull,
        Colour = Colour ?? other.Colour,
        DepthTest = DepthTest ?? other.DepthTest,
        DepthWrite = DepthWrite ?? other.DepthWrite,
        BlendSource = BlendSource ?? other.BlendSource,
        BlendTarget = BlendTarget ?? other.BlendTarget,
        StencilReference = StencilReference ?? other.StencilReference,
        StencilTest = StencilTest ?? other.StencilTest,
        StencilStep = StencilStep ?? other.StencilStep,
    };

    /// <summary>States in the words of shader files, separated by commas: "depth less-equal on, colour off".</summary>
    public static PassState Parse(string text) {
        var state = new PassState();
        foreach (var part in text.Split(',', StringSplitOptions.RemoveEmptyEntries | StringSplitOptions.TrimEntries)) {
            var words = part.TrimStart('#').Split((char[]?)null, StringSplitOptions.RemoveEmptyEntries);
            var fault = state.Take(words, out bool known);
            // Take leaves an unknown first word without a fault text, so it is made here. A faulty
            // part is only logged, and the parts after it are still read.
            if (!known) fault = $"there is no state \"{words[0]}\"";
            if (fault != null) Log.Warning($"Render state \"{part}\": {fault}");
        }
        return state;
    }

    /// <summary>
    /// An unmentioned Colour is null, which is not false, so colour stays visible.
    /// </summary>
    public RenderState Read(in ValueSource values) => new() {
        Cull = StateNumber.Read(Cull, 2, values),
        HideColour = Colour == false,
        DepthTest = StateNumber.Read(DepthTest, 4, values),
        DepthWrite = StateNumber.Read(DepthWrite, 1, values) != 0,
        BlendSource = StateNumber.Read(BlendSource, 1, values),
        BlendTarget = StateNumber.Read(BlendTarget, 0, values),
        StencilReference = StateNumber.Read(StencilReference, 0, values),
        StencilTest = StateNumber.Read(StencilTest, 0, values),
        StencilStep = StateNumber.Read(StencilStep, 0, values),
    };

    /// <summary>Adds the names of the values that it is taken from.</summary>
    public void AddNames(List<int> to) {
        // Colour is absent because it can't come from a value. ShaderFile.IsFree uses these ids: a
        // value that sets a state may not differ among things drawn together.
        foreach (var number in (ReadOnlySpan<StateNumber?>)[Cull, DepthTest, DepthWrite, BlendSource, BlendTarget, StencilReference, StencilTest, StencilStep])
            if (number is { NameId: not 0 and var name }) to.Add(name);
    }

    /// <summary>
    /// The state word itself counts too: "depth less-equal on" has 3 words for a count of 2.
    /// </summary>
    static string? Count(ReadOnlySpan<string> words, int count, string form) => words.Length == count + 1 ? null : "expected " + form;

    static string? Number(string word, string[] names, ref StateNumber? to) {
        // The list is asked first, so "1-source-alpha" is found at 10 before anything tries to
        // read it as a number. On a fault the target keeps what it had.
        int at = word.Length == 0 ? -1 : Array.IndexOf(names, word);
        if (at >= 0) to = new(at);
        else if (int.TryParse(word, out int number) && number >= 0) to = new(number);
        else if (word[0] == '_') to = new(0, ValueName.IdOf(word));
        else return $"expected {string.Concat(names.Where(n => n.Length > 0).Select(n => n + ", "))}a number or a value such as _Name, not \"{word}\"";
        return null;
    }
}

/// <summary>The state that a draw runs with: numbers in the order of the words of shader files.</summary>
internal struct RenderState : IEquatable<RenderState> {
    public byte Cull, DepthTest, BlendSource, BlendTarget, StencilReference, StencilTest, StencilStep;
    public bool DepthWrite, HideColour;

    /// <summary>
    /// A new field must be compared here too, or two different states would pass for the same.
    /// </summary>
    public readonly bool Equals(RenderState o) => Cull == o.Cull && DepthTest == o.DepthTest && BlendSource == o.BlendSource && BlendTarget == o.BlendTarget
        && StencilReference == o.StencilReference && StencilTest == o.StencilTest && StencilStep == o.StencilStep
        && DepthWrite == o.DepthWrite && HideColour == o.HideColour;
    public override readonly bool Equals(object? o) => o is RenderState s && Equals(s);
    /// <summary>
    /// The two switches are left out: states that differ only there share a hash, and Equals tells
    /// them apart.
    /// </summary>
    public override readonly int GetHashCode() => HashCode.Combine(Cull, DepthTest, BlendSource, BlendTarget, StencilReference, StencilTest, StencilStep);
}
