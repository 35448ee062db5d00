namespace Kestrix.Property.Common;

public class BaseException : Exception {
    public BaseException() { }
    public BaseException(string message) : base(message) { }
}

/// <summary>A nested container came without its id.</summary>
public sealed class MetaInfoNotFoundException : BaseException;

/// <summary>Another container of the entity has the id already.</summary>
public sealed class PropertyIdConflictException(string message) : BaseException(message);

public sealed class InvalidCustomTypeException(string message) : BaseException(message);

/// <summary>A container on the server was to get an id, but nobody gives them out.</summary>
public sealed class PropertyOwnerNotFoundException : BaseException;

/// <summary>A class has replicated fields, but no code was written for them when it was compiled.</summary>
public sealed class ILGeneratedFailException(string message) : NotImplementedException(message);
