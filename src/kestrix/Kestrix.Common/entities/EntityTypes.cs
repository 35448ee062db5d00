namespace Kestrix.Common;

/// <summary>Marks a library whose entity classes the framework creates by name.</summary>
[AttributeUsage(AttributeTargets.Assembly)]
public sealed class EntityDefinitionAttribute : Attribute;

public enum EntityTypeEnum {
    ServerAccount,
    ServerAvatar,
    ClientAccount,
    ClientAvatar,
    Peer,
}

/// <summary>Gives an entity class one of the names that servers know, in place of its own.</summary>
[AttributeUsage(AttributeTargets.Class, Inherited = false)]
public sealed class EntityTypeAttribute(EntityTypeEnum type) : Attribute {
    readonly EntityTypeEnum _type = type;

    public string ToTypeName() => _type switch {
        EntityTypeEnum.ServerAccount => "Account",
        EntityTypeEnum.ServerAvatar => "Avatar",
        EntityTypeEnum.ClientAccount => "ClientAccount",
        EntityTypeEnum.ClientAvatar => "ClientAvatar",
        EntityTypeEnum.Peer => "Peer",
        _ => throw new ArgumentOutOfRangeException(nameof(type), _type, null),
    };
}
