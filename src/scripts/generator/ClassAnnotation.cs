/*
 * Writes the annotation of one exported type as Lua text. The caller first reports the members
 * through Choice, Value, Class, Event and Method, which append to three buffers in the order of
 * the calls; ToString then joins them, using only the choices for an enum and the other two for a
 * class. Types are spelled by Name, which adds the marks for nil to what Plain finds, and Plain
 * prefers the name of an exported class to any general form.
 */
using System;
using System.Collections.Generic;
using System.Linq;
using System.Text;
using Microsoft.CodeAnalysis;

namespace Client.Scripts.Generator;

/// <summary>An exported class as editors of Lua files read it: its members, what they take and give, and the summaries of the code.</summary>
sealed class ClassAnnotation(Exported exported, Dictionary<INamedTypeSymbol, Exported> all, Func<ISymbol, string?> summaryOf) {
    /// <summary>
    /// The reserved words of Lua. They cannot stand as plain names, so Word, Key and Method each
    /// write them in another way.
    /// </summary>
    static readonly HashSet<string> words = [
        "and", "break", "do", "else", "elseif", "end", "false", "for", "function", "goto", "if", "in",
        "local", "nil", "not", "or", "repeat", "return", "then", "true", "until", "while"
    ];
    /// <summary>
    /// Other labels that begin with "__" have no entry here, and Method leaves them out of the
    /// text.
    /// </summary>
    static readonly Dictionary<string, string> operators = new() {
        ["__add"] = "add", ["__sub"] = "sub", ["__mul"] = "mul", ["__div"] = "div", ["__unm"] = "unm"
    };

    readonly StringBuilder head = new(), choices = new(), functions = new();

    public override string ToString() {
        var text = new StringBuilder();
        Summary(text, exported.Type);
        if (exported.Type.TypeKind == TypeKind.Enum) return text.Append($"---@enum {exported.Name}\n{exported.Name} = {{\n{choices}}}\n\n").ToString();
        // Starts at the base type, since the class would otherwise find itself as its own heir.
        string above = Above(exported.Type.BaseType) is { } heir ? ": " + heir : "";
        return text.Append($"---@class {exported.Name}{above}\n{head}{exported.Name} = {{}}\n\n{functions}").ToString();
    }

    // ---- members, as they are exported

    public void Choice(string label, IFieldSymbol value) {
        Summary(choices, value, "    ");
        choices.Append($"    {Key(label)} = {value.ConstantValue},\n");
    }

    public void Value(string label, ISymbol member, ITypeSymbol type) => Field(label, Name(type), member);

    /// <summary>
    /// The nested class must be exported itself, or the lookup throws.
    /// </summary>
    public void Class(string label, INamedTypeSymbol nested) => Field(label, all[nested].Name, nested);

    public void Event(string label, IEventSymbol notice, INamedTypeSymbol type) {
        // The listener functions are called with a colon, hence the leading self.
        string listener = $"fun(self: any, listener: {Function(type)})";
        Field(label, $"{{ add: {listener}, remove: {listener} }}", notice);
    }

    /// <summary>All forms of a method; without a label, those that make an object.</summary>
    public void Method(string label, IReadOnlyList<Form> forms) {
        if (label.StartsWith("__", StringComparison.Ordinal)) {
            foreach (var form in forms)
                if (operators.TryGetValue(label, out string? sign)) {
                    // The second parameter is the other operand, as in "add(Vector2): Vector2"; a
                    // unary operator has one parameter and gets no brackets.
                    string other = form.Method.Parameters.Length == 2 ? $"({Name(form.Method.Parameters[1].Type)})" : "";
                    head.Append($"---@operator {sign}{other}: {Name(form.Method.ReturnType)}\n");
                }
            return;
        }
        if (label == "") {
            foreach (var form in forms) head.Append($"---@overload fun({Parameters(form)}): {exported.Name}\n");
            return;
        }
        var first = forms[0].Method;
        var taken = forms[0].Given.ToList();
        // Takes the first form that has a summary, as the forms share one description.
        Summary(functions, forms.FirstOrDefault(f => summaryOf(f.Method) != null)?.Method ?? first);
        // "get(Light)" gives a Light.
        string? asked = taken.FirstOrDefault(static p => p.Type is { Name: "Type", ContainingNamespace.Name: "System" })?.Name;
        var found = (first.ReturnType as INamedTypeSymbol)?.TypeArguments.FirstOrDefault() ?? first.ReturnType;
        // Holds when a System.Type is among the parameters and the result, or its first type
        // argument, is one of these base classes. The result can then be written as T, the class
        // asked for.
        bool isGeneric = asked != null && found.Name is "Component" or "Asset" or "EngineObject";
        if (isGeneric) functions.Append("---@generic T\n");
        foreach (var p in taken)
            if (p.IsParams) functions.Append($"---@param ... {Name(((IArrayTypeSymbol)p.Type).ElementType)}\n");
            else functions.Append($"---@param {Word(p.Name)}{(p.IsOptional ? "?" : "")} {(isGeneric && p.Name == asked ? "T" : Given(p.Type))}\n");
        var results = Results(first).ToList();
        if (isGeneric) {
            bool isOne = SymbolEqualityComparer.Default.Equals(found, first.ReturnType);
            // For a result of Component? this gives "T?", for List<Component> "T[]". Index 0
            // exists, because a method that returns void has no such result type.
            results[0] = !isOne ? "T[]" : first.ReturnType.NullableAnnotation == NullableAnnotation.Annotated ? "T?" : "T";
        }
        foreach (string result in results) functions.Append($"---@return {result}\n");
        foreach (var other in forms.Skip(1)) {
            string parameters = Parameters(other);
            // An overload is written as a function type, which has no colon form, so self is
            // spelled out.
            string self = other.IsOnObject ? $"self: {exported.Name}{(parameters == "" ? "" : ", ")}" : "", gives = string.Join(", ", Results(other.Method));
            functions.Append($"---@overload fun({self}{parameters}){(gives == "" ? "" : ": " + gives)}\n");
        }
        bool isOnObject = forms[0].IsOnObject;
        string names = string.Join(", ", taken.Select(static p => p.IsParams ? "..." : Word(p.Name)));
        // "function X:end()" would not parse, so a reserved word is assigned by its key, as
        // X["end"].
        functions.Append(!words.Contains(label) ? $"function {exported.Name}{(isOnObject ? ":" : ".")}{label}({names}) end\n\n"
            : $"{exported.Name}[\"{label}\"] = function({(isOnObject ? "self" + (names == "" ? "" : ", ") : "")}{names}) end\n\n");
    }

    void Field(string label, string type, ISymbol member) =>
        head.Append($"---@field {Key(label)} {type}{(summaryOf(member) is { } summary ? " " + summary : "")}\n");

    void Summary(StringBuilder to, ISymbol of, string indent = "") {
        // Only the start gets the comment sign, so a summary has to be a single line.
        if (summaryOf(of) is { } summary) to.Append($"{indent}---{summary}\n");
    }

    // ---- types

    IEnumerable<string> Results(IMethodSymbol method) {
        if (!method.ReturnsVoid) yield return Name(method.ReturnType);
        // Ref and out parameters follow the return value as further results: a bool method with an
        // out int gives boolean, then integer.
        foreach (var p in method.Parameters) if (p.RefKind is RefKind.Ref or RefKind.Out) yield return Name(p.Type);
    }

    string Parameters(Form form) => string.Join(", ", form.Given.Select(p =>
        p.IsParams ? $"...: {Name(((IArrayTypeSymbol)p.Type).ElementType)}" : $"{Word(p.Name)}{(p.IsOptional ? "?" : "")}: {Given(p.Type)}"));

    string Function(INamedTypeSymbol type) {
        var call = type.DelegateInvokeMethod!;
        string NameOf(IParameterSymbol p, int i) {
            // Action and Func call their parameters "obj" or "arg1", which tells a reader nothing.
            // Action<int> becomes "fun(value: integer)", and Action<int, string> gets value1 and
            // value2.
            bool isNameless = p.Name is "" or "obj" || p.Name.StartsWith("arg", StringComparison.Ordinal);
            return !isNameless ? Word(p.Name) : call.Parameters.Length > 1 ? $"value{i + 1}" : "value";
        }
        string given = string.Join(", ", call.Parameters.Select((p, i) => $"{NameOf(p, i)}: {Name(p.Type)}"));
        return call.ReturnsVoid ? $"fun({given})" : $"fun({given}): {Name(call.ReturnType)}";
    }

    /// <summary>What a script may give: a choice also by its name, a colour also as a text.</summary>
    string Given(ITypeSymbol type) {
        string name = Name(type);
        if (type.TypeKind == TypeKind.Enum) return name + "|string|integer";
        // Only exported structs may also be given as a table; classes keep their plain name.
        if (type is not INamedTypeSymbol named || !all.TryGetValue(named, out var known) || !known.IsStruct) return name;
        return name + (known.IsMadeFromText ? "|string|table" : "|table");
    }

    string Name(ITypeSymbol type) {
        if (type is INamedTypeSymbol { OriginalDefinition.SpecialType: SpecialType.System_Nullable_T } nullable) return Name(nullable.TypeArguments[0]) + "?";
        string name = Plain(type);
        // "any" includes nil already.
        if (!type.IsReferenceType || type.NullableAnnotation != NullableAnnotation.Annotated || name == "any") return name;
        // Without the brackets the question mark would belong to the function's return type.
        return name.StartsWith("fun(", StringComparison.Ordinal) ? $"({name})?" : name + "?";
    }

    string Plain(ITypeSymbol type) {
        switch (type.SpecialType) {
            case SpecialType.System_Boolean: return "boolean";
            case SpecialType.System_String: return "string";
            case SpecialType.System_Object: return "any";
            case SpecialType.System_Single or SpecialType.System_Double or SpecialType.System_Decimal: return "number";
            // Relies on the order of Roslyn's SpecialType, where char and the integer types from
            // sbyte to ulong lie side by side.
            case >= SpecialType.System_Char and <= SpecialType.System_UInt64: return "integer";
        }
        if (type is IArrayTypeSymbol array) return array.ElementType.SpecialType == SpecialType.System_Byte ? "string" : List(array.ElementType);
        if (type is not INamedTypeSymbol named) return "any";
        // Must come before the general cases: an exported enum keeps its name here, while any
        // other becomes "integer". A class that is not exported gets the name of its nearest
        // exported base.
        if (Above(named) is { } known) return known;
        if (named.TypeKind == TypeKind.Enum) return "integer";
        if (named.TypeKind == TypeKind.Delegate) return Function(named);
        string space = named.ContainingNamespace.ToDisplayString();
        if (space == "System.Numerics") return named.Name;
        if (space == "System" && named.Name == "Type") return "table|string";
        if (ValueForms.IsBytes(type)) return "string";
        if (space != "System.Collections.Generic") return "any";
        // Every type of this namespace with one argument counts as a list, and those with two as a
        // table from key to value.
        if (named.TypeArguments.Length == 1) return List(named.TypeArguments[0]);
        return named.TypeArguments.Length == 2 ? $"table<{Name(named.TypeArguments[0])}, {Name(named.TypeArguments[1])}>" : "any";
    }

    /// <summary>
    /// Brackets keep the suffix on the whole element: a list of int? is "(integer?)[]".
    /// </summary>
    string List(ITypeSymbol element) => Name(element) is var name && name.Any(static c => c is '|' or '?' or '(') ? $"({name})[]" : name + "[]";

    /// <summary>The nearest class that scripts know.</summary>
    string? Above(INamedTypeSymbol? type) {
        // Holders whose methods are put into another class are passed over.
        for (var t = type; t != null; t = t.BaseType) if (all.TryGetValue(t, out var known) && known.Into == null) return known.Name;
        return null;
    }

    /// <summary>
    /// A parameter called "end" is written "end_".
    /// </summary>
    static string Word(string name) => words.Contains(name) ? name + "_" : name;

    static string Key(string label) => words.Contains(label) ? $"[\"{label}\"]" : label;
}
