/*
 * Goes through the named types of a project outside generated code: StoredRules lists the stored
 * members of each and gives the reason against a member, if there is one, which becomes an error
 * at the member's first location.
 */
using System.Collections.Immutable;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.Diagnostics;

namespace Engine.Generator;

/// <summary>Reports stored members that content files can't hold.</summary>
[DiagnosticAnalyzer(LanguageNames.CSharp)]
public sealed class StoredAnalyzer : DiagnosticAnalyzer {
    static readonly DiagnosticDescriptor cannotStore =
        new("ENGINE01", "A member can't be stored", "{0} can't be stored: {1}", "Engine", DiagnosticSeverity.Error, true);

    /// <summary>
    /// The compiler accepts reports only of descriptors listed here.
    /// </summary>
    public override ImmutableArray<DiagnosticDescriptor> SupportedDiagnostics { get; } = [cannotStore];

    public override void Initialize(AnalysisContext context) {
        context.ConfigureGeneratedCodeAnalysis(GeneratedCodeAnalysisFlags.None);
        // Several types may be checked at once, so the action below keeps nothing between calls.
        context.EnableConcurrentExecution();
        context.RegisterSymbolAction(static c => {
            foreach (var (member, type, name) in StoredRules.MembersOf((INamedTypeSymbol)c.Symbol))
                if (StoredRules.Fault(member, type, name) is { } fault)
                    c.ReportDiagnostic(Diagnostic.Create(cannotStore, member.Locations[0], $"{member.ContainingType.Name}.{member.Name}", fault));
        }, SymbolKind.NamedType);
    }
}
