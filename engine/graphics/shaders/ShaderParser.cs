/*
 * Turns shader text into a ShaderFile by steps that share the parser's lines and file. Open
 * spreads includes into one list of lines; ReadSections obeys the directives and sorts the
 * remaining lines by pass and stage; Declarations rewrites each finished section into GLSL and
 * registers its values through Declare. PlaceValues must come last, because an array may still
 * grow while sections are read. Since both fields fill up along the way, Parse and Flatten create
 * a new parser for each call. Flatten stops after Open and writes the lines back as one text.
 */
using System.Globalization;
using System.Text;
using Engine.Assets;

namespace Engine.Graphics;

/// <summary>Gives the text of an included file and the name under which errors show it; null when there is none.</summary>
internal delegate (string Path, string Text)? ShaderInclude(string name, string fromPath);

/// <summary>
/// Reads shader files. Lines that start with one of our own directives are taken out, and so are the declarations of
/// plain values, which the constant block replaces. Every line keeps its number, so errors of the driver point into the file.
/// </summary>
internal sealed class ShaderParser {
    /// <summary>
    /// File is an index into file.Files, not a name, because the #line of GLSL takes a number
    /// there. Number counts from 1 within that file, whatever the place in the merged list.
    /// </summary>
    readonly record struct Line(string Text, int File, int Number);

    // What every shader can use, in the words of shader files.
    static readonly string prelude = WithoutComments(BuiltInFiles.Text("shaders/engine.glsl"));

    /// <summary>
    /// The preprocessor words that may pass through to GLSL. The empty one lets a lone # or "#
    /// define" through, where the first word is only "#". What is missing here and unknown to
    /// PassState, such as #version, is a fault.
    /// </summary>
    static readonly string[] glslWords = ["", "define", "undef", "if", "ifdef", "ifndef", "else", "elif", "endif", "error", "pragma", "line"];

    readonly ShaderFile file = new();
    readonly ShaderInclude include;
    readonly List<Line> lines = [];

    /// <summary>
    /// Without a function for includes, the first #include ends in a fault, so a text read that way
    /// must be flattened or have none.
    /// </summary>
    ShaderParser(ShaderInclude? include) => this.include = include ?? ((_, _) => null);

    /// <summary>Reads a file; throws a <see cref="ShaderException"/> at the first fault.</summary>
    public static ShaderFile Parse(string path, string text, ShaderInclude? include = null) {
        // A packed text names its own file.
        if (text.StartsWith("#line 1 \"", StringComparison.Ordinal)) path = text[9..text.IndexOf('"', 9)];
        var parser = new ShaderParser(include);
        parser.file.Path = path;
        // Fault(0, 1, …) in ReadSections counts on this: number 0 has to be the shader itself,
        // though the prelude is opened before it.
        parser.FileNumber(path);                        // so that it is number 0
        // The prelude goes first so that its lines fall into the text before any #pass, which
        // Close splits into Engine and Common.
        parser.Open("engine.glsl", prelude, null);
        parser.Open(path, text, null);
        parser.ReadSections();
        parser.PlaceValues();
        return parser.file;
    }

    /// <summary>The whole text with its includes put in, for content files that must stand alone.</summary>
    public static string Flatten(string path, string text, ShaderInclude include) {
        var parser = new ShaderParser(include);
        // Neither the prelude nor the sections are handled here: directives other than #include
        // stay in the text for the later Parse, which adds the prelude itself.
        parser.Open(path, text, null);
        var all = new StringBuilder();
        var last = new Line("", -1, 0);
        foreach (var line in parser.lines) {
            if (line.File != last.File || line.Number != last.Number + 1) all.Append($"#line {line.Number} \"{parser.file.Files[line.File]}\"\n");
            all.Append(line.Text).Append('\n');
            last = line;
        }
        return all.ToString();
    }

    // ---- lines, with includes put in ----

    void Open(string path, string text, List<string>? parents) {
        int number = 0, at = FileNumber(path);
        // A new list for each file, so it holds just the chain that led here. Two neighbours may
        // include the same file; only a file that is its own ancestor is refused.
        parents = [.. parents ?? [], path];
        // Comments go before the split, so a directive inside a comment is never obeyed, and a
        // block comment over several lines can't hide its end from the line loop.
        foreach (var raw in WithoutComments(text).Split('\n')) {
            var line = raw.TrimEnd('\r', ' ', '\t');
            number++;
            if (!IsDirective(line)) { lines.Add(new(line, at, number)); continue; }
            var words = Words(line);
            if (words.Length > 1 && words[0] == "#line" && words[^1].StartsWith('"')) {     // left by Flatten
                at = FileNumber(words[^1].Trim('"'));
                number = int.Parse(words[1], CultureInfo.InvariantCulture) - 1;
                continue;
            }
            // The list contains the file itself, so more than one entry means that it was
            // included. Flattened text is opened as a single file and passes.
            if (parents.Count > 1 && words is ["#shader" or "#kernel", ..]) throw Fault(at, number, $"a file with {words[0]} can't be included");
            if (words is not ["#include", ..]) { lines.Add(new(line, at, number)); continue; }

            // Cut out of the line rather than taken from its words, so that a name with spaces
            // stays whole. Quotes and angle brackets are treated alike.
            var name = line[(line.IndexOf("#include", StringComparison.Ordinal) + 8)..].Trim().Trim('"', '<', '>');
            if (include(name, path) is not { } found) throw Fault(at, number, $"there is no file \"{name}\" to include");
            if (parents.Contains(found.Path)) throw Fault(at, number, $"\"{name}\" includes itself");
            Open(found.Path, found.Text, parents);
        }
    }

    /// <summary>
    /// Finds the number of a path or appends it. Entries are only added at the end, so numbers
    /// already stored in lines stay valid.
    /// </summary>
    int FileNumber(string path) {
        int at = file.Files.IndexOf(path);
        if (at >= 0) return at;
        file.Files.Add(path);
        return file.Files.Count - 1;
    }

    static string WithoutComments(string text) {
        if (!text.Contains("//") && !text.Contains("/*")) return text;
        var clean = new StringBuilder(text.Length);
        for (int i = 0; i < text.Length; i++) {
            int plain = text.AsSpan(i).IndexOf('/');
            if (plain < 0) plain = text.Length - i;
            clean.Append(text, i, plain);
            i += plain;
            if (i == text.Length) break;
            // A slash that begins no comment, as in a / b or at the very end of the text, is
            // copied and the search goes on behind it.
            if (i + 1 == text.Length || text[i + 1] is not ('/' or '*')) { clean.Append('/'); continue; }
            bool block = text[i + 1] == '*';
            int end = block ? text.IndexOf("*/", i + 2, StringComparison.Ordinal) : text.IndexOf('\n', i);
            if (end < 0) end = text.Length;
            if (block) {
                clean.Append(' ');
                for (int k = i; k < end; k++) if (text[k] == '\n') clean.Append('\n');
                i = end + 1;
            } else i = end - 1;
        }
        return clean.ToString();
    }

    // ---- sections: common text, passes, stages ----

    void ReadSections() {
        ShaderPass? pass = null;
        string stage = "";
        bool isShader = false;
        var text = new List<Line>();
        var common = new PassState();

        // Ends the current section, and so must run before pass or stage change. Text before the
        // first pass belongs to the file, text between #pass and a stage to the pass. TakeFrom
        // works on glsl by reference, and the tuple is evaluated from left to right, so Common
        // receives what it leaves.
        void Close() {
            var (glsl, ownsResult) = Declarations(text);
            text.Clear();
            if (pass == null) (file.Engine, file.Common) = (EngineText.TakeFrom(ref glsl), glsl);
            else if (stage == "") pass.Common = glsl;
            else if (stage == "#vertex") pass.Vertex = glsl;
            else { pass.Fragment = glsl; pass.OwnsResult = ownsResult; }
        }

        foreach (var line in lines) {
            if (!IsDirective(line.Text)) { text.Add(line); continue; }
            var words = Words(line.Text);
            ShaderException Bad(string what) => Fault(line.File, line.Number, what);
            switch (words[0]) {
                case "#shader":
                    if (words.Length < 2) throw Bad("expected #shader and a name");
                    if (isShader) throw Bad("a file holds one shader");
                    file.Name = string.Join(' ', words[1..]);
                    isShader = true;
                    break;
                case "#keyword":
                    foreach (var k in words.AsSpan(1)) if (!file.Keywords.Contains(k)) file.Keywords.Add(k);
                    if (file.Keywords.Count > 64) throw Bad("a shader can have 59 keywords");
                    break;
                case "#pass":
                    if (words.Length is < 2 or > 3) throw Bad("expected #pass and a name, then a tag if it differs");
                    Close();
                    stage = "";
                    // With one word, name and tag are the same; "#pass Main Opaque" has the name
                    // Main and the tag Opaque.
                    file.Passes.Add(pass = new() { Name = words[1], Tag = string.Intern(words[^1]) });         // most comparisons of it then find the same text
                    break;
                case "#vertex" or "#fragment":
                    if (pass == null) throw Bad($"{words[0]} stands in a pass: begin one with #pass");
                    // Vertex and Fragment are filled only by Close, so the stage that is still
                    // being read has to be compared by its name.
                    if ((words[0] == "#vertex" ? pass.Vertex : pass.Fragment) != null || stage == words[0]) throw Bad($"this pass has a {words[0]} already");
                    Close();
                    stage = words[0];
                    break;
                case "#kernel":
                    // Sizes left out stay 1: "#kernel Fill 8 8" has groups of 8, 8 and 1.
                    int[] size = [1, 1, 1];
                    if (words.Length is < 3 or > 5) throw Bad("expected #kernel with a name and the size of its groups, such as #kernel Fill 8 8 1");
                    for (int i = 2; i < words.Length; i++)
                        if (!int.TryParse(words[i], out size[i - 2]) || size[i - 2] < 1) throw Bad($"\"{words[i]}\" is no group size");
                    file.Kernels.Add(new(words[1], size[0], size[1], size[2]));
                    break;
                case "#queue":
                    if (words.Length != 2 || !int.TryParse(words[1], out int queue)) throw Bad("expected #queue and a number");
                    file.Queue = queue;
                    break;
                case "#extension":
                    // Gathered in the file instead of left in place, because GLSL wants #extension
                    // before anything but preprocessor lines, and much text may stand before this
                    // one.
                    file.Extensions += line.Text.Trim() + "\n";
                    break;
                default:
                    // Anything else may be a state of drawing. Before the first #pass it goes to
                    // the common state, which is joined to the passes at the end of this method.
                    var fault = (pass?.State ?? common).Take([words[0][1..], .. words.AsSpan(1)], out bool known);
                    if (fault != null) throw Bad(fault);
                    if (!known && !glslWords.Contains(words[0].TrimStart('#'))) throw Bad($"there is no {words[0]}");
                    // A line for the GLSL preprocessor keeps its text; the continue leaves the
                    // whole switch and skips the blanking below.
                    if (!known) { text.Add(line); continue; }
                    break;
            }
            // A directive that was obeyed leaves an empty line behind, so numbers run on without a
            // new #line. After #pass or a stage, that line already belongs to the new section.
            text.Add(line with { Text = "" });
        }
        Close();

        if (isShader && file.Kernels.Count > 0) throw Fault(0, 1, "a file is a shader or a compute program, not both");
        // A compute program has no passes, so the checks below don't concern it; its whole text
        // was put into the file by Close.
        if (file.Kernels.Count > 0) return;
        if (!isShader) throw Fault(0, 1, "expected #shader with a name, or #kernel in a compute program");
        if (file.Passes.Count == 0) throw Fault(0, 1, "this shader has no #pass");
        if (file.Passes[0].Vertex == null) throw Fault(0, 1, "the first pass has no #vertex");
        foreach (var p in file.Passes) p.State = p.State.Over(common);
    }

    // ---- declarations within a piece of text ----

    (string Text, bool OwnsResult) Declarations(List<Line> piece) {
        // Copies the section to GLSL and replaces our declarations on the way. Outside of braces
        // and at the start of a statement, the head up to ; { or ( is examined; all the rest is
        // copied as it is. The result also tells whether an "out" is declared at that level, which
        // Close uses for fragments.
        var glsl = new StringBuilder();
        bool ownsResult = false;
        int depth = 0;                                  // of braces: only what stands outside of functions is a declaration
        bool fresh = true;                              // a statement may begin here
        var last = new Line("", -1, 0);
        for (int l = 0; l < piece.Count; l++) {
            var line = piece[l];
            // The first line differs from the initial last in any case, so each section begins
            // with its own #line. GLSL gets the file's number here, where Flatten writes a name.
            if (line.File != last.File || line.Number != last.Number + 1) glsl.Append($"#line {line.Number} {line.File}\n");
            last = line;
            var text = line.Text;
            if (text.AsSpan().TrimStart().StartsWith("#")) { glsl.Append(text).Append('\n'); continue; }
            for (int i = 0; i < text.Length;) {
                if (depth == 0 && fresh && !char.IsWhiteSpace(text[i])) {
                    // Counted from i, not from the start of the line. Ending at ( keeps the
                    // parameters of a function out of the head, so an out parameter isn't taken
                    // for a result of the shader.
                    int end = text.AsSpan(i).IndexOfAny(';', '{', '(');
                    bool isLayout = text.AsSpan(i).StartsWith("layout");
                    if (isLayout) {
                        // The bracket of layout(…) would end the head too early, so the end is
                        // sought behind it. In "layout(location = 0) out vec4 c;" the head then
                        // includes the out.
                        int close = text.IndexOf(')', i), stop = close < 0 ? -1 : text.AsSpan(close).IndexOfAny(';', '{');
                        end = stop < 0 ? -1 : close + stop - i;
                    } else if (end >= 0 && text[i + end] == '(' && text.AsSpan(i, end).Contains('=')) end = text.AsSpan(i).IndexOf(';');
                    var head = end < 0 ? text[i..] : text.Substring(i, end);
                    var words = Words(head);
                    if (Array.FindIndex(words, static w => w is "uniform" or "instance" or "varying" or "buffer") >= 0 && (end < 0 || text[i + end] != '(')) {
                        // A head without an end on its line is accepted only when the next text is
                        // a brace. Other declarations of ours must therefore be finished on the
                        // line where they begin.
                        if (end < 0 && !IsBlock(piece, l)) throw Fault(line.File, line.Number, $"expected ; after \"{head.Trim()}\"");
                        bool block = end < 0 || text[i + end] == '{';
                        glsl.Append(block ? BlockHead(head, line) : Value(head, line));
                        i += head.Length;
                        // Value returns its own ; or nothing at all, so the one in the text is
                        // skipped. The next statement on the same line can begin at once, since
                        // fresh stays true.
                        if (!block) { i++; continue; }      // its ; went with it
                        // Only the head of a block was replaced. Its brace and members are copied
                        // by the code below, and the raised depth keeps the members from being
                        // read as declarations.
                        fresh = false;
                        continue;
                    }
                    if (words.Contains("out")) ownsResult = true;
                    fresh = false;
                }
                if (!fresh) {                           // up to where something begins or ends, all at once
                    int plain = text.AsSpan(i).IndexOfAny('{', '}', ';');
                    if (plain < 0) plain = text.Length - i;
                    glsl.Append(text, i, plain);
                    i += plain;
                    if (i == text.Length) break;
                }
                char c = text[i++];
                glsl.Append(c);
                if (c == '{') depth++;
                else if (c == '}') { depth--; fresh = depth == 0; }
                else if (c == ';') fresh = depth == 0;
            }
            glsl.Append('\n');
        }
        return (glsl.ToString(), ownsResult);
    }

    // The brace of a block may stand on one of the next lines.
    static bool IsBlock(List<Line> piece, int line) {
        // Blank lines are skipped, also those left by directives; the first line with text
        // decides.
        for (int l = line + 1; l < piece.Count; l++) {
            var text = piece[l].Text.Trim();
            if (text.Length > 0) return text[0] == '{';
        }
        return false;
    }

    // "buffer Name" or "uniform Name", with qualifiers before it.
    string BlockHead(string head, Line line) {
        // Turns the head into GLSL with our binding: "readonly buffer Points" becomes
        // "layout(std430, binding = N) readonly buffer Points ", where N comes from Declare.
        // Nothing but the name may follow the keyword.
        var (layout, rest) = TakeLayout(head, line);
        var words = Words(rest);
        int at = Array.FindIndex(words, static w => w is "uniform" or "buffer");
        if (at < 0 || at + 2 != words.Length) throw Fault(line.File, line.Number, $"expected \"buffer Name {{\" or \"uniform Name {{\", not \"{head.Trim()}\"");
        var value = Declare(new() {
            Name = words[^1], Type = words[at],
            Use = words[at] == "buffer" ? ValueUse.Buffer : ValueUse.ConstantBuffer,
            File = file.Files[line.File], Line = line.Number,
        }, line);
        // Any buffer not marked readonly counts as written to, whether or not the code does write.
        if (value.Use == ValueUse.Buffer && !words.Contains("readonly")) file.Writes = true;
        return $"layout({(value.Use == ValueUse.Buffer ? "std430" : "std140")}, binding = {value.Binding}{layout}) {string.Join(' ', words)} ";
    }

    string Value(string head, Line line) {
        // Gives the GLSL that takes the declaration's place: nothing for numbers, a line with a
        // binding for textures and images, and a line with engine_Varying for varyings. The head
        // is taken apart from its end: first the default behind =, then the length in brackets,
        // then the words.
        var (layout, rest) = TakeLayout(head, line);
        int equals = rest.IndexOf('=');
        var standard = equals < 0 ? null : rest[(equals + 1)..].Trim();
        if (equals >= 0) rest = rest[..equals];
        int bracket = rest.IndexOf('[');
        int length = 0;
        if (bracket >= 0) {
            var inside = rest[(bracket + 1)..].Trim().TrimEnd(']').Trim();
            if (!int.TryParse(inside, out length) || length < 1) throw Fault(line.File, line.Number, $"\"{inside}\" is no length of an array: write a number");
            rest = rest[..bracket];
        }
        var words = Words(rest);
        int at = Array.FindIndex(words, static w => w is "uniform" or "instance" or "varying");
        // Happens when the only keyword was buffer, as in "buffer Name;", which lacks its block.
        if (at < 0) throw Fault(line.File, line.Number, $"expected \"buffer Name {{\" and its members, not \"{head.Trim()};\"");
        if (words[at] == "varying") {
            if (words.Length != at + 3) throw Fault(line.File, line.Number, $"expected \"varying type name\", not \"{head.Trim()}\"");
            // GLSL demands flat for whole numbers passed to the fragment stage, so it is added
            // where the author left it out: "varying int id" gets it, "varying vec2 uv" doesn't.
            bool flat = NumberType.Of(words[at + 1]) is { IsFloat: false } && !words.Contains("flat");
            return $"{(flat ? "flat " : "")}{string.Join(' ', words[..at])} engine_Varying {words[at + 1]} {words[at + 2]}{(length > 0 ? $"[{length}]" : "")};";
        }
        if (words.Length < at + 3) throw Fault(line.File, line.Number, $"expected \"{words[at]} type name\", not \"{head.Trim()}\"");
        // The last two words, so qualifiers may stand between the keyword and the type.
        var (type, name) = (words[^2], words[^1]);
        var numbers = NumberType.Of(type);
        bool isImage = type.Contains("image"), isTexture = type.Contains("sampler");
        if (numbers == null && !isImage && !isTexture) throw Fault(line.File, line.Number, $"there is no type \"{type}\" for values");
        var value = new ShaderValue {
            Name = name, Type = type == "colour" ? "vec4" : type,
            IsColour = type == "colour", Length = length,
            File = file.Files[line.File], Line = line.Number,
            Use = isImage ? ValueUse.Image : isTexture ? ValueUse.Texture : words[at] == "instance" ? ValueUse.Instance : ValueUse.Constant,
        };
        // Use shows an image or texture even when the word was instance, so the first test catches
        // those as well.
        if (words[at] == "instance" && (value.Use != ValueUse.Instance || length > 0 || numbers is { Columns: 2 or 3 } or { Base: 'b' }))
            throw Fault(line.File, line.Number, $"\"{name}\" can't be an instance value: numbers, vectors, mat4 and colours can");
        if (numbers != null) {
            if (standard == null && numbers == new NumberType('f', 4, 1) && name.EndsWith("_ST", StringComparison.Ordinal)) standard = "vec4(1, 1, 0, 0)";
            value.Default = Numbers(standard, numbers.Value, line);
            // The returned value isn't needed, as no text remains. If the name is known already,
            // the default of its first declaration stays and this one is dropped.
            Declare(value, line);
            return "";
        }
        if (standard != null) {
            if (standard is not ("white" or "black" or "grey" or "normal"))
                throw Fault(line.File, line.Number, $"a texture is white, black, grey or normal at first, not \"{standard}\"");
            value.DefaultTexture = standard;
        }
        // Must be replaced by what Declare returns: for a name that another pass has declared,
        // only the known value carries the binding.
        value = Declare(value, line);
        if (isImage && !words.Contains("readonly")) file.Writes = true;
        return $"layout(binding = {value.Binding}{layout}) {string.Join(' ', words)}{(length > 0 ? $"[{length}]" : "")};";
    }

    // The arguments of layout(…) without bindings, which are ours, each with a comma before it.
    (string Arguments, string Others) TakeLayout(string head, Line line) {
        // Splits "layout(rgba8, binding = 3) uniform image2D t" into ", rgba8" and the words
        // around it. The leading comma lets callers put the arguments straight behind their own
        // binding.
        int at = head.IndexOf("layout", StringComparison.Ordinal);
        if (at < 0) return ("", head);
        int open = head.IndexOf('(', at), close = head.IndexOf(')', at);
        if (open < 0 || close < open) throw Fault(line.File, line.Number, "expected layout(…)");
        var kept = head[(open + 1)..close].Split(',', StringSplitOptions.TrimEntries | StringSplitOptions.RemoveEmptyEntries)
            .Where(a => !a.StartsWith("binding", StringComparison.Ordinal) && a is not ("std140" or "std430"));
        return (string.Concat(kept.Select(a => ", " + a)), head[..at] + " " + head[(close + 1)..]);
    }

    uint[] Numbers(string? text, NumberType type, Line line) {
        var bits = new uint[type.Count];
        // Matrices start as the identity, with columns one after another: for 4 by 4 the ones are
        // at 0, 5, 10 and 15. Other types start as zeros.
        if (type.Columns > 1) for (int i = 0; i < type.Columns; i++) bits[i * type.Rows + i] = BitConverter.SingleToUInt32Bits(1);
        if (text == null) return bits;
        int open = text.IndexOf('(');
        var parts = (open < 0 ? text : text[(open + 1)..].TrimEnd(')', ' ')).Split(',', StringSplitOptions.TrimEntries);
        // Either one number, which then fills all components, or exactly as many as the type has.
        // A matrix accepts no text at all.
        if (type.Columns > 1 || parts.Length != 1 && parts.Length != type.Count)
            throw Fault(line.File, line.Number, type.Columns > 1 ? "a matrix begins as the identity" : $"expected {type.Count} numbers, not \"{text}\"");
        for (int i = 0; i < bits.Length; i++) {
            var part = parts[parts.Length == 1 ? 0 : i];
            if (part is "true" or "false") part = part == "true" ? "1" : "0";
            if (!double.TryParse(part.TrimEnd('f', 'u'), NumberStyles.Float, CultureInfo.InvariantCulture, out double number))
                throw Fault(line.File, line.Number, $"\"{part}\" is no number");
            // Stored as raw bits in either case. Whole numbers go through long so that negative
            // ones wrap: -1 becomes 0xFFFFFFFF.
            bits[i] = type.IsFloat ? BitConverter.SingleToUInt32Bits((float)number) : unchecked((uint)(long)number);
        }
        return bits;
    }

    // One name is one value, in however many passes it stands.
    ShaderValue Declare(ShaderValue value, Line line) {
        // Gives back the known value or adds the new one; callers must go on with the result. A
        // second declaration has to agree in use, type and colour.
        value.Id = ValueName.IdOf(value.Name);
        if (file.Find(value.Id) is { } known) {
            if (known.Use != value.Use || known.Type != value.Type || known.IsColour != value.IsColour)
                throw Fault(line.File, line.Number, $"\"{value.Name}\" is declared differently in {known.File}({known.Line})");
            // Bindings behind a texture or image were handed out by its length, so it can't change
            // afterwards. Arrays of numbers may differ, because they are placed only at the end;
            // the longest wins.
            if (known.Length != value.Length && value.Use is ValueUse.Texture or ValueUse.Image)
                throw Fault(line.File, line.Number, $"\"{value.Name}\" has another length in {known.File}({known.Line})");
            known.Length = Math.Max(known.Length, value.Length);
            return known;
        }
        int first = value.Use switch {
            ValueUse.Texture => ShaderFile.FirstTexture,
            ValueUse.Buffer => ShaderFile.FirstBuffer,
            ValueUse.ConstantBuffer => ShaderFile.FirstConstantBuffer,
            _ => 0,
        };
        value.Binding = first;
        // An array takes one binding per element. With textures a, b[4] and c in this order, they
        // get first, first + 1 and first + 5.
        foreach (var v in file.Values) if (v.Use == value.Use) value.Binding += Math.Max(1, v.Length);
        file.Values.Add(value);
        return value;
    }

    // By the rules of std140, so that the driver comes to the same places.
    void PlaceValues() {
        // Places constants and instance values in the order of their declaration. Changing the
        // list afterwards would make the offsets wrong.
        int at = 0;
        foreach (var v in file.Values) {
            if (v.Use is not (ValueUse.Constant or ValueUse.Instance)) continue;
            if (v.Use == ValueUse.Instance) file.InstanceCount++;
            var type = v.Numbers;
            // In std140 the elements of an array begin at multiples of 16. A float[3] therefore
            // takes 48 bytes, while a float behind a vec3 still fits into its last 4.
            int alignment = v.Length > 0 ? 16 : type.Alignment;
            at = (at + alignment - 1) / alignment * alignment;
            v.Offset = at;
            at += v.Length > 0 ? (type.Size + 15) / 16 * 16 * v.Length : type.Size;
        }
        // The size of the whole block is rounded up to 16 as well: 20 bytes become 32.
        file.ConstantBytes = (at + 15) / 16 * 16;
    }

    static bool IsDirective(string line) => line.AsSpan().TrimStart().StartsWith('#');

    /// <summary>
    /// Splits at white space only, so "a=1" is one word; Value cuts off = and [ before it calls
    /// this. A directive gives at least one word, so words[0] exists.
    /// </summary>
    static string[] Words(string text) => text.Split((char[]?)null, StringSplitOptions.RemoveEmptyEntries);

    /// <summary>
    /// Returns the exception instead of throwing it, so that the throw stands at the caller and the
    /// compiler sees that the path ends there.
    /// </summary>
    ShaderException Fault(int at, int line, string text) => new(file.Files.Count > at ? file.Files[at] : file.Path, line, text);
}
