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

    readonly byte[] _headBuf = new byte[4];
    byte[] _bodyBuf = new byte[1024];
    ParseState _state = ParseState.HEAD;
    int _headPos;
    int _bodyPos;
    int _needSize;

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
        if (_needSize is >= 0 and <= MaxBodySize) {
            _state = ParseState.BODY;
            return ParseResult.Indeterminate;
        }
        Log.Error($"RpcParser try to parse body size {_needSize}");
        _state = ParseState.FAILED;
        return ParseResult.Failure;
    }

    ParseResult ParseBody(ReadOnlySpan<byte> input, ref int consumeSize) {
        // Only at the start of a body: afterwards the buffer holds at least what is missing.
        if (_bodyBuf.Length < _bodyPos + _needSize) Array.Resize(ref _bodyBuf, 2 * _needSize);

        int take = Math.Min(_needSize, input.Length);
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
