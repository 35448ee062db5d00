namespace Kestrix.GameHost.AOI;

/// <summary>One thing that an entity tells those who see it. Whoever wants to keep its bytes beyond the call copies them.</summary>
public interface IUpdates {
    /// <summary>Its number in the history of a pull collector; 0 where there is none.</summary>
    long UpdateIndex { get; set; }
    ReadOnlyMemory<byte> DataBytes { get; }
}

/// <summary>Whose clients a call or message is for.</summary>
public enum RpcCallType {
    /// <summary>The entity's own.</summary>
    CALL_OWN = 0,

    /// <summary>Those of all others who see it.</summary>
    CALL_OTHER = 1,
    CALL_ALL = 2,
}
