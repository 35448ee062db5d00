/*
 * Builds the C# source of a static holder class through which Lua reaches one class: a function
 * per member that takes the Lua state and returns how many results it pushed, and a Fill that
 * registers them. Write is the way in. It sends the values and methods of the Offer to WriteValue,
 * WriteEvent and WriteMethod, which add functions to text at once and gather their registrations
 * in list until Fill is written. ValueForms supplies the code that reads and pushes each type, and
 * Call puts the two together around the C# call. Since list and state are never reset, an instance
 * serves for one Write.
 */
using System;
using System.Collections.Generic;
using System.Linq;
using System.Text;
using Microsoft.CodeAnalysis;

namespace Client.Scripts.Generator;

/// <summary>Writes the functions for the members of one class, and the one that lists them.</summary>
sealed class TypeWriter(StringBuilder text, Exported exported, Offer offer, ValueForms forms, ClassAnnotation? annotation = null) {
    // What goes on by itself, and what the player has beside the game.
    static readonly HashSet<string> lasting = ["Scene.Active", "RenderPipeline.ColourReaders", "RenderPipeline.DepthReaders", "TextInput.Clipboard"];
    // Most methods of assets that answer nothing change them. Not so this one, but these.
    const string unchanging = "Font.Add";
    /// <summary>
    /// These count as changing whatever they return; see the rule in WriteMethod.
    /// </summary>
    static readonly HashSet<string> changing = ["Texture2D.Load", "Texture2D.Pack"];

    /// <summary>
    /// The lines of Fill, gathered while the functions themselves go into text.
    /// </summary>
    readonly StringBuilder list = new();
    readonly string name = exported.FullName;

    /// <summary>Gives the entry for the list; none when there is nothing to add. The assembly that compiles this makes the names unique.</summary>
    public string? Write(string assembly) {
        // Remembered so that a holder which turns out empty can be cut off again.
        int start = text.Length;
        // Several assemblies can add to one class, so the name of the assembly goes into the
        // holder: A.B extended by My.Game gives Script_A_B_My_Game.
        string holder = exported.IsOwn ? exported.Holder : $"{exported.Holder}_{assembly.Replace('.', '_')}";
        text.Append($"static unsafe class {holder} {{\n");
        if (exported.Type.TypeKind == TypeKind.Enum) {
            if (exported.IsOwn) WriteChoices();
        } else {
            // Making an object and the table form of a struct belong to the assembly that exports
            // the class; others add just values and methods.
            if (exported.IsOwn) {
                if (exported.IsStruct) WriteStruct();
                WriteConstructor();
            }
            foreach (var (label, member) in offer.Values) WriteValue(label, member);
            foreach (var (label, of) in offer.Methods) WriteMethod(label, of);
        }
        // An empty list means that nothing was registered, so the text goes back to where it
        // began.
        if (!exported.IsOwn && list.Length == 0) {
            text.Length = start;
            return null;
        }
        text.Append("    public static void Fill(ClassFiller c) {\n").Append(list).Append("    }\n}\n\n");
        // The entry also sets Kind as it is made. Put marks its tables with Kind and Is tests for
        // it, so the entry must be created before either runs.
        if (exported.IsOwn && exported.IsStruct)
            return $"{holder}.Kind = new(\"{exported.Name}\", typeof({name}), &{holder}.Fill, &{holder}.PutBox, &{holder}.TakeBox)";
        return $"new(\"{exported.Name}\", typeof({name}), &{holder}.Fill){(exported.IsOwn ? "" : " { IsMore = true }")}";
    }

    void WriteChoices() {
        foreach (var value in exported.Type.GetMembers().OfType<IFieldSymbol>())
            if (value.HasConstantValue) {
                // The cast to long makes enums of different underlying types fit one form of
                // constant.
                list.Append($"        c.Constant(\"{exported.NameOf(value.Name)}\", (long){name}.{value.Name});\n");
                annotation?.Choice(exported.NameOf(value.Name), value);
            }
    }

    // ---- values

    void WriteValue(string label, ISymbol member) {
        // The class that declares the member, which may be a base of the exported one.
        string owner = member.ContainingType.ToDisplayString(Exported.Names);
        // The constant case must stand before the plain field case, which would match it too and
        // write a getter.
        switch (member) {
            case IFieldSymbol { HasConstantValue: true } field:
                list.Append($"        c.Constant(\"{label}\", {owner}.{field.Name});\n");
                annotation?.Value(label, field, field.Type);
                break;
            case IFieldSymbol field:
                WriteValue(label, field, owner, field.Type, field.IsStatic, true, !field.IsReadOnly);
                break;
            case IPropertySymbol property:
                // Each accessor must be public by itself, and an init-only one gives no setter,
                // since it can't be called once the object is made.
                WriteValue(label, property, owner, property.Type, property.IsStatic,
                    IsOpen(property.GetMethod), IsOpen(property.SetMethod) && !property.SetMethod!.IsInitOnly);
                break;
            case INamedTypeSymbol nested:
                list.Append($"        c.Constant(\"{label}\", typeof({nested.ToDisplayString(Exported.Names)}));\n");
                annotation?.Class(label, nested);
                break;
            case IEventSymbol notice:
                WriteEvent(label, notice, owner);
                break;
        }
    }

    /// <summary>
    /// Either half can be missing: no getter when the type has no Push, no setter when it has no
    /// Read.
    /// </summary>
    void WriteValue(string label, ISymbol symbol, string owner, ITypeSymbol type, bool isStatic, bool canRead, bool canWrite) {
        string member = symbol.Name, side = isStatic ? "Static" : "", target = isStatic ? owner : "o";
        annotation?.Value(label, symbol, type);
        // A list, a part or an array field lets the script change the owner through what it gets,
        // so an asset is opened here as it is for a setter.
        string from = isStatic ? owner : Owner(false, IsPart(type) || symbol is IFieldSymbol && type is IArrayTypeSymbol);
        if (canRead && forms.Push(type, $"{from}.{Offer.Escape(member)}") is { } push) {
            string fn = "Get" + member;
            list.Append($"        c.{side}Getter(\"{label}\", &{fn});\n");
            Body(fn, $"{push} return 1;");
        }
        // The new value is read at place 2 for static members as well.
        if (canWrite && forms.Read(type, 2) is { } read) {
            // For a struct, o is a copy made from the script's table, so the changed copy is
            // written back; otherwise the assignment would be lost.
            string fn = "Set" + member, after = !isStatic && exported.IsStruct ? " Write(s, 1, o);" : "";
            list.Append($"        c.{side}Setter(\"{label}\", &{fn});\n");
            // Was has to read the old value, so a value without a getter isn't kept. Static values
            // are kept on structs too; those of objects if they are functions or the class is a
            // manager.
            bool returns = canRead && !lasting.Contains($"{symbol.ContainingType.Name}.{member}")
                && (isStatic || !exported.IsStruct && (type.TypeKind == TypeKind.Delegate || IsManager));
            string keep = returns ? Keep(member, isStatic ? owner : $"(({name})o)", type, isStatic) : "";
            // Moving an object to another scene is told to LuaEnv instead of being kept.
            if (member == "Scene" && exported.Name == "SceneObject") keep = "LuaEnv.Moves(s, o); ";
            // The keep code stands before the assignment, while the member still has its old
            // value.
            Body(fn, $"{(isStatic ? "" : $"var o = {Owner(true, true)}; ")}{keep}{target}.{Offer.Escape(member)} = {read};{after} return 0;");
        }
    }

    /// <summary>What a script is about to replace comes back when it ends: functions of any object, and all that classes and managers have.</summary>
    string Keep(string member, string target, ITypeSymbol type, bool isStatic) {
        // Writes the helpers kept, Was and Back for the member into text and returns the code that
        // uses them. It must run before Body writes the function, and once for a member, as a
        // second set would define the same names twice.
        string value = $"{target}.{Offer.Escape(member)}";
        text.Append($"    static {(isStatic ? "int" : "long")} kept{member};\n");
        text.Append($"    static object Was{member}(object o) => {value};\n");
        text.Append($"    static void Back{member}(object o, object v) => {value} = ({type.ToDisplayString(Exported.Names)})v;\n");
        // Functions are also lent, with the object they belong to, or null for a static member.
        string lend = type.TypeKind == TypeKind.Delegate ? $"LuaEnv.Lend(s, {(isStatic ? "null" : "o")}, &Was{member}, &Back{member}); " : "";
        return $"LuaEnv.Keep(s, {(isStatic ? "" : "o, ")}ref kept{member}, &Was{member}, &Back{member}); {lend}";
    }

    /// <summary>The same for what a class switches by calls, if it has that as one value.</summary>
    string KeepState() => state ??= exported.Type.GetMembers("State").OfType<IPropertySymbol>()
        .FirstOrDefault(static p => p.IsStatic && IsOpen(p.SetMethod)) is { } all
        ? Keep(all.Name, name, all.Type, isStatic: true) : "";
    /// <summary>
    /// Filled by the first call, as Keep writes helpers each time it runs. Several static methods
    /// thus share one set, and "" is remembered too where there is no State.
    /// </summary>
    string? state;

    /// <summary>There is one, which outlives the scripts.</summary>
    bool IsManager {
        get {
            // Bases are searched as well, so a static T Instance in a generic base Single<T> marks
            // the class that derives from Single of itself. The type must be exactly the exported
            // one.
            for (var t = exported.Type; t != null; t = t.BaseType)
                if (t.GetMembers("Instance").Concat(t.GetMembers("Current")).OfType<IPropertySymbol>()
                    .Any(i => i.IsStatic && SymbolEqualityComparer.Default.Equals(i.Type, exported.Type)))
                    return true;
            return false;
        }
    }

    /// <summary>Others have it, too: what scripts do to it ends with them.</summary>
    bool IsAsset { get; } = Is(exported.Type, "Engine.Assets.Asset");

    /// <summary>Whoever has it can change whom it belongs to.</summary>
    static bool IsPart(ITypeSymbol type) => type.Name is "List" or "SceneObject"
        || type.TypeKind == TypeKind.Class && !Is(type, "Engine.EngineObject")
            && type.GetAttributes().Any(static a => a.AttributeClass?.Name == "StoredAttribute");

    /// <summary>
    /// Follows base classes, not interfaces, and compares names with their namespace but without
    /// the "global::" that Exported.Names puts in front.
    /// </summary>
    static bool Is(ITypeSymbol type, string name) {
        for (var t = type; t != null; t = t.BaseType) if (t.ToDisplayString() == name) return true;
        return false;
    }

    void WriteEvent(string label, IEventSymbol notice, string owner) {
        var type = (INamedTypeSymbol)notice.Type;
        string target = notice.IsStatic ? owner : "o", fn = "Event" + notice.Name;
        annotation?.Event(label, notice, type);
        // An event is mostly declared with a nullable delegate; without that mark the handler is
        // read as one that must be there.
        string read = forms.Read(type.WithNullableAnnotation(NullableAnnotation.NotAnnotated), 2)!;
        list.Append($"        c.{(notice.IsStatic ? "Static" : "")}Getter(\"{label}\", &{fn});\n");
        string self = notice.IsStatic ? "" : $"var o = {Owner(false)}; ", of = notice.IsStatic ? $"typeof({owner})" : "o";
        // Both lambdas take a state of their own and run later, so place 2 is the handler in that
        // later call, not in the getter's.
        string add = $"s => {target}.{notice.Name} += {read}", remove = $"s => {target}.{notice.Name} -= {read}";
        Body(fn, $"{self}Push.Object(s, new ScriptEvent({of}, {add}, {remove})); return 1;");
    }

    void WriteConstructor() {
        // Abstract and static classes and interfaces can't be made with new, and components are
        // left out as well.
        if (exported.Type.IsAbstract || exported.Type.IsStatic || exported.Type.TypeKind == TypeKind.Interface
            || Is(exported.Type, "Engine.Scenes.Component")) return;
        // The copy constructor is left out, as are those with a parameter that can't be read.
        // Nothing is noted in Faults for them.
        var all = exported.Type.InstanceConstructors.Where(c => c.DeclaredAccessibility == Accessibility.Public
            && !(c.Parameters.Length == 1 && SymbolEqualityComparer.Default.Equals(c.Parameters[0].Type, exported.Type))
            && c.Parameters.All(p => forms.CanBe(p.Type)));
        // The hidden value is the class being called at place 1, so the arguments start at place
        // 2.
        WriteMethod("new", [.. all.Select(c => new Form(c, 1, a => $"new {name}({a})"))], isConstructor: true);
    }

    // ---- calls

    /// <summary>One function for all forms of a name.</summary>
    void WriteMethod(string label, List<Form> all, bool isConstructor = false) {
        // A class without a usable constructor gets here with an empty list and has nothing
        // registered.
        if (all.Count == 0) return;
        // Those of objects come first where a class has both: they say what must stand before the ":".
        bool isMixed = all.Exists(f => f.Hidden != all[0].Hidden);
        // The generated tests run in this order and the first match wins, so narrow forms must
        // come before wide ones. The sort is stable: forms of equal rank stay in the order of the
        // Offer.
        var usable = all.OrderByDescending(static f => f.Hidden).ThenBy(static f => f.IsAdded).ThenBy(f => Rank(f.Method)).ToList();
        // One changing form is enough for all forms of the name: it returns nothing, hands out a
        // part other than a SceneObject, or is listed in changing. An asset is then opened before
        // the call.
        bool changes = usable.Exists(static f => f.Method is { IsStatic: false } m && $"{m.ContainingType.Name}.{m.Name}" is var method && method != unchanging
            && (m.ReturnsVoid || IsPart(m.ReturnType) && m.ReturnType.Name != "SceneObject" || changing.Contains(method)));
        string fn = isConstructor ? "New" : "Call_" + label, self = $"var o = {Owner(label != "__tostring", changes)}; ";
        // Forms that are all extensions have no hidden object, so Read.Called stands in front in
        // its place.
        var body = new StringBuilder(all.TrueForAll(static f => f.IsAdded) && !isConstructor ? $"Read.Called<{name}>(s); " : "");
        // Where each form needs the object it is read once here. In a mixed set a static form may
        // have something else at place 1, so each object form reads it after its own test.
        if (!isMixed && usable[0].Hidden == 1 && !isConstructor) body.Append(self);
        // A single form needs no tests; the reads of its arguments deal with wrong values.
        if (usable.Count == 1) body.Append(Call(usable[0], isConstructor));
        else {
            body.Append("int n = lua_gettop(s);\n");
            foreach (var form in usable) {
                var m = form.Method;
                // For Move(int a, int b = 0, out int c) on an object, least is 1 and taken has 2,
                // so the test is n >= 2 && n <= 3.
                int hidden = form.Hidden, least = m.Parameters.TakeWhile(static p => !p.IsOptional && !p.IsParams).Count(static p => p.RefKind != RefKind.Out);
                var taken = m.Parameters.Where(static p => p.RefKind != RefKind.Out).ToList();
                // Metamethods have no upper bound, since Lua passes more values than the C#
                // operator takes: a unary minus gets its operand twice.
                bool isOpen = taken.Count > 0 && taken[taken.Count - 1].IsParams || label.StartsWith("__"), isOfObject = isMixed && hidden == 1;
                body.Append($"            if (n >= {least + hidden}{(isOpen ? "" : $" && n <= {taken.Count + hidden}")}");
                if (isOfObject) body.Append(exported.IsStruct ? " && Is(s, 1)" : $" && ObjectTranslator.At(s, 1) is {name}");
                for (int i = 0; i < taken.Count; i++) {
                    if (taken[i].IsParams) continue;
                    // Where another form takes fractions in place of these, 1.0 is one.
                    bool meansFraction = ValueForms.IsWhole(taken[i].Type)
                        && usable.Exists(other => IsTwin(m, other.Method) && IsFraction(other.Method.Parameters[taken[i].Ordinal].Type));
                    // Tells the test whether a number at this place might be meant for another
                    // form.
                    bool othersTakeNumbers = usable.Exists(other => other != form && TakesNumber(other, hidden + i));
                    // Between Set(int) and Set(float), 1 passes lua_isinteger and takes the first,
                    // while 1.0 falls through to the second.
                    string test = meansFraction ? $"lua_isinteger(s, {hidden + i + 1}) != 0"
                        : forms.Test(taken[i].Type, hidden + i + 1, exported.IsEngine, othersTakeNumbers);
                    // An optional argument is tested if it was given: with one hidden value and i
                    // = 1, n <= 2 means that it is missing, which passes.
                    if (test != "true") body.Append(i < least ? $" && {test}" : $" && (n <= {i + hidden} || {test})");
                }
                body.Append($") {{ {(isOfObject ? self : "")}{Call(form, isConstructor)} }}\n");
            }
            body.Append($"            throw new ArgumentException(\"none of its forms takes these values: {string.Join(" or ", usable.Select(Taken))}\");");
        }
        // A struct can also be made from whatever it converts from: Colour("#ff8800").
        if (isConstructor && exported.IsStruct && !usable.Exists(static f => f.Method.Parameters.Length == 1))
            body.Insert(0, "if (lua_gettop(s) == 2 && lua_type(s, 2) != 3) { Put(s, Take(s, 2)); return 1; }\n            ");
        // Put in front, so that the state is taken before the static call switches it.
        if (usable.Exists(static f => f.Method is { IsStatic: true, ReturnsVoid: true })) body.Insert(0, KeepState());
        // Vec(1, 2) leaves three values on the stack with the class, which are gathered into a
        // table and read by Take. Fields.Count must be asked before HasFullConstructor, which is
        // set while the fields are being found.
        if (isConstructor && exported.IsStruct && exported.Fields.Count > 1 && !exported.HasFullConstructor)
            body.Insert(0, "if (lua_gettop(s) > 2) { Read.Gather(s, 2); Put(s, Take(s, 2)); return 1; }\n            ");
        // The text of what it takes is passed along for one form with several arguments; a name
        // with several forms throws its own message.
        bool isPlain = usable.Count == 1 && usable[0].Given.Count() > 1 && !label.StartsWith("__");
        string takes = isPlain ? $", \"{Taken(usable[0])}\"" : "", kind = usable.Exists(static f => f.IsOnObject) ? "Method" : "Function";
        annotation?.Method(isConstructor ? "" : label, usable);
        list.Append(isConstructor ? $"        c.Constructor(&{fn}{takes});\n" : $"        c.{kind}(\"{label}\", &{fn}{takes});\n");
        Body(fn, body.ToString());
    }

    // At that place of the stack, where the object stands first.
    static bool TakesNumber(Form form, int place) {
        // Places count from 0 and include the hidden value: place 1 is the first argument of an
        // object form but the second of a static one. From the start of a params array on, each
        // place has its element type.
        var taken = form.Method.Parameters.Where(static p => p.RefKind != RefKind.Out).ToList();
        int at = place - form.Hidden;
        if (taken.Count > 0 && taken[taken.Count - 1] is { IsParams: true, Type: IArrayTypeSymbol rest } && at >= taken.Count - 1)
            return ValueForms.TakesNumbers(rest.ElementType);
        return at >= 0 && at < taken.Count && ValueForms.TakesNumbers(taken[at].Type);
    }

    static bool IsFraction(ITypeSymbol type) => type.SpecialType is SpecialType.System_Single or SpecialType.System_Double;

    // Whether two forms differ in nothing but the kinds of their numbers.
    static bool IsTwin(IMethodSymbol one, IMethodSymbol other) =>
        one.Parameters.Length == other.Parameters.Length && one.Parameters.Zip(other.Parameters, static (a, b) =>
            SymbolEqualityComparer.Default.Equals(a.Type, b.Type) || ValueForms.IsWhole(a.Type) && IsFraction(b.Type)).All(static same => same);

    /// <summary>What a method takes, for whoever has called it otherwise.</summary>
    static string Taken(Form form) => "(" + string.Join(", ", form.Given.Select(static p => $"{ValueForms.Wanted(p.Type)} {p.Name}")) + ")";

    string Call(Form form, bool isConstructor) {
        var m = form.Method;
        int hidden = form.Hidden;
        var before = new StringBuilder();
        var after = new StringBuilder();
        var arguments = new List<string>();
        // Roslyn says that a constructor returns void, yet it gives one result, the new object.
        int at = hidden, results = m.ReturnsVoid && !isConstructor ? 0 : 1;
        foreach (var p in m.Parameters) {
            string type = p.Type.ToDisplayString(Exported.Names), local = "a" + arguments.Count;
            // An out parameter uses up no place on the stack, so at stays where it is.
            string value = p.RefKind == RefKind.Out ? $"default({type})" : ReadArgument(p, ++at);
            // For bool TryGet(string key, out int v), a1 is declared before the call and pushed
            // after it, and the function returns 2.
            if (p.RefKind is RefKind.Ref or RefKind.Out) {
                before.Append($"{type} {local} = {value}; ");
                after.Append(forms.Push(p.Type, local)).Append(' ');
                arguments.Add($"{(p.RefKind == RefKind.Ref ? "ref" : "out")} {local}");
                results++;
            } else if (IsOperator(m) || IsFilled(p)) {          // operators are joined by their sign
                before.Append($"var {local} = {value}; ");
                // The local holds the same list for the call and for GiveBack, which takes the
                // place of the script's table and what the method left in the list.
                if (IsFilled(p)) after.Append($"Collections.GiveBack(s, {at}, {local}); ");
                arguments.Add(local);
            } else arguments.Add(value);
        }
        string code = form.Call(string.Join(", ", arguments));
        if (!isConstructor && exported.IsEngine && Is(m.ReturnType, "Engine.Operation")) code = $"LuaEnv.Asks(s, {code})";
        // The method worked on a copy of the table, so what it changed goes back, unless the
        // method or the whole struct is readonly.
        bool changes = exported.IsStruct && !m.IsStatic && !isConstructor && hidden == 1 && !m.IsReadOnly && !exported.Type.IsReadOnly;
        string write = changes ? "Write(s, 1, o); " : "";
        // True when the call itself has a value, not just out or ref results.
        if (results > 0 && !(m.ReturnsVoid && !isConstructor)) {
            var type = isConstructor ? exported.Type : m.ReturnType;
            if (write == "" && before.Length == 0) return $"{forms.Push(type, code)} return {results};";
            // The value is held in v so that the struct is written back after the call. Lua takes
            // results in the order they were pushed: first the value, then ref and out ones in the
            // order of the parameters.
            return $"{before}var v = {code}; {write}{forms.Push(type, "v")} {after}return {results};";
        }
        return $"{before}{code}; {write}{after}return {results};";
    }

    static bool IsOperator(IMethodSymbol m) => m.MethodKind == MethodKind.UserDefinedOperator;

    /// <summary>A list that the method may fill: a script that gives a table finds the content there.</summary>
    static bool IsFilled(IParameterSymbol p) => p.Type is INamedTypeSymbol { Name: "List" } || p.Type is IArrayTypeSymbol
        && (p.Name == "into" || p.Name is "values" or "buffer" && p.ContainingSymbol.Name.StartsWith("Get", System.StringComparison.Ordinal));

    string ReadArgument(IParameterSymbol p, int at) {
        if (p.IsParams && p.Type is IArrayTypeSymbol { ElementType: var element }) return $"Read.Rest<{element.ToDisplayString(Exported.Names)}>(s, {at})";
        string read = forms.Read(p.Type, at, exported.IsEngine)!;
        // lua_type gives -1 for a missing value and 0 for nil, so f(1, nil, 3) uses the default
        // for the second.
        return p.IsOptional ? $"(lua_type(s, {at}) <= 0 ? {ValueForms.Default(p)} : {read})" : read;
    }

    /// <summary>Whole numbers before fractions, then what can be made from either, anything last.</summary>
    int Rank(IMethodSymbol m) => m.Parameters.Sum(p => p.Type.SpecialType switch {
        SpecialType.System_String => 1,
        SpecialType.System_Single => 2,
        SpecialType.System_Double => 3,
        SpecialType.System_Object => 100,
        _ => p.IsParams ? 50 : forms.Struct(p.Type) != null ? 4 : 0,
    });

    /// <summary>
    /// Fill takes the address of each function, so they must all keep this signature.
    /// </summary>
    void Body(string fn, string code) => text.Append($"    static int {fn}(nint s) {{ {code} }}\n");

    /// <summary>
    /// A struct comes back as a copy, whatever the flags say. For classes, changes chooses between
    /// Self and Owner, and opens matters for assets alone.
    /// </summary>
    string Owner(bool changes, bool opens = false) => exported.IsStruct ? "Take(s, 1)"
        : opens && IsAsset ? $"Read.Open({Owner(changes)})" : $"Read.{(changes ? "Self" : "Owner")}<{name}>(s)";

    // ---- structs: tables of their fields

    void WriteStruct() {
        // Reading Fields comes first, as finding them sets HasFullConstructor, which the code
        // below depends on.
        var fields = exported.Fields;
        text.Append("    public static ScriptType Kind;\n");
        text.Append($"    public static void Put(nint s, {name} v) {{ ");
        // Write pushes keys and values while it fills the table, so at must be a place counted
        // from the bottom; a negative one would shift. That is why lua_gettop is passed.
        text.Append($"lua_createtable(s, 0, {fields.Count}); Write(s, lua_gettop(s), v); Push.Kind(s, Kind); }}\n");
        text.Append($"    static void Write(nint s, int at, {name} v) {{\n");
        foreach (var f in fields)
            text.Append($"        Push.Text(s, \"{exported.NameOf(f.Name)}\"); {{ {forms.Push(f.Type, $"v.{Offer.Escape(f.Name)}")} }} lua_rawset(s, at);\n");
        // A field can be a struct whose Take runs inside this one, so each call asks for its own
        // room on the stack.
        text.Append($"    }}\n    public static {name} Take(nint s, int at) {{\n        lua_checkstack(s, 8);\n");
        bool IsReader(IMethodSymbol m) => m.IsStatic && m.Parameters.Length == 1 && m.Parameters[0].Type.SpecialType == SpecialType.System_String;
        // The tests for text and numbers are written before the table test, which throws for
        // whatever isn't a table.
        if (exported.Type.GetMembers("Parse").OfType<IMethodSymbol>().Any(IsReader))
            text.Append($"        if (lua_type(s, at) == 4) return {name}.Parse(Read.Text(s, at));\n");
        foreach (var conversion in exported.Type.GetMembers("op_Implicit").OfType<IMethodSymbol>()) {
            // Conversions from the struct to something else have the same method name and are
            // skipped.
            if (!SymbolEqualityComparer.Default.Equals(conversion.ReturnType, exported.Type)) continue;
            var from = conversion.Parameters[0].Type;
            if (from.SpecialType == SpecialType.System_String) text.Append($"        if (lua_type(s, at) == 4) return ({name})Read.Text(s, at);\n");
            else if (from.SpecialType is SpecialType.System_Int32 or SpecialType.System_Single)
                text.Append($"        if (lua_type(s, at) == 3) return ({name})({from.ToDisplayString()})Read.Number(s, at);\n");
            else if (forms.Struct(from) is { } other) text.Append($"        if ({other.Holder}.Is(s, at)) return {other.Holder}.Take(s, at);\n");
        }
        // top is the first free place, where the value of each field is expected, and found counts
        // the fields that were there.
        text.Append($"        if (!IsTable(s, at)) throw Read.Wrong(s, at, \"a {exported.Name}\");\n        int top = lua_gettop(s) + 1, found = 0;\n");
        // Without a full constructor the fields of a default value are set one by one; with one,
        // locals v0, v1 and so on are collected for the call at the end.
        if (!exported.HasFullConstructor) text.Append($"        var v = default({name});\n");
        text.Append("        try {\n");
        for (int i = 0; i < fields.Count; i++) {
            var f = fields[i];
            // The code is made for place 0, which is then replaced by top, a variable of the
            // generated Take.
            string read = forms.Read(f.Type, 0)!.Replace("(s, 0", "(s, top").Replace("d0", "d").Replace("f0", "f");
            string target = exported.HasFullConstructor ? $"v{i}" : $"v.{Offer.Escape(f.Name)}";
            if (exported.HasFullConstructor) {
                // A field that the table lacks gets the default of the constructor's parameter, or
                // else that of its type.
                string missing = f.Parameter!.HasExplicitDefaultValue ? ValueForms.Default(f.Parameter) : $"default({f.Type.ToDisplayString(Exported.Names)})";
                text.Append($"        var {target} = {missing};");
            }
            // Read.Field gets the name and the place counted from 1. Dropping the value right
            // after reading makes the next one land at top again.
            text.Append($" if (Read.Field(s, at, \"{exported.NameOf(f.Name)}\", {i + 1})) {{ {target} = {read}; lua_settop(s, top - 1); found++; }}\n");
        }
        string names = string.Join(", ", fields.Select(f => $"\"{exported.NameOf(f.Name)}\""));
        // Names are checked when a field was missing; a table in which all were found skips this.
        text.Append($"        if (found < {fields.Count}) Read.OnlyFields(s, at, \"{exported.Name}\", [{names}]);\n");
        string made = exported.HasFullConstructor ? $"new {name}({string.Join(", ", fields.Select(static (_, i) => "v" + i))})" : "v";
        // An error at top or above concerns a field's value, which the caller doesn't see, so it
        // is retold as one of the argument at that place. Other errors pass through.
        text.Append($"        return {made};\n        }} catch (LuaArgumentException e) when (e.Index >= top) {{ ");
        text.Append($"throw e.Inside(at, \"a {exported.Name}\"); }}\n");
        text.Append($"    }}\n    public static bool Is(nint s, int at) => Read.IsOf(s, at, Kind);\n");
        // The boxed pair lets the entry handle the struct without knowing its type.
        text.Append($"    public static void PutBox(nint s, object v) => Put(s, ({name})v);\n");
        text.Append("    public static object TakeBox(nint s, int at) => Take(s, at);\n");
    }

    /// <summary>
    /// A property without this accessor passes null here, which counts as not open.
    /// </summary>
    static bool IsOpen(IMethodSymbol? accessor) => accessor is { DeclaredAccessibility: Accessibility.Public };
}
