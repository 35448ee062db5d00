namespace MessagePack;

public static class MessagePackLimits {
    /// <summary>
    /// How deeply received values may be nested: without an end to it, a small message would end the process. For the rest the data
    /// counts as trusted, since other options cannot read maps with records as keys.
    /// </summary>
    public static readonly MessagePackSecurity Nesting = MessagePackSecurity.TrustedData.WithMaximumObjectGraphDepth(500);
}
