using System;
using System.Collections.Generic;
using System.Linq;
using System.Text;
using Microsoft.CodeAnalysis;

namespace Client.Scripts.Generator;

/// <summary>
/// Writes the functions for the members of one class, and the one that lists them. Of a class that a lower assembly exports, only what this one adds.
/// </summary>
sealed class TypeWriter(
    StringBuilder text, Exported exported, Dictionary<INamedTypeSymbol, Exported> all, ValueForms forms, ClassAnnotation? annotation = null) {
    static readonly Dictionary<string, (string Meta, string Sign)> operators = new() {
        ["op_Addition"] = ("__add", "+"), ["op_Subtraction"] = ("__sub", "-"), ["op_Multiply"] = ("__mul", "*"), ["op_Division"] = ("__div", "/"),
        ["op_UnaryNegation"] = ("__unm", "-"), ["op_Equality"] = ("__eq", "==")
    };

    readonly StringBuilder list = new();
    readonly HashSet<string> taken = [];
    readonly string name = exported.FullName;

    /// <summary>Gives the entry for the list; none when there is nothing to add.</summary>
    public string? Write() {
        int start = text.Length;
        string own = exported.IsOwn ? "" : "_" + all.Values.First(static e => e.IsOwn).List!.ContainingAssembly.Name.Replace('.', '_');
        string holder = exported.Holder + own;
        text.Append($"static unsafe class {holder} {{\n");
        if (exported.Type.TypeKind == TypeKind.Enum) {
            if (exported.IsOwn) WriteValues();
        } else {
            if (exported.IsOwn) {
                if (exported.IsStruct) WriteStruct();
                WriteConstructor();
                foreach (var level in Levels()) WriteMembers(level, exported, exported.Type.IsStatic);
            }
            foreach (var e in all.Values) {
                if (!e.IsOwn) continue;
                if (SymbolEqualityComparer.Default.Equals(e.Into, exported.Type)) WriteMembers(e.Type, e, true);
                if (e.Type.IsStatic) WriteExtensions(e);
            }
        }
        if (!exported.IsOwn && list.Length == 0) {
            text.Length = start;
            return null;
        }
        text.Append("    public static void Fill(ClassFiller c) {\n").Append(list).Append("    }\n}\n\n");
        if (exported.IsOwn && exported.IsStruct)
            return $"{holder}.Kind = new(\"{exported.Name}\", typeof({name}), &{holder}.Fill, &{holder}.PutBox, &{holder}.TakeBox)";
        return $"new(\"{exported.Name}\", typeof({name}), &{holder}.Fill){(exported.IsOwn ? "" : " { IsMore = true }")}";
    }

    /// <summary>The class itself, and bases that have no entry of their own.</summary>
    IEnumerable<INamedTypeSymbol> Levels() {
        for (var t = exported.Type; t != null && t.SpecialType is not (SpecialType.System_Object or SpecialType.System_ValueType); t = t.BaseType) {
            if (!SymbolEqualityComparer.Default.Equals(t, exported.Type) && all.TryGetValue(t, out var known) && known.Into == null) yield break;
            yield return t;
        }
    }

    void WriteValues() {
        foreach (var value in exported.Type.GetMembers().OfType<IFieldSymbol>())
            if (value.HasConstantValue) {
                list.Append($"        c.Constant(\"{exported.NameOf(value.Name)}\", (long){name}.{value.Name});\n");
                annotation?.Choice(exported.NameOf(value.Name), value);
            }
    }

    // ---- members

    void WriteMembers(INamedTypeSymbol type, Exported names, bool staticOnly) {
        var members = type.GetMembers()
            .Where(m => m.DeclaredAccessibility == Accessibility.Public && names.Has(m) && !IsHidden(m) && (m.IsStatic || !staticOnly)).ToList();
        foreach (var member in members) {
            string label = names.NameOf(member.Name), owner = type.ToDisplayString(Exported.Names);
            switch (member) {
                case IFieldSymbol { HasConstantValue: true } field when forms.CanBe(field.Type):
                    if (!taken.Add(label)) break;
                    list.Append($"        c.Constant(\"{label}\", {owner}.{field.Name});\n");
                    annotation?.Value(label, field, field.Type);
                    break;
                case IFieldSymbol field:
                    WriteValue(label, field, owner, field.Type, field.IsStatic, true, !field.IsReadOnly);
                    break;
                case IPropertySymbol { IsIndexer: false } property when !property.IsOverride || !IsKnownBase(property.OverriddenProperty!):
                    WriteValue(label, property, owner, property.Type, property.IsStatic,
                        IsOpen(property.GetMethod), IsOpen(property.SetMethod) && !property.SetMethod!.IsInitOnly);
                    break;
                case INamedTypeSymbol { TypeKind: TypeKind.Enum } nested when all.ContainsKey(nested) && taken.Add(label):
                    list.Append($"        c.Constant(\"{label}\", typeof({nested.ToDisplayString(Exported.Names)}));\n");
                    annotation?.Class(label, nested);
                    break;
                case IEventSymbol notice when taken.Add(label):
                    WriteEvent(label, notice, owner);
                    break;
            }
        }
        var methods = members.OfType<IMethodSymbol>()
            .Where(m => m.MethodKind is MethodKind.Ordinary && !m.IsGenericMethod && (!m.IsOverride || !IsKnownBase(m.OverriddenMethod!)));
        foreach (var group in methods.GroupBy(static m => (m.Name, m.IsStatic))) {
            string label = names.NameOf(group.Key.Name), owner = type.ToDisplayString(Exported.Names);
            if (group.Key.Name == "ToString") label = "__tostring";
            bool takesObject = names.Into != null && group.All(
                m => m.Parameters.Length > 0 && SymbolEqualityComparer.Default.Equals(m.Parameters[0].Type, exported.Type));
            WriteMethod(label, group, group.Key.IsStatic ? 0 : 1,
                (m, arguments) => $"{(m.IsStatic ? owner : "o")}.{Escape(m.Name)}({arguments})", takesObject ? 1 : -1);
        }
        var signs = type.GetMembers().OfType<IMethodSymbol>()
            .Where(static m => m.MethodKind == MethodKind.UserDefinedOperator && operators.ContainsKey(m.Name));
        foreach (var group in signs.GroupBy(static m => m.Name)) {
            var (meta, sign) = operators[group.Key];
            WriteMethod(meta, group, 0, (m, arguments) => m.Parameters.Length == 1 ? $"{sign}{arguments}" : arguments.Replace(", ", $" {sign} "));
        }
    }

    /// <summary>Extension methods of exported static classes are members of what they extend.</summary>
    void WriteExtensions(Exported holder) {
        var methods = holder.Type.GetMembers().OfType<IMethodSymbol>().Where(m =>
            m.IsExtensionMethod && !m.IsGenericMethod && m.DeclaredAccessibility == Accessibility.Public
            && holder.Has(m) && !IsHidden(m)
            && SymbolEqualityComparer.Default.Equals(m.Parameters[0].Type.OriginalDefinition, exported.Type.OriginalDefinition));
        foreach (var group in methods.GroupBy(static m => m.Name))
            WriteMethod(holder.NameOf(group.Key), group, 0,
                (m, arguments) => $"{holder.FullName}.{Escape(m.Name)}({arguments})", shown: 1, first: $"Read.Called<{name}>(s); ");
    }

    void WriteValue(string label, ISymbol symbol, string owner, ITypeSymbol type, bool isStatic, bool canRead, bool canWrite) {
        string member = symbol.Name, side = isStatic ? "Static" : "", target = isStatic ? owner : "o";
        if (!forms.CanBe(type) || !taken.Add(label)) return;
        annotation?.Value(label, symbol, type);
        if (canRead && forms.Push(type, $"{(isStatic ? owner : Owner(false))}.{Escape(member)}") is { } push) {
            string fn = "Get" + member;
            list.Append($"        c.{side}Getter(\"{label}\", &{fn});\n");
            Body(fn, $"{push} return 1;");
        }
        if (canWrite && forms.Read(type, 2) is { } read) {
            string fn = "Set" + member, after = !isStatic && exported.IsStruct ? " Write(s, 1, o);" : "";
            list.Append($"        c.{side}Setter(\"{label}\", &{fn});\n");
            string keep = canRead && exported.EndsWithScripts(symbol) && (isStatic || !exported.IsStruct && (type.TypeKind == TypeKind.Delegate || IsManager))
                ? Keep(member, isStatic ? owner : $"(({name})o)", type, isStatic) : "";
            Body(fn, $"{(isStatic ? "" : $"var o = {Owner(true)}; ")}{keep}{target}.{Escape(member)} = {read};{after} return 0;");
        }
    }

    /// <summary>What a script is about to replace comes back when it ends: functions of any object, and all that classes and managers have.</summary>
    string Keep(string member, string target, ITypeSymbol type, bool isStatic) {
        string value = $"{target}.{Escape(member)}";
        text.Append($"    static {(isStatic ? "int" : "long")} kept{member};\n");
        text.Append($"    static object Was{member}(object o) => {value};\n");
        text.Append($"    static void Back{member}(object o, object v) => {value} = ({type.ToDisplayString(Exported.Names)})v;\n");
        return $"LuaEnv.Keep(s, {(isStatic ? "" : "o, ")}ref kept{member}, &Was{member}, &Back{member}); ";
    }

    /// <summary>There is one, which outlives the scripts.</summary>
    bool IsManager {
        get {
            for (var t = exported.Type; t != null; t = t.BaseType)
                if (t.GetMembers("Instance").OfType<IPropertySymbol>().Any(i => i.IsStatic && SymbolEqualityComparer.Default.Equals(i.Type, exported.Type))) return true;
            return false;
        }
    }

    void WriteEvent(string label, IEventSymbol notice, string owner) {
        if (notice.Type is not INamedTypeSymbol type || !forms.CanBe(type)) return;
        string target = notice.IsStatic ? owner : "o", fn = "Event" + notice.Name;
        annotation?.Event(label, notice, type);
        string read = forms.Read(type.WithNullableAnnotation(NullableAnnotation.NotAnnotated), 2)!;
        list.Append($"        c.{(notice.IsStatic ? "Static" : "")}Getter(\"{label}\", &{fn});\n");
        string self = notice.IsStatic ? "" : $"var o = {Owner(false)}; ", of = notice.IsStatic ? $"typeof({owner})" : "o";
        string add = $"s => {target}.{notice.Name} += {read}", remove = $"s => {target}.{notice.Name} -= {read}";
        Body(fn, $"{self}Push.Object(s, new ScriptEvent({of}, {add}, {remove})); return 1;");
    }

    void WriteConstructor() {
        if (exported.Type.IsAbstract || exported.Type.IsStatic || exported.Type.TypeKind == TypeKind.Interface || IsComponent(exported.Type)) return;
        var all = exported.Type.InstanceConstructors.Where(c => c.DeclaredAccessibility == Accessibility.Public && !IsHidden(c)
            && !(c.Parameters.Length == 1 && SymbolEqualityComparer.Default.Equals(c.Parameters[0].Type, exported.Type)));
        WriteMethod("new", all, 1, (_, arguments) => $"new {name}({arguments})", isConstructor: true);
    }

    // ---- calls

    /// <summary>One function for all overloads. Hidden arguments stand before those of the method: the object, or the class that is made.</summary>
    void WriteMethod(
        string label, IEnumerable<IMethodSymbol> overloads, int hidden, Func<IMethodSymbol, string, string> call,
        int shown = -1, bool isConstructor = false, string first = "") {
        var usable = overloads.Where(Fits).OrderBy(Rank).ToList();
        if (usable.Count == 0 || !isConstructor && !taken.Add(label)) return;
        string fn = isConstructor ? "New" : "Call_" + label;
        var body = new StringBuilder(first);
        if (hidden == 1 && !isConstructor) body.Append($"var o = {Owner(label != "__tostring")}; ");
        if (usable.Count == 1) body.Append(Call(usable[0], hidden, call, isConstructor));
        else {
            body.Append($"int n = lua_gettop(s) - {hidden};\n");
            foreach (var m in usable) {
                int least = m.Parameters.TakeWhile(static p => !p.IsOptional && !p.IsParams).Count(static p => p.RefKind != RefKind.Out);
                var taken = m.Parameters.Where(static p => p.RefKind != RefKind.Out).ToList();
                bool isOpen = taken.Count > 0 && taken[taken.Count - 1].IsParams || label.StartsWith("__");
                body.Append($"            if (n >= {least}{(isOpen ? "" : $" && n <= {taken.Count}")}");
                for (int i = 0; i < taken.Count; i++) {
                    if (taken[i].IsParams) continue;
                    // Where another form takes fractions in place of these, 1.0 is one.
                    bool meansFraction = ValueForms.IsWhole(taken[i].Type)
                        && usable.Exists(other => IsTwin(m, other) && IsFraction(other.Parameters[taken[i].Ordinal].Type));
                    string test = meansFraction ? $"lua_isinteger(s, {hidden + i + 1}) != 0" : forms.Test(taken[i].Type, hidden + i + 1);
                    if (test != "true") body.Append(i < least ? $" && {test}" : $" && (n <= {i} || {test})");
                }
                body.Append($") {{ {Call(m, hidden, call, isConstructor)} }}\n");
            }
            body.Append($"            throw new ArgumentException(\"none of its forms takes these values: {string.Join(" or ", usable.Select(Taken))}\");");
        }
        // A struct can also be made from whatever it converts from: Colour("#ff8800").
        if (isConstructor && exported.IsStruct && !usable.Any(static m => m.Parameters.Length == 1))
            body.Insert(0, "if (lua_gettop(s) == 2 && lua_type(s, 2) != 3) { Put(s, Take(s, 2)); return 1; }\n            ");
        if (isConstructor && exported.IsStruct && exported.Fields.Count > 1 && !exported.HasFullConstructor)
            body.Insert(0, "if (lua_gettop(s) > 2) { Read.Gather(s, 2); Put(s, Take(s, 2)); return 1; }\n            ");
        bool isPlain = usable.Count == 1 && usable[0].Parameters.Count(static p => p.RefKind != RefKind.Out) > 1 && shown < 0 && !label.StartsWith("__");
        string takes = isPlain ? $", \"{Taken(usable[0])}\"" : "", kind = (shown >= 0 ? shown : hidden) == 1 ? "Method" : "Function";
        annotation?.Method(isConstructor ? "" : label, usable, kind == "Method", hidden == 0 && kind == "Method");
        list.Append(isConstructor ? $"        c.Constructor(&{fn}{takes});\n" : $"        c.{kind}(\"{label}\", &{fn}{takes});\n");
        Body(fn, body.ToString());
    }

    static bool IsFraction(ITypeSymbol type) => type.SpecialType is SpecialType.System_Single or SpecialType.System_Double;

    // Whether two forms differ in nothing but the kinds of their numbers.
    static bool IsTwin(IMethodSymbol one, IMethodSymbol other) =>
        one.Parameters.Length == other.Parameters.Length && one.Parameters.Zip(other.Parameters, static (a, b) =>
            SymbolEqualityComparer.Default.Equals(a.Type, b.Type) || ValueForms.IsWhole(a.Type) && IsFraction(b.Type)).All(static same => same);

    /// <summary>What a method takes, for whoever has called it otherwise.</summary>
    static string Taken(IMethodSymbol m) {
        var given = m.Parameters.Where(static p => p.RefKind != RefKind.Out);
        return "(" + string.Join(", ", given.Select(static p => $"{ValueForms.Wanted(p.Type)} {p.Name}")) + ")";
    }

    string Call(IMethodSymbol m, int hidden, Func<IMethodSymbol, string, string> call, bool isConstructor) {
        var before = new StringBuilder();
        var after = new StringBuilder();
        var arguments = new List<string>();
        int at = hidden, results = m.ReturnsVoid && !isConstructor ? 0 : 1;
        foreach (var p in m.Parameters) {
            string type = p.Type.ToDisplayString(Exported.Names), local = "a" + arguments.Count;
            string value = p.RefKind == RefKind.Out ? $"default({type})" : ReadArgument(p, ++at);
            if (p.RefKind is RefKind.Ref or RefKind.Out) {
                before.Append($"{type} {local} = {value}; ");
                after.Append(forms.Push(p.Type, local)).Append(' ');
                arguments.Add($"{(p.RefKind == RefKind.Ref ? "ref" : "out")} {local}");
                results++;
            } else if (IsOperator(m) || IsFilled(p)) {          // operators are joined by their sign
                before.Append($"var {local} = {value}; ");
                if (IsFilled(p)) after.Append($"Collections.GiveBack(s, {at}, {local}); ");
                arguments.Add(local);
            } else arguments.Add(value);
        }
        string code = call(m, string.Join(", ", arguments));
        bool changes = exported.IsStruct && !m.IsStatic && !isConstructor && hidden == 1 && !m.IsReadOnly && !exported.Type.IsReadOnly;
        string write = changes ? "Write(s, 1, o); " : "";
        if (results > 0 && !(m.ReturnsVoid && !isConstructor)) {
            var type = isConstructor ? exported.Type : m.ReturnType;
            if (write == "" && before.Length == 0) return $"{forms.Push(type, code)} return {results};";
            return $"{before}var v = {code}; {write}{forms.Push(type, "v")} {after}return {results};";
        }
        return $"{before}{code}; {write}{after}return {results};";
    }

    static bool IsOperator(IMethodSymbol m) => m.MethodKind == MethodKind.UserDefinedOperator;

    /// <summary>A list that the method may fill: a script that gives a table finds the content there.</summary>
    static bool IsFilled(IParameterSymbol p) => p.Type is INamedTypeSymbol { Name: "List" } || p.Type is IArrayTypeSymbol && p.Name == "into";

    string ReadArgument(IParameterSymbol p, int at) {
        if (p.IsParams && p.Type is IArrayTypeSymbol { ElementType: var element }) return $"Read.Rest<{element.ToDisplayString(Exported.Names)}>(s, {at})";
        string read = forms.Read(p.Type, at)!;
        return p.IsOptional ? $"(lua_type(s, {at}) <= 0 ? {ValueForms.Default(p)} : {read})" : read;
    }

    bool Fits(IMethodSymbol m) => !m.ReturnsByRef && !m.ReturnsByRefReadonly
        && (m.ReturnsVoid || m.MethodKind == MethodKind.Constructor || ValueForms.IsBytes(m.ReturnType) || forms.CanBe(m.ReturnType))
        && m.Parameters.All(p => forms.CanBe(p.Type) && !(p.IsParams && p.Type is not IArrayTypeSymbol));

    /// <summary>Whole numbers before fractions, then what can be made from either, anything last.</summary>
    int Rank(IMethodSymbol m) => m.Parameters.Sum(p => p.Type.SpecialType switch {
        SpecialType.System_String => 1,
        SpecialType.System_Single => 2,
        SpecialType.System_Double => 3,
        SpecialType.System_Object => 100,
        _ => p.IsParams ? 50 : forms.Struct(p.Type) != null ? 4 : 0,
    });

    void Body(string fn, string code) => text.Append($"    static int {fn}(nint s) {{ {code} }}\n");

    string Owner(bool changes) => exported.IsStruct ? "Take(s, 1)" : $"Read.{(changes ? "Self" : "Owner")}<{name}>(s)";

    // ---- structs: tables of their fields

    void WriteStruct() {
        var fields = exported.Fields;
        text.Append("    public static ScriptType Kind;\n");
        text.Append($"    public static void Put(nint s, {name} v) {{ ");
        text.Append($"lua_createtable(s, 0, {fields.Count}); Write(s, lua_gettop(s), v); Push.Kind(s, Kind); }}\n");
        text.Append($"    static void Write(nint s, int at, {name} v) {{\n");
        foreach (var f in fields)
            text.Append($"        Push.Text(s, \"{exported.NameOf(f.Name)}\"); {{ {forms.Push(f.Type, $"v.{Escape(f.Name)}")} }} lua_rawset(s, at);\n");
        text.Append($"    }}\n    public static {name} Take(nint s, int at) {{\n        lua_checkstack(s, 8);\n");
        bool IsReader(IMethodSymbol m) => m.IsStatic && m.Parameters.Length == 1 && m.Parameters[0].Type.SpecialType == SpecialType.System_String;
        if (exported.Type.GetMembers("Parse").OfType<IMethodSymbol>().Any(IsReader))
            text.Append($"        if (lua_type(s, at) == 4) return {name}.Parse(Read.Text(s, at));\n");
        foreach (var conversion in exported.Type.GetMembers("op_Implicit").OfType<IMethodSymbol>()) {
            if (!SymbolEqualityComparer.Default.Equals(conversion.ReturnType, exported.Type)) continue;
            var from = conversion.Parameters[0].Type;
            if (from.SpecialType == SpecialType.System_String) text.Append($"        if (lua_type(s, at) == 4) return ({name})Read.Text(s, at);\n");
            else if (from.SpecialType is SpecialType.System_Int32 or SpecialType.System_Single)
                text.Append($"        if (lua_type(s, at) == 3) return ({name})({from.ToDisplayString()})Read.Number(s, at);\n");
            else if (forms.Struct(from) is { } other) text.Append($"        if ({other.Holder}.Is(s, at)) return {other.Holder}.Take(s, at);\n");
        }
        text.Append($"        if (!IsTable(s, at)) throw Read.Wrong(s, at, \"a {exported.Name}\");\n        int top = lua_gettop(s) + 1;\n");
        if (!exported.HasFullConstructor) text.Append($"        var v = default({name});\n");
        text.Append("        try {\n");
        for (int i = 0; i < fields.Count; i++) {
            var f = fields[i];
            string read = forms.Read(f.Type, 0)!.Replace("(s, 0", "(s, top").Replace("d0", "d").Replace("f0", "f");
            string target = exported.HasFullConstructor ? $"v{i}" : $"v.{Escape(f.Name)}";
            if (exported.HasFullConstructor) {
                string missing = f.Parameter!.HasExplicitDefaultValue ? ValueForms.Default(f.Parameter) : $"default({f.Type.ToDisplayString(Exported.Names)})";
                text.Append($"        var {target} = {missing};");
            }
            text.Append($" if (Read.Field(s, at, \"{exported.NameOf(f.Name)}\", {i + 1})) {{ {target} = {read}; lua_settop(s, top - 1); }}\n");
        }
        string made = exported.HasFullConstructor ? $"new {name}({string.Join(", ", fields.Select(static (_, i) => "v" + i))})" : "v";
        text.Append($"        return {made};\n        }} catch (LuaArgumentException e) when (e.Index >= top) {{ ");
        text.Append($"throw e.Inside(at, \"a {exported.Name}\"); }}\n");
        text.Append($"    }}\n    public static bool Is(nint s, int at) => Read.IsOf(s, at, Kind);\n");
        text.Append($"    public static void PutBox(nint s, object v) => Put(s, ({name})v);\n");
        text.Append("    public static object TakeBox(nint s, int at) => Take(s, at);\n");
    }

    // ---- what scripts don't get

    bool IsHidden(ISymbol member) {
        if (member.Name is "Equals" or "GetHashCode" or "GetType" or "Deconstruct" or "Finalize" || member.Name.Contains("<")) return true;
        if (member.IsImplicitlyDeclared && member is not IMethodSymbol { MethodKind: MethodKind.Constructor }) return true;
        return member.GetAttributes().Any(
            static a => a.AttributeClass?.Name is "ObsoleteAttribute" or "ConditionalAttribute" or "UnmanagedCallersOnlyAttribute");
    }

    /// <summary>The overridden member is exported with its own class.</summary>
    bool IsKnownBase(ISymbol overridden) =>
        all.ContainsKey(overridden.ContainingType) || overridden.ContainingType.SpecialType == SpecialType.System_Object && !exported.IsStruct;

    static bool IsOpen(IMethodSymbol? accessor) => accessor is { DeclaredAccessibility: Accessibility.Public };

    static bool IsComponent(INamedTypeSymbol type) {
        for (var t = type; t != null; t = t.BaseType) if (t.Name == "Component" && t.ContainingNamespace.ToDisplayString() == "Engine.Scenes") return true;
        return false;
    }

    static string Escape(string name) => Microsoft.CodeAnalysis.CSharp.SyntaxFacts.GetKeywordKind(name) == Microsoft.CodeAnalysis.CSharp.SyntaxKind.None
        ? name : "@" + name;
}
