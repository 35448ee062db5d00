using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.CSharp;
using Microsoft.CodeAnalysis.CSharp.Syntax;

namespace Engine.Generator;

/// <summary>Writes nothing, but warns of parameters and locals that hide a field: code that means the other one would compile just as well.</summary>
[Generator]
public sealed class HidingGenerator : IIncrementalGenerator {
    static readonly DiagnosticDescriptor hides = new("ENGINE04", "Hides a field",
        "\"{0}\" hides a field of {1}: give one of them another name", "Names", DiagnosticSeverity.Warning, true);

    public void Initialize(IncrementalGeneratorInitializationContext context) =>
        // In builds only: an editor would go through the whole project after every key.
        context.RegisterImplementationSourceOutput(context.CompilationProvider, static (c, project) => {
            foreach (var fault in FaultsIn(project, c.CancellationToken)) c.ReportDiagnostic(fault);
        });

    static List<Diagnostic> FaultsIn(Compilation project, CancellationToken cancelled) =>
        project.SyntaxTrees.AsParallel().AsOrdered().WithCancellation(cancelled).SelectMany(tree => {
            SemanticModel? model = null;
            var faults = new List<Diagnostic>();
            foreach (var type in tree.GetRoot(cancelled).DescendantNodes(CanHoldTypes).OfType<TypeDeclarationSyntax>()) {
                var symbol = (model ??= project.GetSemanticModel(tree)).GetDeclaredSymbol(type, cancelled)!;
                foreach (var member in type.Members.Where(HasOwnNames))
                    foreach (var node in member.DescendantNodes())
                        if (NameIn(node) is { } name && FieldOf(symbol, name.ValueText) is { } field && CanMean(field, node, member))
                            faults.Add(Diagnostic.Create(hides, name.GetLocation(), name.ValueText, field.ContainingType.Name));
            }
            return faults;
        }).ToList();

    static bool CanHoldTypes(SyntaxNode node) => node is CompilationUnitSyntax or BaseNamespaceDeclarationSyntax or TypeDeclarationSyntax;

    // The parameters of a constructor are called like the fields that they fill.
    static bool HasOwnNames(MemberDeclarationSyntax member) =>
        member is BaseMethodDeclarationSyntax and not ConstructorDeclarationSyntax or BasePropertyDeclarationSyntax;

    static SyntaxToken? NameIn(SyntaxNode node) => node switch {
        ParameterSyntax parameter => parameter.Identifier,
        VariableDeclaratorSyntax local => local.Identifier,
        SingleVariableDesignationSyntax local => local.Identifier,
        ForEachStatementSyntax each => each.Identifier,
        _ => null
    };

    static IFieldSymbol? FieldOf(INamedTypeSymbol type, string name) {
        for (var at = type; at != null; at = at.BaseType)
            foreach (var found in at.GetMembers(name))
                if (found is IFieldSymbol field && (ReferenceEquals(at, type) || field.DeclaredAccessibility != Accessibility.Private)) return field;
        return null;
    }

    /// <summary>Whether the field could be meant there by its name alone.</summary>
    static bool CanMean(IFieldSymbol field, SyntaxNode node, MemberDeclarationSyntax member) {
        if (node.Parent?.Parent == member && node is ParameterSyntax && IsNamedAbove(member)) return false;
        if (!field.IsStatic && node.Ancestors().Any(static a => ModifiersOf(a).Any(SyntaxKind.StaticKeyword))) return false;
        // Whoever writes "this.name" or "Type.name" knows of both.
        return !member.DescendantNodes().OfType<MemberAccessExpressionSyntax>().Any(access => access.Name.Identifier.ValueText == field.Name
            && (access.Expression is ThisExpressionSyntax || access.Expression.ToString() == field.ContainingType.Name));
    }

    // Overrides call their parameters as those above them do, which have no code.
    static bool IsNamedAbove(MemberDeclarationSyntax member) => member is MethodDeclarationSyntax { ExplicitInterfaceSpecifier: not null }
        || member.Modifiers.Any(SyntaxKind.OverrideKeyword) || member.Modifiers.Any(SyntaxKind.AbstractKeyword);

    static SyntaxTokenList ModifiersOf(SyntaxNode node) => node switch {
        MemberDeclarationSyntax member and not TypeDeclarationSyntax => member.Modifiers,
        LocalFunctionStatementSyntax function => function.Modifiers,
        AnonymousFunctionExpressionSyntax function => function.Modifiers,
        _ => default
    };
}
