/*
 * Replaces the "states" of each UIGraphicSwitch in the text of a scene or template by Base64 of a
 * serialized container. Write finds the components through an ObjectPlan, copies the text between
 * the replaced values as it is and fills up line breaks, so that later faults still name the right
 * lines. Written makes one value: Property turns each named list into data, and PlaceOf collects
 * the assets in a list that all properties of one element share. A fault in a property goes to the
 * file's faults, and the other properties are still written.
 */
using System.Text;
using System.Text.Json;
using Client.UI;
using Engine;
using Engine.Scenes;
using MemoryPack;

namespace Builder;

/// <summary>Turns the states of elements, which object files write down as lists of values, into the bytes that the game reads.</summary>
static class StateTexts {
    /// <summary>
    /// A file without these bytes is given back before any plan is made of it.
    /// </summary>
    static ReadOnlySpan<byte> Mark => "UIGraphicSwitch"u8;

    /// <summary>The whole file; the same array when no element has states. All lines keep their numbers.</summary>
    public static byte[] Write(Source file, bool isScene) {
        if (file.Bytes.AsSpan().IndexOf(Mark) < 0) return file.Bytes;
        // The starts of nodes are used as offsets behind the byte order mark, so the mark is cut
        // off first. A file with replaced states is therefore written without it.
        var text = file.Bytes.AsMemory(file.Bytes.AsSpan().StartsWith(Encoding.UTF8.Preamble) ? Encoding.UTF8.Preamble.Length : 0);
        var plan = isScene ? ObjectPlan.OfScene(file.Node, new Silent()) : ObjectPlan.OfTemplate(file.Node, "", new Silent());
        var written = new MemoryStream();
        int done = 0;
        var all = plan.Items.SelectMany(static i => i.Components)
            .Where(static c => c.Type == typeof(UIGraphicSwitch)).Select(static c => c.Node.Get("states")).OfType<ContentNode>();
        // The copying only goes forward, from done to the next start, so the values must come in
        // the order of the text. States that aren't an object stay as they are.
        foreach (var states in all.Where(static s => s.IsObject).OrderBy(static s => s.Start)) {
            int end = states.Start + LengthOf(text.Span[states.Start..]);
            written.Write(text.Span[done..states.Start]);
            byte[] bytes = Encoding.UTF8.GetBytes(Written(file, states));
            written.Write(bytes);
            // A value over six lines has five line breaks; if its replacement has one, four are
            // added behind it.
            int lost = text.Span[states.Start..end].Count((byte)'\n') - bytes.AsSpan().Count((byte)'\n');
            for (; lost > 0; lost--) written.WriteByte((byte)'\n');
            done = end;
        }
        // The same array tells the caller that nothing was changed; TextImporter compares the
        // references and then keeps the nodes it has.
        if (done == 0) return file.Bytes;
        written.Write(text.Span[done..]);
        return written.ToArray();
    }

    /// <summary>
    /// The span runs on to the end of the file. Read stands on the opening brace, Skip goes to the
    /// brace that closes it, and the bytes consumed until then are the length.
    /// </summary>
    static int LengthOf(ReadOnlySpan<byte> value) {
        var reader = new Utf8JsonReader(value, new JsonReaderOptions { CommentHandling = JsonCommentHandling.Skip, AllowTrailingCommas = true });
        reader.Read();
        reader.Skip();
        return (int)reader.BytesConsumed;
    }

    // The bytes, then the member with the assets that they count, each in its line.
    static string Written(Source file, ContentNode states) {
        var container = new GraphicSwitchContainer();
        var references = new List<Reference>();
        foreach (var (name, values) in states.Members)
            try { container.switches!.Add(Property(name, values, references)); } catch (ContentException e) { file.Faults.Add(new(e.File, e.Line, e.Text)); }
        var text = new StringBuilder($"\"{Convert.ToBase64String(MemoryPackSerializer.Serialize(container))}\"");
        if (references.Count == 0) return text.ToString();
        // The text takes the place of a member's value, so it can close that value and go on with
        // a second member, "references", of the same object.
        text.Append(", \"references\": [");
        int line = states.Line;
        foreach (var (type, asset) in references) {
            text.Append('\n', Math.Max(0, asset.Line - line)).Append($"{{ \"type\": \"{type}\", \"asset\": {JsonSerializer.Serialize(asset.Text)} }}, ");
            line = Math.Max(line, asset.Line);
        }
        return text.Append(']').ToString();
    }

    static SwitchData Property(string name, ContentNode values, List<Reference> references) {
        if (!ProcessorFactory.HasProcessor(name))
            throw values.Fault($"there is no state of \"{name}\"{Spelling.Hint(name, ProcessorFactory.GetAllProcessorTypes().Keys)}");
        var processor = ProcessorFactory.Create(name)!;
        var type = processor.GetElementType();
        if (typeof(EngineObject).IsAssignableFrom(type)) {
            // Assets are stored as places in the shared list, and null as -1: [a, null, b, a]
            // gives [0, -1, 1, 0] if the list was empty before.
            int[] indices = [.. values.List.Select(value => value.IsNull ? -1 : PlaceOf(type.Name, value, references))];
            return new() { type = name, jsonData = ArrayWrapper<int>.ToText(indices), referenceIndices = indices };
        }
        var form = StoredForm.Of(type)!;
        processor.ResizeDataArray(values.List.Count);
        for (int i = 0; i < values.List.Count; i++) {
            form.Visit(values.List[i], new Strict());
            processor.SetValue(i, form.ReadAny(values.List[i], new Strict()));
        }
        return processor.Serialize([]);
    }

    static int PlaceOf(string type, ContentNode asset, List<Reference> references) {
        // The type counts as well as the name, so one name used for two types gets two places.
        int known = references.FindIndex(r => r.Type == type && r.Asset.Text == asset.Text);
        if (known >= 0) return known;
        references.Add(new(type, asset));
        return references.Count - 1;
    }

    readonly record struct Reference(string Type, ContentNode Asset);

    /// <summary>Faults of the objects are found later, when the whole file is checked.</summary>
    sealed class Silent : ContentVisitor {
        public override void Fault(ContentException fault) { }
        public override void Reference(ContentNode node, Type type) { }
    }

    /// <summary>
    /// Stops at the first fault by throwing it, so that Written can note it and leave out just that
    /// property.
    /// </summary>
    sealed class Strict : ContentVisitor, IContentReader {
        public override bool WantsFaults => true;
        public override void Fault(ContentException fault) => throw fault;
        public override void Reference(ContentNode node, Type type) { }
        public EngineObject? Find(ContentNode reference, Type type) => null;
        public void Warn(string text) => throw new InvalidDataException(text);
    }
}
