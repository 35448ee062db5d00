/*
 * Supplies the fixed version text that IOManager logs when it starts.
 */
namespace Kestrix.Core;

public static class KestrixVersion {
    public static string GetVersion() => "v3.5.50-tq5";
}
