/*
 * Collects the withheld members from attributes on one type of the compilation into a set of
 * "Class.Member" names, which Has looks up and LeftOf searches for entries that match nothing. If
 * that type is missing, the set stays empty and nothing is withheld.
 */
using System.Collections.Generic;
using System.Linq;
using Microsoft.CodeAnalysis;

namespace Client.Scripts.Generator;

/// <summary>The one list of what scripts don't get of exported classes.</summary>
sealed class WithheldList {
    const string list = "Client.Scripts.Withheld", attributeName = "WithholdAttribute";

    readonly HashSet<string> names = [];

    public WithheldList(Compilation compilation) {
        foreach (var attribute in compilation.GetTypeByMetadataName(list)?.GetAttributes() ?? [])
            if (attribute.AttributeClass?.Name == attributeName && attribute.ConstructorArguments.Length == 2)
                foreach (var entry in attribute.ConstructorArguments[1].Values) {
                    // "Player: Name Health" gives "Player.Name" and "Player.Health".
                    string[] parts = ((string)entry.Value!).Split(' ');
                    foreach (string member in parts.Skip(1)) names.Add(parts[0].TrimEnd(':') + "." + member);
                }
    }

    public bool Has(ISymbol member) => names.Count > 0 && names.Contains(NameOf(member));

    /// <summary>Entries for members that a class doesn't have.</summary>
    public IEnumerable<string> LeftOf(INamedTypeSymbol type) =>
        names.Where(n => n.StartsWith(type.Name + ".") && type.GetMembers(n.Substring(type.Name.Length + 1)).IsEmpty);

    /// <summary>
    /// Uses the simple class name, so classes of the same name in different namespaces share their
    /// entries.
    /// </summary>
    public static string NameOf(ISymbol member) => $"{member.ContainingType.Name}.{member.Name}";
}
