namespace Client.Tools;

/// <summary>Says how a parameter of a command is called, and how it is edited.</summary>
[AttributeUsage(AttributeTargets.Parameter)]
public sealed class GMParamAttribute : Attribute {
    public string DisplayName { get; }
    public GMParamType ParamType { get; }
    public IReadOnlyList<string>? SelectionOptions { get; }

    public GMParamAttribute(string displayName, GMParamType paramType, params string[]? selectionOptions) {
        if (paramType == GMParamType.Selection && selectionOptions is not { Length: > 0 })
            throw new ArgumentException("Selection type parameters must provide selection options");
        (DisplayName, ParamType, SelectionOptions) = (displayName, paramType, selectionOptions);
    }
}
