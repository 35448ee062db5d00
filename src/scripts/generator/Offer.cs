/*
 * Sorts the members of one class into Values, Methods and Faults, which Find fills. Levels picks
 * the classes whose members count, Open sifts those members, and ValuesOf and MethodsOf turn the
 * rest into labels and call forms, noting in Faults what can't be handed to scripts. Add joins
 * forms under a label and turns away those whose label a value holds or that match a form already
 * there, so the order in which Find visits things decides what wins. The later steps read the
 * lists that the earlier ones left, so their order matters too.
 */
using System;
using System.Collections.Generic;
using System.Linq;
using Microsoft.CodeAnalysis;

namespace Client.Scripts.Generator;

/// <summary>
/// What scripts get of one class. Forms of one name live side by side: those of its bases, static ones beside those of objects, and
/// what other classes add. Of a class that a lower assembly exports, only what this one adds.
/// </summary>
sealed class Offer(Exported exported, Additions additions, ValueForms forms, WithheldList withheld) {
    /// <summary>
    /// Lua gets ~= from __eq, and &gt; and &gt;= from __lt and __le with the sides swapped, so
    /// those C# operators need no entry. MethodsOf passes over an operator that is no key here,
    /// without a fault.
    /// </summary>
    static readonly Dictionary<string, (string Meta, string Sign)> operators = new() {
        ["op_Addition"] = ("__add", "+"), ["op_Subtraction"] = ("__sub", "-"), ["op_Multiply"] = ("__mul", "*"), ["op_Division"] = ("__div", "/"),
        ["op_UnaryNegation"] = ("__unm", "-"), ["op_Equality"] = ("__eq", "=="),
        ["op_LessThan"] = ("__lt", "<"), ["op_LessThanOrEqual"] = ("__le", "<=")
    };

    /// <summary>
    /// Labels that Values has taken; Add turns away a method under one of them.
    /// </summary>
    readonly HashSet<string> names = [];

    /// <summary>Constants, fields, properties, events, and classes that lie within this one.</summary>
    public List<(string Label, ISymbol Member)> Values { get; } = [];
    public List<(string Label, List<Form> Forms)> Methods { get; } = [];
    /// <summary>All names that scripts can say of it.</summary>
    public IEnumerable<string> Labels => exported.Type.TypeKind == TypeKind.Enum
        ? exported.Type.GetMembers().OfType<IFieldSymbol>().Where(static value => value.HasConstantValue).Select(value => exported.NameOf(value.Name))
        : Values.Select(static value => value.Label).Concat(Methods.Select(static method => method.Label));
    /// <summary>Members that scripts can't have, and why.</summary>
    public List<(ISymbol Member, string Why)> Faults { get; } = [];

    /// <summary>
    /// Entries by class; a class that is missing here has its members offered by the classes
    /// derived from it.
    /// </summary>
    readonly IReadOnlyDictionary<INamedTypeSymbol, Exported> all = additions.All;

    /// <summary>
    /// An enum comes back with empty lists, as Labels reads its constants from the type itself.
    /// Faults isn't cleared at the start, so a second call could list the same fault twice.
    /// </summary>
    public Offer Find() {
        if (exported.Type.TypeKind == TypeKind.Enum) return this;
        if (exported.IsOwn)
            foreach (var level in Levels(exported.Type)) {
                var methods = MethodsOf(level, exported).ToList();
                // Nearer levels come before farther ones, so a base's value is dropped when its
                // label is already in names.
                foreach (var (label, member) in ValuesOf(level)) if (names.Add(label)) Values.Add((label, member));
                foreach (var (label, form) in methods) Add(label, form);
            }
        foreach (var (label, form) in AddedTo(exported.Type, ownOnly: true)) Add(label, form);
        // A form that only C# can call is no loss where there is another.
        Faults.RemoveAll(f => exported.NameOf(f.Member.Name) is var label && (names.Contains(label) || Methods.Exists(m => m.Label == label)));
        // This step and FindUnknown must follow the RemoveAll above: their faults concern labels
        // that are on offer, so it would strike them out again.
        if (!exported.IsOwn) FindHidden();
        FindUnknown();
        // Comes after FindUnknown, so that forms taken from a base's own entry aren't reported
        // here.
        AddInherited();
        return this;
    }

    /// <summary>The class itself, and bases that have no entry of their own.</summary>
    IEnumerable<INamedTypeSymbol> Levels(INamedTypeSymbol type) {
        // With A : B : C, where C has its own entry, this gives A and B and ends. The first test
        // lets the class itself through even when it is known.
        for (var t = type; t != null && t.SpecialType is not (SpecialType.System_Object or SpecialType.System_ValueType); t = t.BaseType) {
            if (!SymbolEqualityComparer.Default.Equals(t, type) && IsKnown(t)) yield break;
            yield return t;
        }
        // An interface has no BaseType, so the loop gave just the interface itself; what it
        // inherits is in AllInterfaces.
        if (type.TypeKind == TypeKind.Interface) foreach (var more in type.AllInterfaces) yield return more;
    }

    /// <summary>
    /// An entry with Into doesn't count, for its members go to another class.
    /// </summary>
    bool IsKnown(INamedTypeSymbol type) => all.TryGetValue(type, out var known) && known.Into == null;

    IEnumerable<ISymbol> Open(INamedTypeSymbol type) =>
        type.GetMembers().Where(m => m.DeclaredAccessibility == Accessibility.Public && !IsOfAll(m) && !withheld.Has(m));

    IEnumerable<(string Label, ISymbol Member)> ValuesOf(INamedTypeSymbol type) {
        foreach (var m in Open(type)) {
            // Methods go through MethodsOf, and a nested class is a value if it has an entry of
            // its own.
            if (m is IMethodSymbol or IPropertySymbol { IsIndexer: true } || m is INamedTypeSymbol nested && !IsKnown(nested)) continue;
            // The base offers this property through its own entry, so the override is left out.
            if (m is IPropertySymbol { OverriddenProperty: { } above } && IsKnown(above.ContainingType)) continue;
            if (m is not INamedTypeSymbol && Why(TypeOf(m)) is { } why) { Faults.Add((m, why)); continue; }
            yield return (exported.NameOf(m.Name), m);
        }
    }

    /// <summary>
    /// Takes fields, properties and events. A nested class would fail at the cast, so callers sift
    /// those out first.
    /// </summary>
    static ITypeSymbol TypeOf(ISymbol value) => value is IFieldSymbol f ? f.Type : value is IPropertySymbol p ? p.Type : ((IEventSymbol)value).Type;

    /// <summary>What scripts can call of a class, under the names that they use.</summary>
    IEnumerable<(string Label, Form Form)> MethodsOf(INamedTypeSymbol type, Exported known) {
        string owner = type.ToDisplayString(Exported.Names);
        // A base's method is called through a cast, as in ((Base)o).Move(a), so that a member of
        // the class that hides it isn't called instead.
        string self = SymbolEqualityComparer.Default.Equals(type, exported.Type) ? "o" : $"(({owner})o)";
        foreach (var m in Open(type).OfType<IMethodSymbol>()) {
            if (m.MethodKind != MethodKind.Ordinary || m.OverriddenMethod is { } above && IsKnown(above.ContainingType)) continue;
            if (!CanBe(m)) continue;
            string member = Escape(m.Name), target = m.IsStatic ? owner : self;
            yield return (m.Name == "ToString" ? "__tostring" : known.NameOf(m.Name), new(m, m.IsStatic ? 0 : 1, a => $"{target}.{member}({a})"));
        }
        // Operators don't pass through Open, which would drop the == that the compiler makes for a
        // record. TypeWriter hands over plain locals, so "a0, a1" becomes "a0 + a1" and a single
        // "a0" becomes "-a0"; a comma within an argument would be replaced as well.
        foreach (var m in type.GetMembers().OfType<IMethodSymbol>())
            if (m.MethodKind == MethodKind.UserDefinedOperator && operators.TryGetValue(m.Name, out var way))
                yield return (way.Meta, new(m, 0, a => m.Parameters.Length == 1 ? way.Sign + a : a.Replace(", ", $" {way.Sign} ")));
    }

    /// <summary>
    /// The object of an extension is a parameter of the method itself, so no value is hidden (0),
    /// and takesObject makes Form leave it out of Given.
    /// </summary>
    IEnumerable<(string Label, Form Form)> AddedTo(INamedTypeSymbol type, bool ownOnly) {
        foreach (var (holder, m, takesObject) in additions.To(type))
            if ((holder.IsOwn || !ownOnly) && !withheld.Has(m) && CanBe(m))
                yield return (holder.NameOf(m.Name), new(m, 0, a => $"{holder.FullName}.{Escape(m.Name)}({a})", takesObject));
    }

    void Add(string label, Form form) {
        if (names.Contains(label)) return;
        // For a new label Find gives a default tuple, whose Forms is null.
        var known = Methods.Find(m => m.Label == label).Forms;
        if (known == null) Methods.Add((label, known = []));
        if (!known.Exists(f => f.IsLike(form))) known.Add(form);
    }

    /// <summary>A name that the class has itself would hide what its bases have under it.</summary>
    void AddInherited() {
        // MethodsOf notes faults as it goes, so the count is kept to cut off what this walk adds.
        int faults = Faults.Count;
        // A fixed copy of the labels: the loop adds forms to Methods, but brings in no new label.
        // Metamethods are left out.
        var own = new HashSet<string>(Methods.Select(static m => m.Label).Where(static l => !l.StartsWith("__", StringComparison.Ordinal)));
        for (var t = exported.Type.BaseType; t != null && own.Count > 0; t = t.BaseType) {
            if (!IsKnown(t)) continue;
            // Bases without an entry were covered by Find; those here bring their own levels and
            // the additions of lower assemblies too. Names follow all[t], the base's own layer.
            foreach (var level in Levels(t))
                foreach (var (label, form) in MethodsOf(level, all[t]).Concat(AddedTo(level, ownOnly: false)))
                    if (own.Contains(label)) Add(label, form);
        }
        Faults.RemoveRange(faults, Faults.Count - faults);      // the bases tell of their own
    }

    // ---- what scripts don't get

    /// <summary>A class of a lower assembly keeps what it has under a name.</summary>
    void FindHidden() {
        // Generic methods can't clash, since CanBe refuses them to scripts. The fault names the
        // first form of the label.
        for (var t = exported.Type; t != null; t = t.BaseType)
            if (IsKnown(t))
                foreach (var known in Open(t).OfType<IMethodSymbol>().Where(static m => !m.IsGenericMethod))
                    foreach (var (label, of) in Methods)
                        if (label == all[t].NameOf(known.Name)) Faults.Add((of[0].Method, $"has the name of what {t.Name} has itself"));
    }

    /// <summary>Members that would hand over what scripts can't read, or want what no script has.</summary>
    void FindUnknown() {
        // These faults are a report: the members stay in Values and Methods.
        foreach (var (_, member) in Values) if (member is not INamedTypeSymbol) SeeGiven(member, TypeOf(member));
        foreach (var m in Methods.SelectMany(static m => m.Forms).Select(static f => f.Method)) {
            if (!m.ReturnsVoid) SeeGiven(m, m.ReturnType);
            foreach (var p in m.Parameters) {
                // An unknown type does no harm in a parameter that a script can leave out or give
                // as nil.
                bool canBeNone = p.IsOptional || p.Type.NullableAnnotation == NullableAnnotation.Annotated;
                // Values flow to the script through an out parameter and through the arguments of
                // a callback, so both are judged as given, not as needed.
                if (p.RefKind == RefKind.Out || p.Type.TypeKind == TypeKind.Delegate) SeeGiven(m, p.Type);
                else if (p.Type.IsTupleType) Faults.Add((m, "needs several values as one"));
                else if (!canBeNone && forms.Unknown(p.Type) is { } type) Faults.Add((m, $"needs a {type.Name}, which they can't have"));
            }
        }
    }

    void SeeGiven(ISymbol member, ITypeSymbol type) {
        if (forms.Unknown(type) is { } given && !IsOfSystem(given)) Faults.Add((member, $"gives a {given.Name}, which they know nothing of"));
    }

    /// <summary>Its text tells enough.</summary>
    static bool IsOfSystem(ITypeSymbol type) =>
        type.ContainingNamespace.ToDisplayString() is var space && (space == "System" || space.StartsWith("System."));

    /// <summary>What every object has, in its own way; and what the compiler makes.</summary>
    public static bool IsOfAll(ISymbol member) {
        if (member.Name is "Deconstruct" || member.Name.Contains("<")) return true;
        // The ToString of a struct is kept and becomes __tostring; that of a class is left out.
        if (member is IMethodSymbol { OverriddenMethod: not null } m
            && (m.Name is "Equals" or "GetHashCode" || m.Name == "ToString" && !m.ContainingType.IsValueType)) return true;
        if (member is IMethodSymbol { Name: "Equals", Parameters.Length: 1 } same
            && SymbolEqualityComparer.Default.Equals(same.Parameters[0].Type, same.ContainingType)) return true;
        // A constructor that the compiler adds still counts as a member, so a class without a
        // written one can be made.
        if (member.IsImplicitlyDeclared && member is not IMethodSymbol { MethodKind: MethodKind.Constructor }) return true;
        return member.GetAttributes().Any(
            static a => a.AttributeClass?.Name is "ObsoleteAttribute" or "ConditionalAttribute" or "UnmanagedCallersOnlyAttribute");
    }

    bool CanBe(IMethodSymbol m) {
        // The first reason found is the one reported, as ??= leaves it in place. Bytes may be
        // returned without asking Why.
        string? why = m.IsGenericMethod ? "is for any type" : m.ReturnsByRef || m.ReturnsByRefReadonly ? "gives a reference"
            : m.ReturnsVoid || ValueForms.IsBytes(m.ReturnType) ? null : Why(m.ReturnType);
        foreach (var p in m.Parameters) why ??= p.IsParams && p.Type is not IArrayTypeSymbol ? "takes a span" : Why(p.Type);
        if (why != null) Faults.Add((m, why));
        return why == null;
    }

    string? Why(ITypeSymbol type) => forms.WhyNot(type);

    public static string Escape(string name) => Microsoft.CodeAnalysis.CSharp.SyntaxFacts.GetKeywordKind(name) == Microsoft.CodeAnalysis.CSharp.SyntaxKind.None
        ? name : "@" + name;
}
