/*
 * Turns a tree of object nodes into an indented XML report, as a string or straight into a given
 * writer. Both ways run through the same Export, which writes the totals and hands the root to
 * Write; that calls itself for the children, so elements nest as the nodes do. Names and values
 * pass through a filter first, because XML has characters it can't hold.
 */
using System.Globalization;
using System.Text;
using System.Xml;

namespace MemoryAnalyzer;

/// <summary>Writes what the analyzer saw as XML.</summary>
public sealed class XmlExporter {
    const int LongestValue = 100;

    /// <summary>
    /// Over a TextWriter the declaration names the encoding of that writer and not this one, so the
    /// string report depends on Utf8StringWriter to say UTF-8.
    /// </summary>
    internal static readonly XmlWriterSettings Form = new() { Indent = true, IndentChars = "  ", Encoding = new UTF8Encoding(false) };

    /// <summary>The report of one object.</summary>
    public string Export(ObjectNode rootNode, long totalSize, int totalObjects) {
        using var text = new Utf8StringWriter();
        // The XmlWriter inside is disposed before this call returns, which flushes it; only then
        // does the text hold the whole report.
        Export(text, rootNode, totalSize, totalObjects);
        return text.ToString();
    }

    /// <summary>The same straight into a file, for objects with much below them.</summary>
    internal static void Export(TextWriter into, ObjectNode rootNode, long totalSize, int totalObjects) {
        using var writer = XmlWriter.Create(into, Form);
        writer.WriteStartDocument();
        writer.WriteStartElement("MemoryAnalysis");
        writer.WriteAttributeString("timestamp", Now);
        writer.WriteAttributeString("totalSize", Text(totalSize));
        writer.WriteAttributeString("totalObjects", Text(totalObjects));
        Write(writer, rootNode);
        writer.WriteEndElement();
        writer.WriteEndDocument();
    }

    /// <summary>An object with all below it.</summary>
    internal static void Write(XmlWriter writer, ObjectNode node) {
        // Attributes have to come before the first child, since XmlWriter refuses them once an
        // element has content.
        writer.WriteStartElement(node.Type switch { NodeType.RootObject => "Object", NodeType.CollectionItem => "Item", _ => "Field" });
        writer.WriteAttributeString("name", _sanitizeAttribute(node.Name));
        writer.WriteAttributeString("type", _sanitizeAttribute(node.TypeName));
        switch (node.Type) {
            case NodeType.EngineRef or NodeType.ValueType:
                writer.WriteAttributeString("size", Text(node.ShallowSize));
                writer.WriteAttributeString("sizeFormatted", _formatSize(node.ShallowSize));
                if (!string.IsNullOrEmpty(node.Value)) writer.WriteAttributeString("value", _escapeXmlValue(node.Value));
                break;
            // Only the hash is written and no child is visited, so a loop isn't followed from
            // here.
            case NodeType.CircularRef:
                writer.WriteAttributeString("circular", "true");
                writer.WriteAttributeString("refHash", Text(node.CircularRefHash));
                break;
            default:
                writer.WriteAttributeString("hash", Text(node.HashCode));
                writer.WriteAttributeString("shallowSize", Text(node.ShallowSize));
                writer.WriteAttributeString("totalSize", Text(node.TotalSize));
                writer.WriteAttributeString("totalSizeFormatted", _formatSize(node.TotalSize));
                if (!string.IsNullOrEmpty(node.Value)) writer.WriteAttributeString("engineName", _sanitizeAttribute(node.Value));
                foreach (var child in node.Children) Write(writer, child);
                break;
        }
        writer.WriteEndElement();
    }

    internal static string Now => DateTime.Now.ToString("yyyy-MM-dd HH:mm:ss", CultureInfo.InvariantCulture);

    internal static string Text(long number) => number.ToString(CultureInfo.InvariantCulture);

    /// <summary>
    /// 1023 stays in bytes, 1024 is the first in KB and 1048576 the first in MB.
    /// </summary>
    internal static string _formatSize(long bytes) => bytes < 1024 ? $"{bytes} B" : bytes < 1048576 ? $"{bytes / 1024.0:F2} KB" : $"{bytes / 1048576.0:F2} MB";

    // ---- what XML can't carry ----

    internal static string? _sanitizeAttribute(string? text) => string.IsNullOrEmpty(text) ? text : _removeInvalidXmlChars(text);

    /// <summary>
    /// The cut comes before the filter: 130 characters become 100 and three dots, and if the cut
    /// splits a surrogate pair, the filter still sees the lone half.
    /// </summary>
    internal static string? _escapeXmlValue(string? text) =>
        string.IsNullOrEmpty(text) ? text : _removeInvalidXmlChars(text.Length > LongestValue ? text[..LongestValue] + "..." : text);

    internal static string _removeInvalidXmlChars(string text) {
        var clean = new StringBuilder(text.Length);
        for (int i = 0; i < text.Length; i++) {
            char c = text[i];
            // A valid pair is kept whole and the index steps over its second half. A lone half is
            // no XML character and is spelled out below, as U+0001 becomes \x01.
            if (char.IsHighSurrogate(c) && i + 1 < text.Length && char.IsLowSurrogate(text[i + 1])) clean.Append(c).Append(text[++i]);
            else if (XmlConvert.IsXmlChar(c)) clean.Append(c);
            else clean.Append(CultureInfo.InvariantCulture, $"\\x{(int)c:X2}");
        }
        return clean.ToString();
    }
}
