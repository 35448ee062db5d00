namespace Kestrix.Common;

/// <summary>
/// For a method whose last parameter has the arguments of a call: it also gets forms that take up to seven of them as they are. Each is written by
/// its declared type.
/// </summary>
[AttributeUsage(AttributeTargets.Method)]
public sealed class PlainArgumentsAttribute : Attribute;
