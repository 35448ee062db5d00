using System.Reflection;

namespace Client.Tools;

/// <summary>A command that was found, with the present values of its parameters.</summary>
public sealed class GMCommandData {
    public string Name = "", Description = "";
    public required MethodInfo Method;
    public required Type DeclaringType;
    /// <summary>Who runs it; none for static functions.</summary>
    public object? Instance;
    public List<ParameterInfo> Parameters = [];
    public List<object?> ParameterValues = [];
    public List<GMParamAttribute> ParameterAttributes = [];
}

/// <summary>The commands of a class.</summary>
public sealed class GMCommandGroup {
    public string ClassName = "";
    public List<GMCommandData> Commands = [];
}
