/*
 * Turns content nodes into values of the engine's basic types, and copies and compares those that
 * hold state. StoredValues.All maps a value type to its form: PlainForm wraps a reader function
 * for the simple ones, while layers, curves and gradients have forms of their own. EnumForm and
 * ReferenceForm are generic and stay out of that table. Read throws a ContentException for a
 * malformed node, whereas Visit in LayersForm and ReferenceForm hands faults to the visitor.
 */
namespace Engine;

/// <summary>Values without members of their own: numbers, texts, vectors, colours, curves.</summary>
static class StoredValues {
    /// <summary>
    /// The key is the type argument of the direct base class, so a form listed here must derive
    /// straight from the generic StoredForm: CurveForm lands under Curve. Two forms for one type
    /// make ToDictionary throw.
    /// </summary>
    public static readonly Dictionary<Type, StoredForm?> All = new StoredForm[] {
        new PlainForm<bool>(static n => n.Bool), new PlainForm<string>(static n => n.IsNull ? "" : n.Text),
        new PlainForm<float>(static n => n.Number), new PlainForm<double>(static n => n.Double), new PlainForm<int>(static n => n.Int),
        new PlainForm<uint>(static n => n.Whole<uint>()), new PlainForm<long>(static n => n.Whole<long>()),
        new PlainForm<ulong>(static n => n.Whole<ulong>()),
        new PlainForm<short>(static n => n.Whole<short>()), new PlainForm<ushort>(static n => n.Whole<ushort>()),
        new PlainForm<sbyte>(static n => n.Whole<sbyte>()), new PlainForm<byte>(static n => n.Whole<byte>()),
        new PlainForm<Vector2>(static n => new(n.Numbers(2))), new PlainForm<Vector3>(static n => n.Vector3),
            new PlainForm<Vector4>(static n => new(n.Numbers(4))),
        new PlainForm<Vector2Int>(static n => { n.Numbers(2); return new(n.List[0].Int, n.List[1].Int); }),
        new PlainForm<Quaternion>(static n => { var v = n.Vector3; return Quaternion.Euler(v.X, v.Y, v.Z); }),
        new PlainForm<Colour>(static n => n.Colour), new PlainForm<Colour32>(static n => n.Colour),
        new PlainForm<Rect>(static n => { var v = n.Numbers(4); return new(v[0], v[1], v[2], v[3]); }),
        new PlainForm<RectInt>(static n => { n.Numbers(4); return new(n.List[0].Int, n.List[1].Int, n.List[2].Int, n.List[3].Int); }),
        new PlainForm<Bounds>(static n => { var v = n.Numbers(6); return new(new(v[0], v[1], v[2]), new(v[3], v[4], v[5])); }),
        new PlainForm<byte[]?>(BytesOf), new LayersForm(), new CurveForm(), new GradientForm(),
    }.ToDictionary(static f => f.GetType().BaseType!.GenericTypeArguments[0], static f => (StoredForm?)f);

    /// <summary>The fault of a content file that names a layer which isn't there.</summary>
    public static ContentException UnknownLayer(ContentNode name) {
        var known = Layers.Known;
        string hint = Spelling.Hint(name.Text, known);
        // A spelling hint takes the place of the list of known layers; with neither, the message
        // ends after the name.
        return name.Fault($"there is no layer \"{name.Text}\"{(hint.Length > 0 ? hint : known.Count > 0 ? $"; there are {string.Join(", ", known)}" : "")}");
    }

    // Nobody writes into them: copies share them.
    static byte[]? BytesOf(ContentNode node) {
        if (node.IsNull) return null;
        // Text that isn't Base64 becomes a fault of the node, so callers meet the same exception
        // as for other bad content.
        try { return Convert.FromBase64String(node.Text); } catch (FormatException) { throw node.Fault("expected bytes as Base64"); }
    }

    sealed class PlainForm<T>(Func<ContentNode, T> read) : StoredForm<T> {
        public override T Read(ContentNode node, T present, IContentReader reader) => read(node);
    }

    /// <summary>A list of names.</summary>
    sealed class LayersForm : StoredForm<LayerMask> {
        public override LayerMask Read(ContentNode node, LayerMask present, IContentReader reader) =>
            Layers.Mask([.. node.List.Select(static name => name.Text)]);

        public override void Visit(ContentNode node, ContentVisitor visitor) {
            base.Visit(node, visitor);
            // Unknown names are handed over one by one, so the first doesn't hide the next.
            // Entries that aren't texts are passed over here.
            if (!visitor.WantsFaults || !node.IsList) return;
            foreach (var name in node.List) if (name.IsText && Layers.Number(name.Text) < 0) visitor.Fault(UnknownLayer(name));
        }
    }

    /// <summary>[[time, value], …]; straight lines between keys unless both slopes follow.</summary>
    sealed class CurveForm : StoredForm<Curve?> {
        public override Curve? Read(ContentNode node, Curve? present, IContentReader reader) {
            if (node.IsNull) return null;
            var keys = new CurveKey[node.List.Count];
            var isStraight = new bool[keys.Length];
            for (int i = 0; i < keys.Length; i++) {
                var key = node.List[i];
                isStraight[i] = key.List.Count == 2;
                if (!isStraight[i] && key.List.Count != 4) throw key.Fault("expected time and value, perhaps with the slopes before and after");
                var n = key.Numbers(key.List.Count);
                // Equal times pass, which allows a jump in the value; only a key earlier than the
                // one before it is refused.
                if (i > 0 && n[0] < keys[i - 1].Time) throw key.Fault("expected keys in the order of their times");
                keys[i] = isStraight[i] ? new(n[0], n[1]) : new(n[0], n[1], n[2], n[3]);
            }
            // Slopes need both neighbours, so they wait until all keys are read. With [[0, 0], [2,
            // 4], [3, 4]] the stretches rise by 2 and by 0: the first key leaves with 2, the
            // second arrives with 2 and leaves with 0, the last arrives with 0. A key with four
            // numbers keeps its own slopes.
            for (int i = 1; i < keys.Length; i++) {
                // Two keys at the same time get slope 0, as there is no time to divide by.
                float time = keys[i].Time - keys[i - 1].Time, slope = time > 0 ? (keys[i].Value - keys[i - 1].Value) / time : 0;
                if (isStraight[i - 1]) keys[i - 1].OutTangent = slope;
                if (isStraight[i]) keys[i].InTangent = slope;
            }
            return new(keys);
        }

        public override Curve? Copy(Curve? value) => value == null ? null : new([.. value.Keys]) { Before = value.Before, After = value.After };

        public override bool IsLike(Curve? first, Curve? second) =>
            first == second || first != null && second != null && first.Before == second.Before
                && first.After == second.After && first.Keys.SequenceEqual(second.Keys);

        /// <summary>
        /// Refills the curve that is already there, so whoever holds it sees the new keys. A null
        /// source only empties the keys and leaves Before and After; the target must not be null.
        /// </summary>
        public override void CopyInto(Curve? from, Curve? to) {
            to!.Keys.Clear();
            if (from == null) return;
            to.Keys.AddRange(from.Keys);
            (to.Before, to.After) = (from.Before, from.After);
        }
    }

    /// <summary>[[time, colour], …].</summary>
    sealed class GradientForm : StoredForm<Gradient?> {
        public override Gradient? Read(ContentNode node, Gradient? present, IContentReader reader) => node.IsNull ? null
            : new([.. node.List.Select(static key => key.List.Count == 2
                ? new GradientKey(key.List[0].Number, key.List[1].Colour) : throw key.Fault("expected time and colour"))]);

        public override Gradient? Copy(Gradient? value) => value == null ? null : new([.. value.Keys]);

        public override bool IsLike(Gradient? first, Gradient? second) =>
            first == second || first != null && second != null && first.Keys.SequenceEqual(second.Keys);

        public override void CopyInto(Gradient? from, Gradient? to) {
            to!.Keys.Clear();
            to.Keys.AddRange(from?.Keys ?? []);
        }
    }
}

/// <summary>A name, or several with commas between.</summary>
sealed class EnumForm<T> : StoredForm<T> where T : struct, Enum {
    /// <summary>
    /// Enum.TryParse also takes numbers, even ones without a name, so text that starts with a digit
    /// or a minus is refused first. Names must match in case, and "A, B" gives both values joined
    /// by a bitwise or.
    /// </summary>
    public override T Read(ContentNode node, T present, IContentReader reader) =>
        node.IsText && node.Text is { Length: > 0 } text && !char.IsAsciiDigit(text[0]) && text[0] != '-' && Enum.TryParse<T>(text, out var value) ? value
        : throw node.Fault($"expected one of {string.Join(", ", Enum.GetNames<T>())}");
}

/// <summary>
/// An object or asset, by "#id" or by the path of its file. Where a file gives several, { "type": "Sprite", "asset": "leaf.png" } says which.
/// </summary>
sealed class ReferenceForm<T> : StoredForm<T?> where T : EngineObject {
    public override T? Read(ContentNode node, T? present, IContentReader reader) {
        if (node.IsNull) return null;
        var (name, type) = Meant(node);
        // What is found but isn't a T gives null, not a fault.
        return reader.Find(name, type) as T;
    }

    /// <summary>
    /// An object whose twin is a T is replaced by that twin; others stay shared. IsLike compares
    /// through this, so a reference to the first one's twin counts as the same.
    /// </summary>
    public override T? Copy(T? value) => value?.Twin is T twin ? twin : value;

    // What is gone can't come back.
    public override bool IsLike(T? first, T? second) => first is { IsGone: true } || ReferenceEquals(Copy(first), second);

    public override bool CanRefer => true;

    public override void Visit(ContentNode node, ContentVisitor visitor) {
        if (node.IsNull) return;
        // Meant throws for a node of the wrong shape; caught here, that doesn't end the visit.
        try {
            var (name, type) = Meant(node);
            if (!name.IsEmpty) visitor.Reference(name, type);
        } catch (ContentException e) { if (visitor.WantsFaults) visitor.Fault(e); }
    }

    /// <summary>
    /// A plain text is looked up as T itself, an object as the class its "type" names, which has to
    /// be a T. A missing key faults the whole node, an unknown class only the node of the type.
    /// </summary>
    static (ContentNode Name, Type Type) Meant(ContentNode node) {
        if (node.IsText) return (node, typeof(T));
        if (node.Get("type") is not { } type || node.Get("asset") is not { IsText: true } name)
            throw node.Fault($"expected a text that names a {typeof(T).Name}");
        return (name, StoredType.FindClass(type.Text, typeof(T)) ?? throw type.Fault($"there is no class \"{type.Text}\" that is a {typeof(T).Name}"));
    }
}
