/*
 * Converts notice HTML in two passes. Convert2EngineRich first swaps fixed tags and links by plain
 * replacement, then BuildNodes walks the text from one '>' to the next, using FindTag to recognise
 * styled span and div tags and StyleToTMP to translate their styles. A stack holds the open
 * elements, so that each closing tag can emit the markup its start tag called for. The contents of
 * the nodes, joined in order, are the result.
 */
using System.Text;
using System.Text.RegularExpressions;
using Vexmoor;

namespace Utils;

/// <summary>
/// Turns the HTML of notices into the markup of labels: line breaks, emphasis, links, and span and div
/// elements with inline styles. All else stays as it is written.
/// </summary>
public static partial class Html2EngineRich {
    const RegexOptions AnyCase = RegexOptions.IgnoreCase | RegexOptions.CultureInvariant;

    [GeneratedRegex("""<a[^<>]*href="([^"<]*)"[^<>]*>""", AnyCase)] private static partial Regex Link { get; }
    [GeneratedRegex("""<span[^>]*style="([^"]*)"[^>]*>""", AnyCase)] private static partial Regex SpanStart { get; }
    [GeneratedRegex("""<div[^>]*style="([^"]*)"[^>]*>""", AnyCase)] private static partial Regex DivStart { get; }
    /// <summary>
    /// Matches only when the searched stretch ends inside the quotes of a style, as \z stands for
    /// the end of that stretch.
    /// </summary>
    [GeneratedRegex("""<(?:span|div)[^>]*style="[^"]*\z""", AnyCase)] private static partial Regex OpenStyle { get; }

    /// <summary>
    /// The start or semicolon demanded before the property keeps "background-color" from being read
    /// as the text colour.
    /// </summary>
    [GeneratedRegex(@"(?:^|;)\s*color:\s*([^;]+)")] private static partial Regex Colour { get; }
    [GeneratedRegex(@"background-color:\s*([^;]+)")] private static partial Regex Background { get; }
    [GeneratedRegex(@"text-align:\s*([^;]+)")] private static partial Regex Alignment { get; }
    [GeneratedRegex(@"padding-left:\s*([^;]+)px")] private static partial Regex Padding { get; }

    public static string Convert2EngineRich(string htmlStr) {
        ArgumentNullException.ThrowIfNull(htmlStr);
        string text = htmlStr
            .Replace("<br />", "\n", StringComparison.OrdinalIgnoreCase)
            .Replace("<em>", "<i>", StringComparison.OrdinalIgnoreCase)
            .Replace("</em>", "</i>", StringComparison.OrdinalIgnoreCase)
            .Replace("<strong>", "<b>", StringComparison.OrdinalIgnoreCase)
            .Replace("</strong>", "</b>", StringComparison.OrdinalIgnoreCase);
        // The new markup has '>' too, but it is neither span nor div, so BuildNodes passes it on
        // as text.
        text = Link.Replace(text, static match => $"<link={match.Groups[1].Value}><color=blue><u>")
            .Replace("</a>", "</link></color></u>", StringComparison.OrdinalIgnoreCase);

        var result = new StringBuilder();
        foreach (var node in BuildNodes(text)) result.Append(node.Content);
        return result.ToString();
    }

    /// <summary>Texts and tags in order. Elements that are closed have their markup, closing tags without an element are left out.</summary>
    static List<Node> BuildNodes(string text) {
        var nodes = new List<Node>();
        var open = new Stack<Node>();
        int textStart = 0;                              // behind the last tag
        int tagStart = 0;                               // where a tag can begin that has not ended yet
        for (int end = text.IndexOf('>'); end >= 0; end = text.IndexOf('>', end + 1)) {
            // Tags other than span and div, such as <b>, only move tagStart. textStart stays, so
            // they end up in the next text node unchanged.
            if (FindTag(text, tagStart, end) is not { } tag) {
                // A '>' ends every tag but one that is inside its style.
                var unfinished = OpenStyle.Match(text, tagStart, end + 1 - tagStart);
                // In <span style="a>b"> the first '>' lies inside the quotes: the search start
                // stays at '<', and the second '>' then completes the tag.
                tagStart = unfinished.Success ? unfinished.Index : end + 1;
                continue;
            }
            nodes.Add(new Node(text[textStart..tag.Start]));
            // An empty style still counts as a start tag: it adds no markup, but must be pushed so
            // that its closing tag finds it.
            if (tag.Style != null) {
                var start = new Node("") { Element = tag.Element };
                (start.Content, start.Closing) = StyleToTMP(tag.Style);
                nodes.Add(start);
                open.Push(start);
            } else if (open.TryPeek(out var start)) {
                // On a mismatch the element stays on the stack, and the closing tag is logged and
                // dropped.
                if (start.Element == tag.Element) nodes.Add(new Node(open.Pop().Closing));
                else GS_Debug.LogError($"Rich text TryAddNode group failed, {(start.Element == "span" ? SpanStart : DivStart)} </{tag.Element}>");
            }
            textStart = tagStart = end + 1;
        }
        nodes.Add(new Node(text[textStart..]));
        return nodes;
    }

    /// <summary>The tag that ends at that place; a closing one has no style.</summary>
    static Tag? FindTag(string text, int from, int end) {
        // Matches found within this window still give their index in the whole text, which
        // BuildNodes needs for cutting.
        int length = end + 1 - from;
        if (SpanStart.Match(text, from, length) is { Success: true } span) return new Tag("span", span.Index, span.Groups[1].Value);
        if (DivStart.Match(text, from, length) is { Success: true } div) return new Tag("div", div.Index, div.Groups[1].Value);
        var before = text.AsSpan(from, length);
        if (before.EndsWith("</div>", StringComparison.OrdinalIgnoreCase)) return new Tag("div", end - 5, null);
        if (before.EndsWith("</span>", StringComparison.OrdinalIgnoreCase)) return new Tag("span", end - 6, null);
        return null;
    }

    const int WidestPage = 1920;                        // pixels: no page is wider, whatever a notice says

    static (string Opening, string Closing) StyleToTMP(string style) {
        string opening = "", closing = "";
        // Openings are appended and closings put in front, so the pairs nest: red and underlined
        // gives <color=red><u> and </u></color>.
        void Add(string open, string close) => (opening, closing) = (opening + open, close + closing);

        if (Colour.Match(style) is { Success: true } colour) Add($"<color={colour.Groups[1].Value.Trim()}>", "</color>");
        if (style.Contains("text-decoration: underline")) Add("<u>", "</u>");
        if (style.Contains("text-decoration: line-through")) Add("<s>", "</s>");
        if (Background.Match(style) is { Success: true } mark) Add($"<mark={mark.Groups[1].Value.Trim()}>", "</mark>");
        if (Alignment.Match(style) is { Success: true } align) {
            string value = align.Groups[1].Value;
            Add($"<align={(value == "justify" ? "justified" : value)}>", "</align>");
        }
        if (Padding.Match(style) is { Success: true } padding) {
            int pixels = Math.Min(padding.Groups[1].Value.ToInt(), WidestPage);
            // One tab for every 30 pixels begun: 30 gives 1, 31 gives 2, and the cap of 1920 gives
            // 64. Without the check, 0 would give a tab and a large negative number would make the
            // string constructor throw.
            if (pixels > 0) Add(new string('\t', (pixels - 1) / 30 + 1), "");
        }
        return (opening, closing);
    }

    readonly record struct Tag(string Element, int Start, string? Style);

    /// <summary>
    /// Closing waits here, outside the output, until the end of the element turns it into a node of
    /// its own.
    /// </summary>
    sealed class Node(string content) {
        public string Content = content;
        public string Closing = "";
        public string Element = "";
    }
}
