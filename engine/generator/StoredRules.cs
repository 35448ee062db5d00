/*
 * Decides from symbols alone which members go into content files, and whether they can. MembersOf
 * picks them and settles their names; Fault takes one such result and gives the first reason
 * against it, leaving the type itself to Fits. Engine types and the mark are recognised by full
 * name as text, so renaming or moving one of them means changing the strings here too.
 */
using Microsoft.CodeAnalysis;

namespace Engine.Generator;

/// <summary>What counts as a stored member, and which types content files can hold: the same as at run time.</summary>
static class StoredRules {
    const string Mark = "Engine.StoredAttribute";

    static readonly HashSet<string> plain = [
        "System.Numerics.Vector2", "System.Numerics.Vector3", "System.Numerics.Vector4", "System.Numerics.Quaternion",
        "Engine.Maths.Vector2Int", "Engine.Maths.Colour", "Engine.Maths.Colour32", "Engine.Maths.Rect", "Engine.Maths.RectInt", "Engine.Maths.Bounds",
        "Engine.LayerMask"
    ];

    public static AttributeData? MarkOf(ISymbol symbol) => symbol.GetAttributes().FirstOrDefault(static a => a.AttributeClass?.ToDisplayString() == Mark);

    /// <summary>The stored members that a class declares itself, with their names in content files.</summary>
    public static IEnumerable<(ISymbol Member, ITypeSymbol Type, string Name)> MembersOf(INamedTypeSymbol type) {
        // A mark on the class, or on one above it, takes in public fields that have none
        // themselves.
        bool isRecord = IsMarked(type);
        foreach (var member in type.GetMembers()) {
            // Leaves out what the compiler adds, such as the field behind an automatic property.
            if (member.IsImplicitlyDeclared || member is not (IFieldSymbol or IPropertySymbol)) continue;
            var mark = MarkOf(member);
            // Properties need a mark of their own. Marked static members get through, so that
            // Fault can report them.
            if (mark == null && !(isRecord && member is IFieldSymbol { DeclaredAccessibility: Accessibility.Public, IsStatic: false, IsConst: false }))
                continue;
            // A string given to the mark wins; otherwise just the first letter changes: MaxSpeed
            // becomes maxSpeed.
            string name = mark?.ConstructorArguments.FirstOrDefault().Value as string ?? char.ToLowerInvariant(member.Name[0]) + member.Name.Substring(1);
            yield return (member, member is IFieldSymbol field ? field.Type : ((IPropertySymbol)member).Type, name);
        }
    }

    /// <summary>Why a member can't be stored; none when it can.</summary>
    public static string? Fault(ISymbol member, ITypeSymbol type, string name) =>
        member.IsStatic ? "it belongs to no object"
        : member is IPropertySymbol { GetMethod: null } ? "it can't be read"
        : member is IPropertySymbol && member.ContainingType.IsValueType ? "a struct stores fields only"
        : name is "type" or "enabled" && IsComponent(member.ContainingType) ? $"\"{name}\" says something else of each component; give it another name"
        : !Fits(type) ? $"content files have no form for {type.ToDisplayString(SymbolDisplayFormat.MinimallyQualifiedFormat)}"
        : null;

    /// <summary>Values that are copied by setting them.</summary>
    public static bool IsPlain(ITypeSymbol type) =>
        type.TypeKind == TypeKind.Enum || plain.Contains(NameOf(type)) ||
        type.SpecialType is >= SpecialType.System_SByte and <= SpecialType.System_UInt64
            or SpecialType.System_Boolean or SpecialType.System_Single or SpecialType.System_Double or SpecialType.System_String;

    static bool Fits(ITypeSymbol type) {
        // A type parameter isn't known yet, and an unresolved type is a compile error already, so
        // neither is reported here.
        if (type is ITypeParameterSymbol or IErrorTypeSymbol) return true;
        // int[][] fits, since both steps have rank 1; int[,] does not.
        if (type is IArrayTypeSymbol array) return array.Rank == 1 && Fits(array.ElementType);
        if (IsPlain(type)) return true;
        if (type is not INamedTypeSymbol named || type.TypeKind is not (TypeKind.Class or TypeKind.Struct)) return false;
        // Compares the open form, so that one text serves lists of any element; the arguments are
        // judged separately.
        switch (NameOf(named.ConstructedFrom)) {
            case "System.Collections.Generic.List<T>": return Fits(named.TypeArguments[0]);
            case "Engine.Maths.Curve" or "Engine.Maths.Gradient": return true;
            case "System.Collections.Generic.Dictionary<TKey, TValue>":
                return named.TypeArguments[0].SpecialType == SpecialType.System_String && Fits(named.TypeArguments[1]);
        }
        // Other classes and structs need a mark on themselves, a base or a member, or EngineObject
        // among their bases. Their members' types are not followed, so a class that contains
        // itself ends here too. char and decimal, which IsPlain leaves out, find no mark and are
        // refused.
        for (var t = named; t != null; t = t.BaseType)
            if (NameOf(t) == "Engine.EngineObject" || MarkOf(t) != null || t.GetMembers().Any(static m => MarkOf(m) != null)) return true;
        return false;
    }

    /// <summary>
    /// Without this, a member declared as Curve? would give another text than Curve and match no
    /// name.
    /// </summary>
    static readonly SymbolDisplayFormat withoutMarks =
        SymbolDisplayFormat.CSharpErrorMessageFormat.RemoveMiscellaneousOptions(SymbolDisplayMiscellaneousOptions.IncludeNullableReferenceTypeModifier);

    static string NameOf(ITypeSymbol type) => type.ToDisplayString(withoutMarks);

    /// <summary>
    /// Begins at the base, so Component itself does not count.
    /// </summary>
    static bool IsComponent(INamedTypeSymbol type) {
        for (var t = type.BaseType; t != null; t = t.BaseType) if (NameOf(t) == "Engine.Scenes.Component") return true;
        return false;
    }

    static bool IsMarked(INamedTypeSymbol type) {
        for (var t = type; t != null; t = t.BaseType) if (MarkOf(t) != null) return true;
        return false;
    }
}
