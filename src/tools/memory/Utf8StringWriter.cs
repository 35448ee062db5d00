using System.Globalization;
using System.Text;

namespace MemoryAnalyzer;

/// <summary>Text in memory that will be saved as UTF-8, and says so in its first line.</summary>
public sealed class Utf8StringWriter() : StringWriter(CultureInfo.InvariantCulture) {
    public override Encoding Encoding => Encoding.UTF8;
}
