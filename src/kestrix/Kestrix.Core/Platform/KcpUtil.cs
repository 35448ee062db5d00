using System.Buffers.Binary;
using System.Net;
using System.Net.Sockets;
using Kestrix.Core.IO;
using Kestrix.Logging;

namespace Kestrix.Core.Platform;

/// <summary>
/// Opens a KCP conversation: the client asks (Sync1), the gate offers one (Sync2), the client takes it (Sync3), the gate confirms (SyncF).
/// </summary>
/// <remarks>
/// Every datagram whose first byte has its top bit clear is a control datagram, and that byte is its id; so conversations have ids
/// with that bit set.
/// </remarks>
public static class KcpUtil {
    internal const byte Sync1Id = 1, Sync2Id = 2, Sync3Id = 3, SyncFId = 4, ResetId = 6;
    internal const int SyncFSize = 18;

    /// <summary>How long each answer has. Tests end it themselves.</summary>
    internal static Func<CancellationTokenSource> TimeForAnswer = static () => new(300);

    const int SocketBufferSize = 204_800;
    const int Attempts = 5;
    const int LongestSync = 48;
    const int DatagramBufferSize = 128;

    internal static readonly byte[] SYNC1_MESSAGE = [Sync1Id, 0, 1, .. new byte[15]];
    internal static readonly byte[] SYNCF_MESSAGE = [SyncFId, .. new byte[SyncFSize - 1]];

    /// <summary>Tells the gate that the client is there. Never changed.</summary>
    internal static readonly byte[] KCP_HEARTBEAT_DATA = [.. SYNCF_MESSAGE];

    public static bool IsControlConv(uint conv) => (conv & 0x80) == 0;

    public static (byte RdcMode, byte ErrorCode, byte AddrType) ParseStatusByte(byte statusByte) =>
        ((byte)(statusByte & 3), (byte)(statusByte >> 3 & 7), (byte)(statusByte >> 6));

    public static byte EncodeStatusByte(byte rdcMode, byte errorCode, byte addrType) => (byte)(rdcMode & 3 | (errorCode & 7) << 3 | addrType << 6);

    /// <summary>The length of a Sync2 or Sync3, which ends with an address.</summary>
    static int SyncSize(byte statusByte) => (statusByte >> 6) switch {
        0 => 30,
        1 => 36,
        2 => LongestSync,
        int type => throw new InvalidOperationException($"Invalid address type from SYNC2: {type}"),
    };

    /// <summary>Fails with connection refused when the gate does not answer, or refuses.</summary>
    public static async Task<KcpSocket> Connect(IPEndPoint endpoint, IExecutor sendLoop, IExecutor recvLoop, KcpConfig? kcpConfig) {
        Log.Info("new udp socket");
        var udpSocket = new Socket(endpoint.AddressFamily, SocketType.Dgram, ProtocolType.Udp) { Blocking = false };
        var sync = new byte[DatagramBufferSize];
        try {
            udpSocket.SendBufferSize = udpSocket.ReceiveBufferSize = SocketBufferSize;
            udpSocket.Connect(endpoint);
            Sync2Response sync2 = await SendSync1AndRecvSync2(udpSocket, SYNC1_MESSAGE, sync).ConfigureAwait(false);
            if (sync2.ErrorCode != ErrorCode.Success) throw new SocketException((int)SocketError.ConnectionRefused);

            byte[] sync3 = CreateSync3Message(sync, kcpConfig?.RedundancyMode ?? RdcMode.Auto);
            if (await SendSync3AndRecvSyncF(udpSocket, sync3).ConfigureAwait(false) != ErrorCode.Success) {
                throw new SocketException((int)SocketError.ConnectionRefused);
            }
            // The runtime stopped in the meantime: nobody would ever drive or close the socket.
            if (sendLoop is SingleThreadEventExecutor { IsShuttingDown: true }) throw new SocketException((int)SocketError.OperationAborted);
            return new KcpSocket(udpSocket, sendLoop, recvLoop, sync2.UniqueID, sync2.Conv, kcpConfig);
        } catch {
            udpSocket.Dispose();
            throw;
        }
    }

    /// <summary>The first step. On success the gate's offer lies at the start of the buffer.</summary>
    internal static async Task<Sync2Response> SendSync1AndRecvSync2(Socket udpSocket, byte[] sync1, byte[] recvBuffer) {
        ErrorCode result = await Exchange(udpSocket, sync1, recvBuffer, JudgeSync2, "SendSync1AndRecvSync2 timeout", "sync2").ConfigureAwait(false);
        return result != ErrorCode.Success
            ? new Sync2Response(result, 0, 0)
            : new Sync2Response(result, BinaryPrimitives.ReadUInt32LittleEndian(recvBuffer.AsSpan(18)),
                BinaryPrimitives.ReadUInt64LittleEndian(recvBuffer.AsSpan(22)));
    }

    internal static Verdict JudgeSync2(ReadOnlySpan<byte> answer) {
        if (answer.IsEmpty || answer[0] != Sync2Id) return Verdict.Ignore;
        if (answer.Length is not (30 or 36 or LongestSync)) return Verdict.AskAgain;
        (_, byte errorCode, byte addressType) = ParseStatusByte(answer[1]);
        if (errorCode != 0) return Verdict.Refused;
        // Its echo would be filled up with whatever lies behind it in the buffer.
        return addressType < 3 && answer.Length < SyncSize(answer[1]) ? Verdict.AskAgain : Verdict.Accepted;
    }

    /// <summary>The gate's offer, taken: with the next conversation id and our redundancy mode.</summary>
    internal static byte[] CreateSync3Message(ReadOnlySpan<byte> sync2Message, RdcMode rdcMode) {
        byte[] sync3 = sync2Message[..SyncSize(sync2Message[1])].ToArray();
        sync3[0] = Sync3Id;
        sync3[1] = (byte)(sync3[1] & 0xC0 | (byte)rdcMode & 3);
        Span<byte> conv = sync3.AsSpan(18, 4);
        BinaryPrimitives.WriteUInt32LittleEndian(conv, BinaryPrimitives.ReadUInt32LittleEndian(conv) + 1);
        return sync3;
    }

    /// <summary>The last step.</summary>
    internal static Task<ErrorCode> SendSync3AndRecvSyncF(Socket udpSocket, byte[] sync3) =>
        Exchange(udpSocket, sync3, new byte[DatagramBufferSize], JudgeSyncF, "SendSync3AndRecvSyncF timeout", "syncf");

    internal static Verdict JudgeSyncF(ReadOnlySpan<byte> answer) => answer switch {
        [SyncFId, 0, ..] => Verdict.Accepted,
        [SyncFId, _, ..] => Verdict.Refused,
        // The gate repeats its offer: our answer has not arrived.
        [SyncFId or Sync2Id, ..] => Verdict.AskAgain,
        _ => Verdict.Ignore,
    };

    /// <summary>Sends the request until an answer decides, five times at most.</summary>
    static async Task<ErrorCode> Exchange(Socket udpSocket, byte[] request, byte[] answer, Judge judge, string timeoutText, string expected) {
        for (int attempt = 1; attempt <= Attempts; attempt++) {
            using var timeout = TimeForAnswer();
            try {
                await udpSocket.SendAsync(request).ConfigureAwait(false);
                while (true) {
                    int length = await udpSocket.ReceiveAsync(answer, timeout.Token).ConfigureAwait(false);
                    Verdict verdict = judge(answer.AsSpan(0, length));
                    if (verdict == Verdict.Accepted) return ErrorCode.Success;
                    if (verdict == Verdict.Refused) return ErrorCode.Fail;
                    if (verdict == Verdict.AskAgain) break;
                    if (length == 0) Log.Warn($"received empty data, cancletoken:{timeout.Token.GetHashCode()}, continuing to receive");
                    else Log.Warn($"received unexpected message, len: {length}, type: {answer[0]}, "
                        + $"cancletoken:{timeout.Token.GetHashCode()}, continuing to receive");
                }
            } catch (OperationCanceledException) {
                // Lost on the way there or back.
            } catch (SocketException e) {
                Log.Warn($"socket exception in receive loop: {e.Message}, cancletoken:{timeout.Token.GetHashCode()}");
                if (attempt == Attempts) return ErrorCode.Fail;
            } catch (Exception e) {
                Log.Warn($"exception throwed when receiving {expected}, exception: {e.Message}");
                return ErrorCode.Fail;
            }
        }
        Log.Warn(timeoutText);
        return ErrorCode.Timeout;
    }

    delegate Verdict Judge(ReadOnlySpan<byte> answer);

    internal enum Verdict {
        Accepted,
        Refused,
        AskAgain,
        Ignore,
    }

    internal enum ErrorCode {
        Success,
        Timeout,
        Fail,
    }

    internal readonly record struct Sync2Response(ErrorCode ErrorCode, uint Conv, ulong UniqueID);
}
