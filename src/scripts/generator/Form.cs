using System;
using System.Collections.Generic;
using System.Linq;
using Microsoft.CodeAnalysis;

namespace Client.Scripts.Generator;

/// <summary>One of the forms of a name that scripts call. Hidden values stand before those of the method: the object, or the class that is made.</summary>
sealed class Form(IMethodSymbol method, int hidden, Func<string, string> call, bool isAdded = false) {
    public IMethodSymbol Method => method;
    public int Hidden => hidden;
    /// <summary>Comes from another class, as an extension: its first value is the object.</summary>
    public bool IsAdded => isAdded;
    public bool IsOnObject => hidden == 1 || isAdded;

    public string Call(string arguments) => call(arguments);

    /// <summary>What a script writes between the brackets.</summary>
    public IEnumerable<IParameterSymbol> Given => method.Parameters.Where(static p => p.RefKind != RefKind.Out).Skip(isAdded ? 1 : 0);

    /// <summary>A call can't mean both.</summary>
    public bool IsLike(Form other) => IsOnObject == other.IsOnObject
        && Given.Select(static p => p.Type).SequenceEqual(other.Given.Select(static p => p.Type), SymbolEqualityComparer.Default);
}
