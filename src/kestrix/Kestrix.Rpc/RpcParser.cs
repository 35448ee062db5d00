using System.Buffers.Binary;
using Kestrix.Logging;

namespace Kestrix.Rpc;

public enum ParseResult {
    /// <summary>A whole body lies in the payload.</summary>
    Success,
    Failure,

    /// <summary>All input was used; more is needed.</summary>
    Indeterminate,
}

/// <summary>Cuts the received stream into frames: a 32-bit length, then so many bytes.</summary>
public sealed class RpcParser {
    public const int MaxBodySize = 0x1000000;

    const int SpareSize = 1 << 16;

    readonly byte[] _headBuf = new byte[4];
    byte[] _bodyBuf = new byte[1024];
    ParseState _state = ParseState.HEAD;
    int _headPos;
    int _bodyPos;
    int _needSize;

    /// <summary>A longer body is a failure.</summary>
    public int LongestBody { get; set; } = MaxBodySize;

    /// <summary>How many bytes of a body are kept until the rest arrives.</summary>
    public int Unfinished => _state == ParseState.BODY ? _bodyPos : 0;

    public bool IsBetweenFrames => _state == ParseState.HEAD && _headPos == 0;

    public byte[] Payload() => _bodyBuf;

    public int PayloadLength() => _bodyPos;

    /// <summary>Adds the number of bytes used to <paramref name="consumeSize"/>.</summary>
    public ParseResult Parse(byte[] buf, int start, int size, ref int consumeSize) => _state switch {
        ParseState.HEAD => ParseHead(buf.AsSpan(start, size), ref consumeSize),
        ParseState.BODY => ParseBody(buf.AsSpan(start, size), ref consumeSize),
        _ => ParseResult.Failure,
    };

    ParseResult ParseHead(ReadOnlySpan<byte> input, ref int consumeSize) {
        int take = Math.Min(4 - _headPos, input.Length);
        input[..take].CopyTo(_headBuf.AsSpan(_headPos));
        consumeSize += take;
        _headPos += take;
        if (_headPos < 4) return ParseResult.Indeterminate;

        _headPos = 0;
        _bodyPos = 0;
        _needSize = BinaryPrimitives.ReadInt32LittleEndian(_headBuf);
        if (_needSize >= 0 && _needSize <= LongestBody) {
            if (_bodyBuf.Length > SpareSize && _needSize < SpareSize) _bodyBuf = new byte[SpareSize]; // what a long body needed goes with it
            _state = ParseState.BODY;
            return ParseResult.Indeterminate;
        }
        Log.Error($"RpcParser try to parse body size {_needSize}");
        _state = ParseState.FAILED;
        return ParseResult.Failure;
    }

    ParseResult ParseBody(ReadOnlySpan<byte> input, ref int consumeSize) {
        int take = Math.Min(_needSize, input.Length);
        // As the bytes come: a length alone costs nothing.
        if (_bodyBuf.Length < _bodyPos + take) Array.Resize(ref _bodyBuf, Math.Min(_bodyPos + _needSize, Math.Max(2 * _bodyBuf.Length, _bodyPos + take)));

        input[..take].CopyTo(_bodyBuf.AsSpan(_bodyPos));
        consumeSize += take;
        _bodyPos += take;
        _needSize -= take;
        if (_needSize > 0) return ParseResult.Indeterminate;
        _state = ParseState.HEAD;
        return ParseResult.Success;
    }

    enum ParseState {
        HEAD,
        BODY,
        FAILED,
    }
}
