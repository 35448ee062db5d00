namespace Brenk.Common;

/// <summary>A stream ends before what is read of it.</summary>
public class MarshalException : Exception;
