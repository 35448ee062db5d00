/*
 * Turns C# types into snippets of C# source that move values over a Lua stack called s. Read, Push
 * and Test each go through the kinds of type in turn, and the first match decides, so narrow cases
 * such as nullables, time spans and tuples must stand before the general ones for value types and
 * objects. WhyNot decides what scripts can have at all; Read and Push ask it through CanBe and
 * return null where it gives a reason. What Read accepts and what Test recognises have to change
 * together, or an overload is chosen whose arguments can't be read.
 */
using System.Collections.Generic;
using System.Linq;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.CSharp;

namespace Client.Scripts.Generator;

/// <summary>How a value of each type is read from the stack, put there, and recognised among overloads. None: scripts can't have it.</summary>
sealed class ValueForms(Dictionary<INamedTypeSymbol, Exported> exported) {
    /// <summary>An expression with the value at a place of the stack. Texts and lists that are left out are empty, unless they are needed.</summary>
    public string? Read(ITypeSymbol type, int index, bool isStrict = false) {
        // The arguments shared by most readers, put straight after a method's name: index 2 gives
        // "Read.Number(s, 2)".
        string at = $"(s, {index})", name = type.ToDisplayString(Exported.Names);
        // Types from code without nullable annotations are neither annotated nor not annotated;
        // they count as not needed, so nil stays null for them.
        bool needed = type.NullableAnnotation == NullableAnnotation.NotAnnotated;
        if (!CanBe(type)) return null;
        // lua_type gives 0 for nil and -1 for a place past the top, so "<= 0" covers both a nil
        // and a left-out argument. The cast gives the null branch a type to convert to.
        if (Inner(type) is { } inner) return $"(lua_type(s, {index}) <= 0 ? null : ({name})({Read(inner, index)}))";
        switch (type.SpecialType) {
            case SpecialType.System_Boolean: return "Read.Bool" + at;
            case SpecialType.System_Single or SpecialType.System_Double or SpecialType.System_Decimal: return $"({name})Read.Number{at}";
            // A needed text that is nil throws when strict and is "" otherwise; one that isn't
            // needed stays null.
            case SpecialType.System_String: return !needed ? "Read.Text" + at : isStrict
                ? $"(Read.Text{at} ?? throw Read.Wrong(s, {index}, \"a text\"))" : $"(Read.Text{at} ?? \"\")";
            case SpecialType.System_Object: return "Read.Any" + at;
        }
        if (IsSpan(type)) return $"TimeSpan.FromSeconds(Read.Number{at})";
        // Tuples can be pushed but not read. This must come before the value types below, which
        // would otherwise read one as a boxed struct.
        if (type.IsTupleType) return null;
        // An int becomes "(int)Read.Integer(s, 2, 32)"; long and ulong have no narrower width to
        // pass on and use the form without one.
        if (IsWhole(type)) return Bits(type) is { } bits ? $"({name})Read.Integer(s, {index}, {bits})" : $"({name})Read.Integer{at}";
        if (type.TypeKind == TypeKind.Enum) return $"Read.Enum<{name}>{at}";
        if (Vector(type) is { } vector) return $"Read.{vector}{at}";
        if (name == "global::System.Type") return needed ? "Read.Class" + at : $"(lua_type(s, {index}) <= 0 ? null : Read.Class{at})";
        if (name == "byte[]") return needed ? $"(Read.Bytes{at} ?? [])" : "Read.Bytes" + at;
        // The lambda picks the method that the delegate will run: one that takes an int and
        // returns a bool gives "f.Ask<int, bool>", one without values or result just "f.Run".
        if (type is INamedTypeSymbol { TypeKind: TypeKind.Delegate } call) {
            string types = Generic(call.DelegateInvokeMethod!), form = call.DelegateInvokeMethod!.ReturnsVoid ? "Run" : "Ask";
            return $"Read.{(needed ? "Needed" : "")}Callback<{name}>(s, {index}, static f => f.{form}{types})";
        }
        if (type.IsValueType) return Struct(type) is { } known ? $"{known.Holder}.Take{at}" : $"Read.Boxed<{name}>{at}";
        // Only lists and dictionaries have an empty form to fall back on; other needed objects,
        // and all of them when strict, go through Read.Needed.
        if (needed && !isStrict && NoneOf(type) is { } none) return $"(Read.Object<{name}>{at} ?? {none})";
        return needed ? $"Read.Needed<{name}>{at}" : $"Read.Object<{name}>{at}";
    }

    /// <summary>What nil means for a list that must be there: an empty one.</summary>
    static string? NoneOf(ITypeSymbol type) {
        if (type.TypeKind == TypeKind.Array) return "[]";
        if (type is not INamedTypeSymbol named || type.ContainingNamespace.ToDisplayString() != "System.Collections.Generic") return null;
        // "[]" is a collection expression, so the compiler builds whatever the target type asks
        // for.
        if (named.TypeArguments.Length == 1) return "[]";
        string types = string.Join(", ", named.TypeArguments.Select(static t => t.ToDisplayString(Exported.Names)));
        // The ending matches IDictionary and IReadOnlyDictionary as well, which a plain Dictionary
        // satisfies. Others with several type arguments, such as KeyValuePair, have no empty form.
        return type.Name.EndsWith("Dictionary") ? $"new System.Collections.Generic.Dictionary<{types}>()" : null;
    }

    /// <summary>A statement that puts the value of an expression on the stack.</summary>
    public string? Push(ITypeSymbol type, string value) {
        // Stands before CanBe because a span is a ref-like type, which WhyNot refuses. That makes
        // bytes in this form something to push, not to read.
        if (IsBytes(type)) return $"Push.Bytes(s, {value});";
        if (!CanBe(type)) return null;
        // The pattern evaluates the expression once and unwraps it, so the inner statement works
        // on "given" and not on the nullable.
        if (Inner(type) is { } inner) return $"if ({value} is {{ }} given) {{ {Push(inner, "given")} }} else lua_pushnil(s);";
        switch (type.SpecialType) {
            case SpecialType.System_Boolean: return $"lua_pushboolean(s, {value} ? 1 : 0);";
            case SpecialType.System_Single or SpecialType.System_Double or SpecialType.System_Decimal: return $"lua_pushnumber(s, (double)({value}));";
            case SpecialType.System_String: return $"Push.Text(s, {value});";
        }
        if (IsSpan(type)) return $"lua_pushnumber(s, ({value}).TotalSeconds);";
        // A tuple becomes a table with its element names as keys. The expression is kept in "t" so
        // that it runs once, and the braces keep that name local. lua_rawset takes the key and
        // value from the top and expects the table at -3, so each inner push must leave exactly
        // one value.
        if (type is INamedTypeSymbol { IsTupleType: true } tuple)
            return $"{{ var t = {value}; lua_createtable(s, 0, {tuple.TupleElements.Length}); "
                + string.Concat(tuple.TupleElements.Select(e => $"Push.Text(s, \"{e.Name}\"); {Push(e.Type, "t." + e.Name)} lua_rawset(s, -3); ")) + "}";
        if (IsWhole(type) || type.TypeKind == TypeKind.Enum) return $"lua_pushinteger(s, (long)({value}));";
        if (Vector(type) is { } vector) return $"Push.{vector}(s, {value});";
        if (type.IsValueType) return Struct(type) is { } known ? $"{known.Holder}.Put(s, {value});" : $"Push.Any(s, {value});";
        return type.SpecialType == SpecialType.System_Object || type.TypeKind == TypeKind.Array ? $"Push.Any(s, {value});" : $"Push.Object(s, {value});";
    }

    /// <summary>A condition that tells this overload from the others. A number counts as a text where none of them takes numbers.</summary>
    public string Test(ITypeSymbol type, int index, bool isStrict, bool othersTakeNumbers) {
        // The numbers compared below are Lua's type codes: 1 boolean, 3 number, 4 string, 5 table,
        // 6 function.
        string name = type.ToDisplayString(Exported.Names);
        if (Inner(type) is { } inner) return $"(lua_type(s, {index}) <= 0 || {Test(inner, index, isStrict, othersTakeNumbers)})";
        // Mirrors Read: nil fits where it may stay null, and, when not strict, also where Read
        // puts an empty text or list in its place.
        bool canBeNone = type.IsReferenceType && type.NullableAnnotation != NullableAnnotation.NotAnnotated
            || !isStrict && (type.SpecialType == SpecialType.System_String || NoneOf(type) != null);
        string none = canBeNone ? $"lua_type(s, {index}) <= 0 || " : "";
        if (type.SpecialType == SpecialType.System_Boolean) return $"lua_type(s, {index}) == 1";
        // If another overload takes numbers, 5 must go to that one, so only a real string passes
        // here. Otherwise Lua's habit of using numbers as text is kept.
        if (type.SpecialType == SpecialType.System_String) return $"({none}lua_type(s, {index}) {(othersTakeNumbers ? "== 4" : "is 3 or 4")})";
        if (type.SpecialType == SpecialType.System_Object) return "true";
        if (IsWhole(type)) return $"Read.IsWhole(s, {index})";
        if (IsSpan(type) || type.SpecialType is SpecialType.System_Single or SpecialType.System_Double or SpecialType.System_Decimal)
            return $"lua_type(s, {index}) == 3";
        if (type.TypeKind == TypeKind.Enum) return $"lua_type(s, {index}) is 3 or 4";
        // The name may carry a "?" for nullability, which has no bearing on which of the two it
        // is.
        if (name.TrimEnd('?') is "global::Client.Scripts.LuaTable" or "global::Client.Scripts.LuaFunction")
            return $"({none}lua_type(s, {index}) == {(type.Name == "LuaTable" ? 5 : 6)})";
        if (type.TypeKind == TypeKind.Delegate) return $"({none}lua_type(s, {index}) == 6)";
        if (name == "global::System.Type") return $"lua_type(s, {index}) is 4 or 5";
        if (name == "byte[]") return $"({none}lua_type(s, {index}) == 4)";
        if (Vector(type) != null) return $"Read.IsVector(s, {index}, Slot.{Vector(type)})";
        // A struct without a holder is recognised by the object found at that place. One that can
        // be made from text also accepts a string.
        if (type.IsValueType) return Struct(type) is not { } known ? $"ObjectTranslator.At(s, {index}) is {name}"
            : known.IsMadeFromText ? $"(lua_type(s, {index}) == 4 || {known.Holder}.Is(s, {index}))" : $"{known.Holder}.Is(s, {index})";
        // Anything that can be enumerated may also be given as a plain table, so two overloads
        // that both take lists can't be told apart by a table.
        return type.AllInterfaces.Any(static i => i.SpecialType == SpecialType.System_Collections_IEnumerable)
            ? $"({none}lua_type(s, {index}) == 5 || ObjectTranslator.At(s, {index}) is {name})" : $"({none}ObjectTranslator.At(s, {index}) is {name})";
    }

    /// <summary>
    /// Object counts too, since it accepts a number like anything else.
    /// </summary>
    public static bool TakesNumbers(ITypeSymbol type) => Inner(type) is { } inner ? TakesNumbers(inner)
        : IsWhole(type) || IsSpan(type) || type.TypeKind == TypeKind.Enum
            || type.SpecialType is SpecialType.System_Single or SpecialType.System_Double or SpecialType.System_Decimal or SpecialType.System_Object;

    public bool CanBe(ITypeSymbol type) => WhyNot(type) == null;

    /// <summary>Why scripts can't have a value of a type, or none.</summary>
    public string? WhyNot(ITypeSymbol type) {
        if (type.TypeKind == TypeKind.TypeParameter) return "is for any type";
        if (type.TypeKind is TypeKind.Pointer or TypeKind.FunctionPointer or TypeKind.Error || type.IsRefLikeType) return $"needs a {type.Name}";
        // An address that a script makes up, or gives back twice, would end the process.
        if (type.SpecialType is SpecialType.System_IntPtr or SpecialType.System_UIntPtr || type.IsValueType
            && type.GetMembers().OfType<IFieldSymbol>()
                .Any(static f => !f.IsStatic && f.Type.SpecialType == SpecialType.System_IntPtr)) return "needs an address";
        // Arrays have no accessibility of their own, so they pass here and are judged by their
        // element below.
        if (type.IsStatic || type.DeclaredAccessibility is Accessibility.Private or Accessibility.Internal) return $"needs {type.Name}, which is not public";
        if (type is IArrayTypeSymbol { ElementType: var element }) return WhyNot(element);
        if (type is not INamedTypeSymbol named) return null;
        // A generic type is only as usable as its arguments: a list of a type that is refused
        // gives that type's reason.
        if (named.TypeArguments.Select(WhyNot).FirstOrDefault(static why => why != null) is { } inner) return inner;
        if (named.DelegateInvokeMethod is not { } call) return null;
        // The result isn't counted: six parameters and a return value still pass, seven parameters
        // don't.
        if (call.Parameters.Length > MostArguments) return $"has a callback with more than {MostArguments} values";
        if (call.ReturnsByRef || call.Parameters.Any(static p => p.RefKind != RefKind.None)) return "has a callback that passes references";
        return call.Parameters.Select(static p => p.Type).Append(call.ReturnType).Where(static t => t.SpecialType != SpecialType.System_Void)
            .Select(WhyNot).FirstOrDefault(static why => why != null);
    }

    /// <summary>As many as the calls into scripts have forms for.</summary>
    const int MostArguments = 6;

    /// <summary>A type whose values scripts know nothing of but their text, or none.</summary>
    public ITypeSymbol? Unknown(ITypeSymbol type) {
        if (type is IArrayTypeSymbol { ElementType: var element }) return Unknown(element);
        // Built-in types and enums have forms of their own. A nullable isn't caught here, as the
        // special type belongs to its definition; the last line unwraps it.
        if (type is not INamedTypeSymbol named || type.SpecialType != SpecialType.None || type.TypeKind == TypeKind.Enum) return null;
        if (Vector(type) != null || IsSpan(type) || named.IsTupleType || IsBytes(type) || type.Name is "Type" or "Exception" or "LuaTable" or "LuaFunction")
            return null;
        if (named.DelegateInvokeMethod is { } call)
            return call.Parameters.Select(static p => p.Type).Append(call.ReturnType).Select(Unknown).FirstOrDefault(static t => t != null);
        // An exported base class is enough for scripts to know the value, but an entry counts only
        // while its Into is null.
        for (var t = named; t != null; t = t.BaseType) if (exported.TryGetValue(t, out var known) && known.Into == null) return null;
        // An interface is known once some exported type implements it.
        if (type.TypeKind == TypeKind.Interface && exported.Keys.Any(e => e.AllInterfaces.Contains(type, SymbolEqualityComparer.Default))) return null;
        // Lists are judged by what they hold, so one without type arguments gives null.
        if (type.AllInterfaces.Any(static i => i.SpecialType == SpecialType.System_Collections_IEnumerable) || type.Name == "IEnumerable")
            return named.TypeArguments.Select(Unknown).FirstOrDefault(static t => t != null);
        return Inner(type) is { } inner ? Unknown(inner) : named;
    }

    /// <summary>Bytes that a method lets scripts see arrive as a text, with no array in between.</summary>
    public static bool IsBytes(ITypeSymbol type) => type is INamedTypeSymbol { Name: "ReadOnlySpan", TypeArguments.Length: 1 } span
        && span.TypeArguments[0].SpecialType == SpecialType.System_Byte;

    /// <summary>
    /// Null both for types that aren't exported and for exported ones that aren't structs; callers
    /// then use the general boxed forms.
    /// </summary>
    public Exported? Struct(ITypeSymbol type) =>
        type is INamedTypeSymbol named && exported.TryGetValue(named, out var known) && known.IsStruct ? known : null;

    /// <summary>A type as a script's author would call it.</summary>
    public static string Wanted(ITypeSymbol type) => Inner(type) is { } inner ? Wanted(inner) : type.SpecialType switch {
        SpecialType.System_String => "text",
        SpecialType.System_Boolean => "boolean",
        SpecialType.System_Object => "any",
        >= SpecialType.System_Char and <= SpecialType.System_Double => "number",
        _ => type.TypeKind == TypeKind.Delegate ? "function" : type.TypeKind == TypeKind.Array ? "table" : type.Name
    };

    /// <summary>A default value as code.</summary>
    public static string Default(IParameterSymbol parameter) {
        // Call it only for a parameter that has a default, as Roslyn throws on asking for the
        // value otherwise.
        string type = parameter.Type.ToDisplayString(Exported.Names);
        // These have no literal. Both comparisons are false for NaN, which leaves it as the last
        // case.
        if (parameter.ExplicitDefaultValue is float f && (float.IsInfinity(f) || float.IsNaN(f)))
            return f > 0 ? "float.PositiveInfinity" : f < 0 ? "float.NegativeInfinity" : "float.NaN";
        if (parameter.ExplicitDefaultValue is not { } value) return $"default({type})";
        // An enum's default arrives as its underlying number, so the cast restores the type. The
        // second brackets are needed for negatives: "(Mode)-1" would be read as a subtraction.
        return $"({type})({SymbolDisplay.FormatPrimitive(value, true, false)}{Suffix(value)})";
    }

    static string Suffix(object value) => value switch { float => "f", double => "d", long => "L", ulong => "UL", uint => "u", _ => "" };

    /// <summary>
    /// The result's type goes last, and void is left out because it can't be a type argument.
    /// </summary>
    static string Generic(IMethodSymbol call) {
        var types = call.Parameters.Select(static p => p.Type).ToList();
        if (!call.ReturnsVoid) types.Add(call.ReturnType);
        return types.Count == 0 ? "" : $"<{string.Join(", ", types.Select(static t => t.ToDisplayString(Exported.Names)))}>";
    }

    /// <summary>
    /// Only Nullable&lt;T&gt; is unwrapped; a nullable reference such as string? gives null here
    /// and is told by its annotation.
    /// </summary>
    static ITypeSymbol? Inner(ITypeSymbol type) =>
        type is INamedTypeSymbol { OriginalDefinition.SpecialType: SpecialType.System_Nullable_T } named ? named.TypeArguments[0] : null;

    /// <summary>
    /// Relies on the order of Roslyn's enum, where char and the integers from sbyte to ulong stand
    /// together. A char is therefore a number to scripts.
    /// </summary>
    public static bool IsWhole(ITypeSymbol type) => type.SpecialType is >= SpecialType.System_Char and <= SpecialType.System_UInt64;

    /// <summary>A time is so many seconds to scripts.</summary>
    static bool IsSpan(ITypeSymbol type) => type is { Name: "TimeSpan", ContainingNamespace.Name: "System" };

    static int? Bits(ITypeSymbol type) => type.SpecialType switch {
        SpecialType.System_Byte or SpecialType.System_SByte => 8,
        SpecialType.System_Int16 or SpecialType.System_UInt16 or SpecialType.System_Char => 16,
        SpecialType.System_Int32 or SpecialType.System_UInt32 => 32,
        _ => null
    };

    /// <summary>
    /// The name returned also serves as a member name in the snippets, as in Read.Vector3,
    /// Push.Vector3 and Slot.Vector3.
    /// </summary>
    static string? Vector(ITypeSymbol type) =>
        type.ContainingNamespace?.ToDisplayString() == "System.Numerics" && type.Name is "Vector2" or "Vector3" or "Vector4" or "Quaternion" ? type.Name : null;
}
