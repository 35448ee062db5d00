/*
 * Indexes the public ordinary methods of exported static classes by the type they add to, so that
 * To can answer for one type. The constructor fills the index once, from the type that an
 * extension method extends and from the class named by the holder's Into.
 */
using System.Collections.Generic;
using System.Linq;
using Microsoft.CodeAnalysis;

namespace Client.Scripts.Generator;

/// <summary>What exported classes add to others: those that a list puts into a class, and extension methods.</summary>
sealed class Additions {
    readonly Dictionary<ISymbol, List<(Exported Holder, IMethodSymbol Method, bool TakesObject)>> found = new(SymbolEqualityComparer.Default);

    public Additions(Dictionary<INamedTypeSymbol, Exported> all) {
        All = all;
        foreach (var holder in all.Values.Where(static e => e.Type.IsStatic))
            foreach (var m in holder.Type.GetMembers().OfType<IMethodSymbol>()) {
                if (m.MethodKind != MethodKind.Ordinary || m.DeclaredAccessibility != Accessibility.Public || Offer.IsOfAll(m)) continue;
                var first = m.Parameters.FirstOrDefault()?.Type.OriginalDefinition;
                if (m.IsExtensionMethod) Add(first!, holder, m, true);
                // The object is passed along only if the first parameter is exactly the class that
                // the method is put into.
                if (holder.Into is { } into) Add(into.OriginalDefinition, holder, m, SymbolEqualityComparer.Default.Equals(first, into.OriginalDefinition));
            }
    }

    public Dictionary<INamedTypeSymbol, Exported> All { get; }

    /// <summary>
    /// Looks up the original definition, so List&lt;int&gt; finds what was added to List&lt;T&gt;.
    /// Base types are not searched.
    /// </summary>
    public IEnumerable<(Exported Holder, IMethodSymbol Method, bool TakesObject)> To(INamedTypeSymbol type) =>
        found.TryGetValue(type.OriginalDefinition, out var more) ? more : [];

    void Add(ISymbol to, Exported holder, IMethodSymbol method, bool takesObject) {
        if (!found.TryGetValue(to, out var more)) found[to] = more = [];
        more.Add((holder, method, takesObject));
    }
}
