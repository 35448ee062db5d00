using Gate;
using Kestrix.Client;
using Kestrix.ClientForEngine;
using Kestrix.Common;
using Kestrix.Common.Micro;
using Kestrix.Core;
using Kestrix.GameHost;
using Kestrix.Logging;
using Kestrix.Tests.Runtime;
using MessagePack;

namespace Kestrix.Tests.Client;

/// <summary>A game's client and a practice gate with its game, in one process and for real.</summary>
public sealed class FacadeTests : IDisposable {
    readonly RunningClient _run = new();

    public void Dispose() => _run.Dispose();

    [Theory]
    [InlineData(NetworkProviderType.Default)]
    [InlineData(NetworkProviderType.KcpDefault)]
    public void A_player_gets_from_the_login_into_the_world_and_back(NetworkProviderType transport) {
        _run.Start(transport);
        VexmoorClient client = _run.EnterAsAvatar("ada");
        Assert.True(client.AllowReconnect);

        client.SendMsg(258, "abc"u8.ToArray());
        _run.Until("message 258 616263");
        byte[]? echo = null;
        Assert.NotEqual(0UL, client.CallService("EchoService", "say", [0x91, 5], (_, reply) => echo = reply));
        _run.Until(() => echo != null);
        Assert.Equal(new byte[] { 0x91, 5 }, echo);

        Assert.True(client.SwitchToAccount());
        Assert.False(client.SwitchToAccount());
        _run.Until("switched to account");
        _run.Until("account created", 2);
        Assert.True(client.ExitAccount());
        Assert.False(client.ExitAccount());
        Assert.Throws<InvalidOperationException>(() => client.SendMsg(1, default));
        Assert.Empty(_run.Failures);
    }
}
