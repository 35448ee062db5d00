namespace Engine;

/// <summary>
/// Something that is used again, by somebody else. A partial class that declares "public partial void Renew();" gets the rest from the compiler:
/// every field is as in a new object, and none can be forgotten.
/// </summary>
public interface IRenewed {
    /// <summary>Whatever its last user has left in it goes.</summary>
    void Renew();
}

/// <summary>Marks a field that stays as it is when its object is used again, and says why.</summary>
[AttributeUsage(AttributeTargets.Field | AttributeTargets.Property | AttributeTargets.Event)]
public sealed class KeptAttribute(string reason) : Attribute {
    /// <summary>Why it does the next user no harm.</summary>
    public string Reason => reason;
}
