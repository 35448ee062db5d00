using System.Numerics;
using System.Text;

namespace Vexmoor;

/// <summary>Small objects that everybody shares.</summary>
public static class Const {
    public static readonly string[] string0 = [];
    public static readonly string[] linesep = ["\r\n", "\n"];
    public static readonly Vector3[] ve3zero = [];
    public static readonly Encoding UTF8 = new UTF8Encoding(encoderShouldEmitUTF8Identifier: false);

    /// <summary>For text put together on the main thread: clear it before use, be done with it before anybody else runs.</summary>
    public static readonly StringBuilder sb = new(), sb2 = new();
}
