using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.CSharp;
using Microsoft.CodeAnalysis.CSharp.Syntax;

namespace Engine.Generator;

/// <summary>
/// Writes nothing, but refuses code that calls events, callbacks and hooks directly: an error in one would end whoever calls. Works in every project that has
/// direct-calls.txt among its additional files, which names the exceptions.
/// </summary>
[Generator]
public sealed class DirectCallGenerator : IIncrementalGenerator {
    static readonly DiagnosticDescriptor isDirect = new("ENGINE03", "Calls what others gave directly",
        "An error in {0} would end whoever calls it here: write {0}.Tell(…), or {0}.Ask(…, otherwise) for an answer; kit/direct-calls.txt has the exceptions",
        "Calls", DiagnosticSeverity.Error, true);

    public void Initialize(IncrementalGeneratorInitializationContext context) {
        var list = context.AdditionalTextsProvider.Where(static f => Path.GetFileName(f.Path) == "direct-calls.txt").Collect();
        // In builds only: an editor would go through the whole project after every key.
        context.RegisterImplementationSourceOutput(context.CompilationProvider.Combine(list), static (c, given) => {
            foreach (var file in given.Right) {
                var exceptions = (file.GetText(c.CancellationToken)?.ToString() ?? "").Split('\n').Where(static l => l.Length > 0 && l[0] != '#')
                    .Select(static l => l.Split([' ', '\t'], 2)[0].Trim()).Where(static l => l.Length > 0).ToList();
                foreach (var fault in FaultsIn(given.Left, exceptions, c.CancellationToken)) c.ReportDiagnostic(fault);
            }
        });
    }

    static List<Diagnostic> FaultsIn(Compilation project, List<string> exceptions, CancellationToken cancelled) {
        // A folder, a file, or one listener in a file.
        bool IsFree(SyntaxTree file, string listener = "") {
            string path = "/" + file.FilePath.Replace('\\', '/');
            return exceptions.Exists(e =>
                e.EndsWith("/", StringComparison.Ordinal) ? path.Contains("/" + e) : (path + listener).EndsWith("/" + e, StringComparison.Ordinal));
        }

        var files = project.SyntaxTrees.Where(t => !IsFree(t)).ToList();
        var names = new HashSet<string>(files.SelectMany(t => ListenersIn(t.GetRoot(cancelled))));
        return files.AsParallel().AsOrdered().WithCancellation(cancelled).SelectMany(tree => {
            SemanticModel? model = null;
            var faults = new List<Diagnostic>();
            foreach (var node in tree.GetRoot(cancelled).DescendantNodes()) {
                if (node is not InvocationExpressionSyntax call || CalledBy(call, names) is not { } listener) continue;
                model ??= project.GetSemanticModel(tree);
                if (model.GetSymbolInfo(call, cancelled).Symbol is not IMethodSymbol { MethodKind: MethodKind.DelegateInvoke } invoke) continue;
                if (call.Expression is not MemberBindingExpressionSyntax
                    && (!invoke.ReturnsVoid || !CanBeSet(model.GetSymbolInfo(listener, cancelled).Symbol))) continue;
                if (IsFree(tree, ":" + listener.ToString().Split('.').Last())) continue;
                faults.Add(Diagnostic.Create(isDirect, call.GetLocation(), listener.ToString()));
            }
            return faults;
        }).ToList();
    }

    /// <summary>What may be called here: whatever stands before "?.Invoke", or a member that could be a listener.</summary>
    static ExpressionSyntax? CalledBy(InvocationExpressionSyntax call, HashSet<string> names) => call.Expression switch {
        MemberBindingExpressionSyntax { Name.Identifier.ValueText: "Invoke" } => (call.Parent as ConditionalAccessExpressionSyntax)?.Expression,
        MemberAccessExpressionSyntax { Name.Identifier.ValueText: "Invoke" } invoke => invoke.Expression,
        IdentifierNameSyntax name when names.Contains(name.Identifier.ValueText) => name,
        MemberAccessExpressionSyntax member when names.Contains(member.Name.Identifier.ValueText) => member,
        _ => null
    };

    // What is given once, as a part of the whole, is no listener.
    static bool CanBeSet(ISymbol? member) => member is IEventSymbol or IFieldSymbol { IsReadOnly: false } or IPropertySymbol { SetMethod: not null };

    // Names of events, and of members whose type looks like that of a listener.
    static IEnumerable<string> ListenersIn(SyntaxNode file) =>
        file.DescendantNodes(static n => n is not (BlockSyntax or ExpressionSyntax)).SelectMany(static n => n switch {
            EventFieldDeclarationSyntax e => e.Declaration.Variables.Select(static v => v.Identifier.ValueText),
            FieldDeclarationSyntax f when CanListen(f.Declaration.Type) => f.Declaration.Variables.Select(static v => v.Identifier.ValueText),
            PropertyDeclarationSyntax p when CanListen(p.Type) => [p.Identifier.ValueText],
            _ => Enumerable.Empty<string>()
        });

    static readonly string[] endings = ["Action", "Func", "Delegate", "Handler", "Call", "Callback"];

    static bool CanListen(TypeSyntax type) {
        string name = (type is NullableTypeSyntax nullable ? nullable.ElementType : type).ToString().Split('<')[0];
        return endings.Any(e => name.EndsWith(e, StringComparison.Ordinal));
    }
}
