using System.Buffers;
using System.Security.Cryptography;
using Kestrix.Common;
using Kestrix.Core;
using Kestrix.Protocol;
using Kestrix.Tests.Protocol;

namespace Kestrix.Tests.Common;

public class SessionKeyTests {
    [Theory]
    [InlineData(1L, 46)]
    [InlineData(-1L, 55)]
    public void The_gate_reads_the_session_key_from_the_answer(long token, int shortest) {
        using var gate = RSA.Create(2048);
        Utils.GatePublicKey = gate.ExportRSAPublicKeyPem();
        Assert.Equal(425, Utils.GatePublicKey.Length);
        for (int i = 0; i < 20; i++) {
            byte[] answer = Utils.GenEncryptKeyFromToken(token, out byte[] sessionKey);
            Assert.Equal(256, answer.Length);
            byte[] plain = gate.Decrypt(answer, RSAEncryptionPadding.OaepSHA1);
            Assert.InRange(plain.Length, shortest, 85);
            var key = EncryptKey.Parser.ParseFrom(plain);
            Assert.Equal((token, 20), (key.Token, sessionKey.Length));
            Assert.Equal(sessionKey, key.Key.ToByteArray());
            Assert.InRange(key.HeadPadding.Length, 5, 19);
            Assert.InRange(key.TailPadding.Length, 13, 29);
        }
    }

    [Theory]
    [InlineData("12_LoginService-3", "LoginService")]
    [InlineData("LoginService7", "LoginService")]
    [InlineData("-LoginService", "")]
    [InlineData("12_34", "")]
    [InlineData("3-4", "")]
    [InlineData(null, "")]
    public void A_service_instance_names_its_type(string? name, string type) => Assert.Equal(type, Utils.ServiceTypeFromName(name));

    [Fact]
    public void Reconnects_wait_longer_each_time_and_only_one_is_pending() {
        using var framework = new Framework();
        int attempts = 0;
        var policy = new ReconnectPolicy(() => attempts++, [0, 0, 3600]);
        policy.Continue();
        policy.Continue();
        Assert.Equal(1, TimerManager.Instance.TotalTimerCount);
        framework.Until(() => attempts == 1);
        policy.Continue(); // an hour
        policy.ResetRetryCount(); // at once again
        framework.Until(() => attempts == 2);
        policy.Cancel();
        Assert.Equal(0, TimerManager.Instance.TotalTimerCount);
        new ReconnectPolicy(() => attempts++, []).Continue();
        Assert.Equal(0, TimerManager.Instance.TotalTimerCount);
    }

    [Fact]
    public void The_shared_buffer_grows_and_keeps_what_was_written() {
        CachedBufferWritter writer = CachedBufferWritter.Instance;
        writer.Write(new byte[65530]);
        writer.Write("0123456789"u8);
        Assert.Equal("0123456789"u8, writer.GetFlushedSpan()[65530..]);
        Assert.NotEqual(0, writer.GetMemory().Length);
        Assert.Equal(0, CachedBufferWritter.Instance.GetFlushedSpan().Length);
    }
}
