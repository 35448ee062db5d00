using System.Collections.Generic;
using System.Linq;
using Microsoft.CodeAnalysis;

namespace Client.Scripts.Generator;

/// <summary>One class of a list, of this assembly or, without a list, of one below.</summary>
sealed class Exported(INamedTypeSymbol type, string name, INamedTypeSymbol? into, INamedTypeSymbol? list) {
    public static readonly SymbolDisplayFormat Names = SymbolDisplayFormat.FullyQualifiedFormat;

    /// <summary>A class of the engine layer: whoever names nothing to it has made a mistake, and is told so.</summary>
    public bool IsEngine { get; } = (into ?? type).ContainingNamespace.ToDisplayString() is var space && (space == "Engine" || space.StartsWith("Engine."));

    public INamedTypeSymbol Type => type;
    public string Name => name;
    public string FullName { get; } = type.ToDisplayString(Names);
    /// <summary>The generated class with its functions.</summary>
    public string Holder { get; } = "Script_" + type.ToDisplayString().Replace('.', '_').Replace('<', '_').Replace('>', '_').Replace(',', '_').Replace(" ", "");
    /// <summary>Another class that gets the members of this one as its own.</summary>
    public INamedTypeSymbol? Into => into;
    public INamedTypeSymbol? List => list;
    public bool IsOwn => list != null;

    public bool IsStruct => type.TypeKind == TypeKind.Struct;

    /// <summary>Members of the engine layer begin with a small letter.</summary>
    public string NameOf(string member) => IsEngine ? char.ToLowerInvariant(member[0]) + member.Substring(1) : member;

    /// <summary>
    /// What makes up a struct, by which it travels as a table: the parameters of the constructor that takes all of it,
    /// else its public fields.
    /// </summary>
    public IReadOnlyList<Field> Fields => fields ??= FindFields();
    List<Field>? fields;

    /// <summary>A text can stand for it, as "#ff0000" for a colour.</summary>
    public bool IsMadeFromText => type.GetMembers().OfType<IMethodSymbol>().Any(
        m => m.IsStatic && m.Name is "op_Implicit" or "Parse" && m.Parameters.Length == 1
        && m.Parameters[0].Type.SpecialType == SpecialType.System_String && SymbolEqualityComparer.Default.Equals(m.ReturnType, type));

    /// <summary>The constructor that takes all fields in their order.</summary>
    public bool HasFullConstructor { get; private set; }

    List<Field> FindFields() {
        var values = type.GetMembers().Where(static m =>
            !m.IsStatic && m.DeclaredAccessibility == Accessibility.Public && m is IFieldSymbol or IPropertySymbol { IsIndexer: false }).ToList();
        var plain = values.OfType<IFieldSymbol>().Select(static f => new Field(f.Name, f.Type, null)).ToList();
        var constructors = type.InstanceConstructors.Where(static c => c.DeclaredAccessibility == Accessibility.Public);
        foreach (var constructor in constructors.OrderByDescending(static c => c.Parameters.Length)) {
            var full = constructor.Parameters.Select(p =>
                values.Find(v => string.Equals(v.Name, p.Name, System.StringComparison.OrdinalIgnoreCase)) is { } v
                    ? new Field(v.Name, p.Type, p) : null).ToList();
            if (full.Count == 0 || full.Count < plain.Count || full.Contains(null)) continue;
            HasFullConstructor = true;
            return full!;
        }
        return plain;
    }

    public sealed class Field(string name, ITypeSymbol type, IParameterSymbol? parameter) {
        public string Name => name;
        public ITypeSymbol Type => type;
        public IParameterSymbol? Parameter => parameter;
    }
}
