using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.CSharp;
using Microsoft.CodeAnalysis.CSharp.Syntax;

namespace Engine.Generator;

/// <summary>
/// Writes nothing, but refuses code that uses a type of a room above its own. Works in every project that has storeys.txt among its additional files.
/// </summary>
[Generator]
public sealed class StoreyGenerator : IIncrementalGenerator {
    static readonly DiagnosticDescriptor usesAbove = new("ENGINE02", "Uses a room above its own",
        "{0} can't use {1} of {2}, which lies above it: what must go up goes through a hook that the upper room sets", "Storeys", DiagnosticSeverity.Error, true);

    public void Initialize(IncrementalGeneratorInitializationContext context) {
        var list = context.AdditionalTextsProvider.Where(static f => Path.GetFileName(f.Path) == "storeys.txt").Collect();
        // In builds only: an editor would go through the whole project after every key.
        context.RegisterImplementationSourceOutput(context.CompilationProvider.Combine(list), static (c, given) => {
            foreach (var file in given.Right)
                foreach (var fault in FaultsIn(given.Left, new(file.Path, file.GetText(c.CancellationToken)?.ToString() ?? ""), c.CancellationToken))
                    c.ReportDiagnostic(fault);
        });
    }

    static IEnumerable<Diagnostic> FaultsIn(Compilation project, Storeys storeys, CancellationToken cancelled) {
        var files = project.SyntaxTrees.Select(t => (Tree: t, Room: storeys.RoomOf(t.FilePath))).Where(static f => f.Room.Height > 0).ToList();
        var highest = new Dictionary<string, int>();        // where a name that others can use is declared
        foreach (var (tree, room) in files)
            foreach (string name in NamesIn(((CompilationUnitSyntax)tree.GetRoot(cancelled)).Members))
                if (!highest.TryGetValue(name, out int height) || height < room.Height) highest[name] = room.Height;

        return files.AsParallel().AsOrdered().WithCancellation(cancelled).SelectMany(file => {
            SemanticModel? model = null;
            var faults = new List<Diagnostic>();
            foreach (var node in file.Tree.GetRoot(cancelled).DescendantNodes()) {
                // Only what bears the name of something above is worth the question what it means.
                if (node is not SimpleNameSyntax name) continue;
                if (!highest.TryGetValue(name.Identifier.ValueText, out int height) || height <= file.Room.Height) continue;
                model ??= project.GetSemanticModel(file.Tree);
                if (TypeOf(model.GetSymbolInfo(name, cancelled)) is not { DeclaringSyntaxReferences: { Length: > 0 } parts } type) continue;
                var rooms = parts.Select(p => storeys.RoomOf(p.SyntaxTree.FilePath)).ToList();
                if (rooms.TrueForAll(r => r.Height > file.Room.Height))
                    faults.Add(Diagnostic.Create(usesAbove, name.GetLocation(), file.Room.Folder, type.Name, rooms[0].Folder));
            }
            return faults;
        }).ToList();
    }

    // Types, and extensions, which are used without the name of their type.
    static IEnumerable<string> NamesIn(IEnumerable<MemberDeclarationSyntax> members) => members.SelectMany(static m => m switch {
        BaseNamespaceDeclarationSyntax space => NamesIn(space.Members),
        TypeDeclarationSyntax type => type.Members.SelectMany(static inner => inner switch {
            MethodDeclarationSyntax method when method.ParameterList.Parameters.FirstOrDefault()?.Modifiers.Any(SyntaxKind.ThisKeyword) == true =>
                [method.Identifier.ValueText],
            ExtensionBlockDeclarationSyntax block => block.Members.OfType<MethodDeclarationSyntax>().Select(static e => e.Identifier.ValueText),
            _ => Enumerable.Empty<string>()
        }).Append(type.Identifier.ValueText),
        BaseTypeDeclarationSyntax type => [type.Identifier.ValueText],
        DelegateDeclarationSyntax type => [type.Identifier.ValueText],
        _ => Enumerable.Empty<string>()
    });

    /// <summary>The outermost type that a name means or belongs to.</summary>
    static INamedTypeSymbol? TypeOf(SymbolInfo found) {
        var symbol = found.Symbol ?? found.CandidateSymbols.FirstOrDefault();
        var type = symbol as INamedTypeSymbol ?? symbol?.ContainingType;
        while (type?.ContainingType is { } outer) type = outer;
        return type;
    }
}
