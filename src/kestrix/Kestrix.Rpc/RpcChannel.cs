using System.Runtime.ExceptionServices;
using Kestrix.Core;
using Kestrix.Logging;

namespace Kestrix.Rpc;

/// <summary>Turns the received stream into frames, and converts the stream in both directions once that is switched on.</summary>
public class RpcChannel(Handler? handler) : Channel(handler) {
    const int MostBadFrames = 100;
    const int MostPacked = 16;

    readonly RpcParser _parser = new();
    volatile Convertor? _convertor;
    bool _enableSendConvertor;
    volatile bool isRefused;
    int badFrames; // beyond those that a good one has made up for

    /// <summary>Whether the bytes at hand were converted. Only while frames are parsed.</summary>
    protected bool IsConverted { get; private set; }

    /// <summary>What the peer may send in one frame.</summary>
    protected int LongestFrame { set => _parser.LongestBody = value; }

    /// <summary>
    /// The peer may not send more than that in a few bytes which unpack to many times as many. For gates, where it would be work that holds up all others.
    /// </summary>
    protected int LongestPacked { get; set; } = int.MaxValue;

    /// <summary>Whether it is one of many, whose memory counts.</summary>
    protected bool SparesMemory { get; set; }

    /// <summary>About how many bytes the stream's conversion takes.</summary>
    protected int ConvertorSize => _convertor?.Size ?? 0;

    /// <summary>See <see cref="Compressor.Rest"/>. On the thread that sends.</summary>
    public void Rest() => _convertor?.Rest();

    /// <summary>How many bytes of a frame are kept until the rest arrives.</summary>
    protected int Unfinished => _parser.Unfinished;

    /// <summary>Ends the connection and says why.</summary>
    public void Refuse(string why) {
        if (isRefused) return;
        Log.Error($"{why}; the connection is closed");
        End();
    }

    /// <summary>Closes the connection. Nothing that it still brings is read.</summary>
    protected void End() {
        if (Connection is not { } connection) return;
        isRefused = true;
        connection.Abort();
    }

    /// <summary>
    /// Converts everything received from now on. Sending follows one frame later: the next one, which tells the gate, still goes out plain.
    /// </summary>
    public void EnableConvertor(byte[]? encryptKey, bool enableCompress) {
        if (encryptKey == null && !enableCompress) return;
        Convertor convertor = _convertor ?? new Convertor();
        if (enableCompress) convertor.SetCompress(SparesMemory);
        if (encryptKey != null) convertor.SetEncryptKey(encryptKey);
        _convertor = convertor;
    }

    /// <summary>The connection has ended, and nothing is sent or read any more. Without this its memory stays until the collector comes by.</summary>
    public void Release() {
        _convertor?.Dispose();
        _convertor = null;
    }

    internal bool HasConvertor => _convertor != null;

    /// <summary>The frame before has been sent; converts from now on.</summary>
    public void CheckChannelUpdated() {
        if (_convertor != null) _enableSendConvertor = true;
    }

    public override bool OnMessage(byte[] data, int length) {
        if (isRefused) return false;
        if (_convertor is not { } convertor) return OnProcessMessage(data, 0, length);

        if (!IsConverted && !_parser.IsBetweenFrames) {
            Refuse("a frame that began plain goes on encrypted");
            return false;
        }
        IsConverted = true;
        ArraySegment<byte> plain = convertor.ConvertInputData(data, length, IOManager.ArrayPool);
        if (plain.Array == null) {
            Log.Error("convert to input data failed");
            Connection?.Abort();
            return false;
        }
        try {
            if (plain.Count > LongestPacked && plain.Count / MostPacked > length) {
                Refuse($"{length} bytes unpack to {plain.Count}");
                return false;
            }
            return OnProcessMessage(plain.Array, plain.Offset, plain.Count);
        } finally {
            if (plain.Array != data) IOManager.ArrayPool.Return(plain.Array);
        }
    }

    /// <summary>A bad frame does not cost the ones behind it: their borders are known.</summary>
    bool OnProcessMessage(byte[] data, int offset, int count) {
        bool good = true;
        ExceptionDispatchInfo? failure = null;
        for (int cursor = offset, end = offset + count; cursor < end && !isRefused;) {
            switch (_parser.Parse(data, cursor, end - cursor, ref cursor)) {
                case ParseResult.Success:
                    try {
                        if (OnParse(_parser.Payload(), _parser.PayloadLength())) {
                            if (badFrames > 0) badFrames--;
                            break;
                        }
                        if (Handler != null) Log.Warn("handle rpc frame data error");
                    } catch (Exception e) {
                        failure ??= ExceptionDispatchInfo.Capture(e);
                    }
                    good = false;
                    // Without a handler we are on our way out, and still send our last words.
                    if (++badFrames > MostBadFrames && Handler != null) Refuse("the peer sends hardly anything that can be understood");
                    break;
                case ParseResult.Failure:
                    Log.Warn("parse rpc frame data error");
                    // Nothing behind a wrong length can be understood any more.
                    Connection?.Abort();
                    return false;
            }
        }
        failure?.Throw();
        return good;
    }

    /// <summary>Takes one frame's body; false when it is refused.</summary>
    protected virtual bool OnParse(byte[] data, int size) => false;

    /// <summary>Only on the worker thread, which sends the frames of all callers in order.</summary>
    public void SendChannelData(byte[] data, int start, int count, bool pooled) {
        if (_convertor is { } convertor && _enableSendConvertor) {
            bool converted = convertor.ConvertOutputData(data, start, count, out byte[] output, out start, out count);
            if (pooled && output != data) IOManager.ArrayPool.Return(data);
            if (!converted) {
                Log.Error("convert to output data failed");
                // The peer could not follow the stream any more.
                Connection?.Abort();
                return;
            }
            (data, pooled) = (output, true);
        }
        SendAsync(data, start, count, pooled);
    }
}
