using System.Text;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.CSharp;
using Microsoft.CodeAnalysis.CSharp.Syntax;

namespace Engine.Generator;

/// <summary>A further part of a class that a file declares.</summary>
static class PartialType {
    public static bool IsPartial(TypeDeclarationSyntax type) => type.Modifiers.Any(SyntaxKind.PartialKeyword);

    /// <summary>Begins it with all that is around it, which must be partial too; gives how many braces close it, or 0.</summary>
    public static int Open(StringBuilder text, INamedTypeSymbol type, string modifiers = "") {
        var around = new List<INamedTypeSymbol>();
        for (var t = type; t != null; t = t.ContainingType) {
            if (t.IsFileLocal || !t.DeclaringSyntaxReferences.All(static r => r.GetSyntax() is TypeDeclarationSyntax part && IsPartial(part))) return 0;
            around.Insert(0, t);
        }
        if (!type.ContainingNamespace.IsGlobalNamespace) text.Append("namespace ").Append(type.ContainingNamespace.ToDisplayString()).Append(";\n");
        foreach (var t in around) {
            string kind = (t.IsRecord ? "record " : "") + (t.IsValueType ? "struct " : t.IsRecord ? "" : "class ");
            string name = t.ToDisplayString(SymbolDisplayFormat.MinimallyQualifiedFormat.WithKindOptions(SymbolDisplayKindOptions.None)).Split('.').Last();
            text.Append(modifiers).Append("partial ").Append(kind).Append(name).Append(" {\n");
        }
        return around.Count;
    }

    public static string FileOf(INamedTypeSymbol type, string what) =>
        $"{type.ToDisplayString().Replace('<', '{').Replace('>', '}').Replace(", ", ",")}.{what}.cs";
}
