/*
 * Collects the summary comments of C# sources and finds them again for compiler symbols, for
 * runtime types and for members named in content files. The constructor parses all files below the
 * folders in parallel and returns when they are read; after that the Of methods only look things
 * up. This works because Read, which goes through the syntax, and the KeyOf methods build the same
 * keys: namespace, outer types and name, joined by dots. A change to one of them must be made in
 * the others too.
 */
using System.Collections.Concurrent;
using System.Text.RegularExpressions;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.CSharp;
using Microsoft.CodeAnalysis.CSharp.Syntax;

namespace Builder;

/// <summary>The summaries that stand in the code above classes and members.</summary>
sealed partial class CodeSummaries {
    /// <summary>
    /// Filled from several threads at once. A method's key has the names of its parameters, not
    /// their types, such as "Space.Box.Add(item,count)"; of two equal keys the last one written
    /// stays.
    /// </summary>
    readonly ConcurrentDictionary<string, string> all = new();

    public CodeSummaries(IEnumerable<string> folders) =>
        Parallel.ForEach(folders.SelectMany(static f => Directory.EnumerateFiles(f, "*.cs", SearchOption.AllDirectories)), Read);

    /// <summary>In one line; none when there is none.</summary>
    public string? Of(ISymbol symbol) => all.GetValueOrDefault(symbol switch {
        INamedTypeSymbol type => KeyOf(type),
        IMethodSymbol method => $"{KeyOf(method.ContainingType)}.{method.Name}({string.Join(',', method.Parameters.Select(static p => p.Name))})",
        _ => $"{KeyOf(symbol.ContainingType)}.{symbol.Name}"
    });

    public string? Of(Type type) => all.GetValueOrDefault(KeyOf(type));

    /// <summary>That of a stored member, by its name in content files.</summary>
    public string? Of(Type type, string stored) {
        // Goes from the class up through its bases, because an inherited member has its summary
        // under the class that declares it.
        for (var t = type; t != null; t = t.BaseType) {
            // The stored name "width" is looked for as the property "Width" first, then as the
            // field "width". The name must not be empty.
            string owner = KeyOf(t), asProperty = char.ToUpperInvariant(stored[0]) + stored[1..];
            if (all.TryGetValue($"{owner}.{asProperty}", out string? found) || all.TryGetValue($"{owner}.{stored}", out found)) return found;
        }
        return null;
    }

    /// <summary>
    /// "Engine.Outer+Inner" becomes "Engine.Outer.Inner" and "Engine.Pool`1" becomes "Engine.Pool",
    /// since the syntax gives names without the number of type parameters.
    /// </summary>
    static string KeyOf(Type type) => (type.FullName ?? type.Name).Split('`')[0].Replace('+', '.');

    static string KeyOf(INamedTypeSymbol type) {
        if (type.ContainingType is { } outer) return $"{KeyOf(outer)}.{type.Name}";
        return type.ContainingNamespace.IsGlobalNamespace ? type.Name : $"{type.ContainingNamespace.ToDisplayString()}.{type.Name}";
    }

    void Read(string file) {
        string text = File.ReadAllText(file);
        // Saves parsing a file that can't add anything.
        if (!text.Contains("<summary>")) return;
        // With this mode the parser leaves documentation as plain comments, which is enough, since
        // Add searches their text itself.
        Read(CSharpSyntaxTree.ParseText(text, new CSharpParseOptions(LanguageVersion.Preview, DocumentationMode.None)).GetCompilationUnitRoot().Members, "");
    }

    /// <summary>
    /// The prefix is empty or ends in a dot: for a class Box in the namespace A.B its members are
    /// read with "A.B.Box.".
    /// </summary>
    void Read(IEnumerable<MemberDeclarationSyntax> members, string inside) {
        foreach (var member in members)
            switch (member) {
                case BaseNamespaceDeclarationSyntax space: Read(space.Members, $"{inside}{space.Name}."); break;
                case BaseTypeDeclarationSyntax type:
                    Add(inside + type.Identifier.ValueText, type);
                    if (type is TypeDeclarationSyntax holder) Read(holder.Members, $"{inside}{type.Identifier.ValueText}.");
                    if (type is EnumDeclarationSyntax choices) Read(choices.Members, $"{inside}{type.Identifier.ValueText}.");
                    break;
                case MethodDeclarationSyntax method:
                    string parameters = string.Join(',', method.ParameterList.Parameters.Select(static p => p.Identifier.ValueText));
                    Add($"{inside}{method.Identifier.ValueText}({parameters})", method);
                    break;
                case PropertyDeclarationSyntax property: Add(inside + property.Identifier.ValueText, property); break;
                case EnumMemberDeclarationSyntax choice: Add(inside + choice.Identifier.ValueText, choice); break;
                // In "int a, b;" both names get the one summary above them.
                case BaseFieldDeclarationSyntax field: foreach (var one in field.Declaration.Variables) Add(inside + one.Identifier.ValueText, field); break;
            }
    }

    void Add(string key, SyntaxNode declaration) {
        string trivia = declaration.GetLeadingTrivia().ToFullString();
        if (Summary().Match(trivia) is not { Success: true } found) return;
        // Lines are joined first, then tags go: a tag with a quoted value leaves that value,
        // others leave nothing. Entities come last, so that an escaped "<" isn't taken for a tag,
        // and the ampersand after the others, so that nothing is unescaped twice.
        string text = Tag().Replace(LineStart().Replace(found.Groups[1].Value, " "), static t => t.Groups[1].Value);
        all[key] = text.Trim().Replace("&lt;", "<").Replace("&gt;", ">").Replace("&amp;", "&");
    }

    [GeneratedRegex("<summary>(.*?)</summary>", RegexOptions.Singleline)]
    private static partial Regex Summary();

    [GeneratedRegex(@"\s*\n\s*///\s*")]
    private static partial Regex LineStart();

    // What a reference names stays, without the rest of the tag.
    [GeneratedRegex("<[^>\"]*(?:\"([^\"]*)\")?[^>]*>")]
    private static partial Regex Tag();
}
