namespace TQ5.EdgeGuard;

/// <summary>The endpoints that count as known until a signed list is installed: those of practice gates on this machine, ports 20000 to 20025.</summary>
public static class EdgeBaseline {
    /// <summary>In ascending order.</summary>
    public static IReadOnlyList<string> Digests { get; } = [
        "067258f9cc11cea9c52a", "0d0fa14aacf72d2eabce", "12c80357992574110f5f", "25c9deedd6bff133e5b3", "3396ccda71a6d10316ad",
        "432614ff33c9eb8d0df3", "46d5205dbef238f5ec72", "46e3a9ec7bf0f97c723e", "5213a4cd16d04be82b07", "6a75fc6dd0ebf6ebd6b4",
        "72a037fb0f688f5e1fd0", "7f2543e2630afbeb7234", "8949113f3b78ce47ad73", "8981fba774a447bfe6dc", "8b0c407d6efa9ed7161f",
        "8c1b4e8874b6f2d732ab", "919672583df2dfa11c1a", "9cdac37d54e6e811d0c6", "ad06eb7f148de1dab360", "b1c2239f73a2d02a8806",
        "c2c35ce81f462ba0fa37", "ca38ad397c8ea551db4c", "d60593ae28c32f0925cc", "dc40fc6c6130102f5c29", "e9d750f918c1c0cd584d",
        "f77d8f0a5c422a757b61"
    ];
}
