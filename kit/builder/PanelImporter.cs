/*
 * Translates a ".panel.json" file into the text of an object file, with one object per node and
 * the nesting kept as children. Import makes the root, and Nodes and Node call each other down the
 * tree, sharing one counter that numbers the nodes. For each node, Kind picks the script and fills
 * in what belongs to that kind, Take copies the values that are set, and Made wraps the result as
 * an object with a single component.
 */
using System.Text.Json.Nodes;
using Engine;

namespace Builder;

/// <summary>
/// Panels that hover over the world. Each node is an "image", a "text", a "row" or a "column" (with the room between its nodes), and has others in
/// "nodes". An image with "around" is as large as the first of them and so much more.
/// </summary>
sealed class PanelImporter : IImporter {
    internal static readonly string[] Names = ["scale", "priority", "nodes"];
    internal static readonly string[] ImageNames = ["name", "image", "size", "at", "pivot", "anchor", "active", "nodes", "colour", "clickable", "around"];
    internal static readonly string[] TextNames = ["name", "text", "height", "at", "pivot", "anchor", "active", "nodes", "colour",
        "fontSize", "style", "letterSpacing", "lineSpacing", "widest", "wraps", "shrinks"];
    internal static readonly string[] LineNames = ["name", "row", "column", "size", "at", "pivot", "anchor", "active", "nodes", "align", "reversed"];

    const string Ending = ".panel.json";

    public int Version => 1;
    public bool Takes(string path) => path.EndsWith(Ending, StringComparison.Ordinal);

    public void Import(Source file) {
        var panel = file.Node;
        panel.Allow(Names);
        // The root counts as one, and the nodes are numbered from 1. An image that holds two texts
        // gets 1 and the texts 2 and 3, so the root's count is 4. It is complete only after Nodes
        // has returned.
        int count = 1;
        var below = Nodes(panel, ref count, inLine: false);
        var widget = new JsonObject { ["m_iChildCount"] = count };
        Take(panel, widget, ("scale", "m_kScaleRange"), ("priority", "m_iPriority"));
        string name = Path.GetFileName(file.Path)[..^Ending.Length];
        // For "hud/lamp.panel.json" this adds "hud/lamp.object.json", with "lamp" as the name of
        // its root.
        file.AddText(file.Path[..^Ending.Length] + ".object.json", Made(name, "HUDPrefabScriptPanel", "m_kPanel", widget, below).ToJsonString());
    }

    static JsonArray Nodes(ContentNode of, ref int count, bool inLine) {
        var all = new JsonArray();
        foreach (var node in of.Get("nodes")?.List ?? []) all.Add(Node(node, ref count, inLine));
        return all;
    }

    // Numbers go from top to bottom, as the file is read.
    static JsonObject Node(ContentNode node, ref int count, bool inLine) {
        // A text gives only its height, so its width is 0 here. What is left out counts as 0.
        float[] size = node.Get("size")?.Numbers(2) ?? [0, node.Get("height")?.Number ?? 0], at = node.Get("at")?.Numbers(2) ?? [0, 0];
        // Parsed once for each use below, because a JsonNode can have only one parent.
        string middle = inLine ? "[0, 0]" : "[0.5, 0.5]";
        var widget = new JsonObject {
            ["m_iNodeIdx"] = count++, ["m_kRect"] = new JsonArray(at[0], at[1], size[0], size[1]),
            ["m_kPivot"] = JsonNode.Parse(middle), ["m_kAnchor"] = JsonNode.Parse(middle)
        };
        // Comes after the defaults, so that a pivot or anchor in the file replaces them.
        Take(node, widget, ("pivot", "m_kPivot"), ("anchor", "m_kAnchor"), ("active", "m_bActive"));
        var (script, member) = Kind(node, widget);
        // Kind has to run first, as it names the member and fills the widget. A node without a
        // name is called after its member: "m_kImage" gives "Image". Only the direct nodes of a
        // row or column count as in line.
        return Made(node.Get("name")?.Text ?? member[3..], script, member, widget, Nodes(node, ref count, member == "m_kLayout"));
    }

    static (string Script, string Member) Kind(ContentNode node, JsonObject widget) {
        if (node.Get("image") is { } image) {
            node.Allow(ImageNames);
            widget["mainSprite"] = new JsonObject { ["m_kSprite"] = image.Text };
            Take(node, widget, ("colour", "m_kColor"), ("clickable", "m_bClickable"));
            if (node.Get("around")?.Numbers(2) is { } around) {
                widget["m_bUseChildSize"] = true;
                // The cast cuts off fractions: 12.9 becomes 12.
                widget["m_iHorizontalPadding"] = (int)around[0];
                widget["m_iVerticalPadding"] = (int)around[1];
            }
            return ("HUDPrefabScriptImage", "m_kImage");
        }
        if (node.Get("text") != null) {
            node.Allow(TextNames);
            // Written even if the file says nothing of it, whereas the other values of a text are
            // then left out.
            widget["m_iLetterSpacing"] = 0;
            Take(node, widget,
                ("text", "m_kStrText"), ("colour", "m_kFontColor"), ("fontSize", "m_iFontSize"), ("style", "m_kSDFCfgName"),
                ("letterSpacing", "m_iLetterSpacing"), ("lineSpacing", "m_fLineSpacing"),
                ("widest", "m_iMaxWidth"), ("wraps", "m_bAutoSize"), ("shrinks", "m_bAutoScale"));
            return ("HUDPrefabScriptText", "m_kText");
        }
        bool isRow = node.Get("row") != null;
        if (!isRow && node.Get("column") == null) throw node.Fault("expected an \"image\", a \"text\", a \"row\" or a \"column\"");
        // Without a "size" the layout is told to adjust its own; the rectangle made in Node then
        // has 0 for both sides.
        node.Allow(LineNames);
        (widget["m_eLayoutType"], widget["m_bAdjustSize"]) = (isRow ? "Horizontal" : "Vertical", node.Get("size") == null);
        // The value of "row" or "column" is itself the spacing, and "align" goes to the member for
        // the layout's own direction.
        Take(node, widget,
            (isRow ? "row" : "column", "m_fSpacing"), ("align", isRow ? "m_eHorizontalAlign" : "m_eVerticalAlign"), ("reversed", "m_bReverseAlign"));
        return ("HUDPrefabScriptLayout", "m_kLayout");
    }

    /// <summary>
    /// Names that the node lacks leave the widget as it was, which is what keeps the defaults set
    /// before. The kind of the value decides how it is written: text, number, list of numbers, and
    /// anything else as a Bool.
    /// </summary>
    static void Take(ContentNode from, JsonObject to, params ReadOnlySpan<(string Name, string Member)> members) {
        foreach (var (name, member) in members)
            if (from.Get(name) is { } value)
                to[member] = value.IsText ? value.Text
                    : value.IsNumber ? value.Number
                    : value.IsList ? new JsonArray([.. value.List.Select(static n => (JsonNode)n.Number)])
                    : value.Bool;
    }

    static JsonObject Made(string name, string script, string member, JsonObject widget, JsonArray children) =>
        new() { ["name"] = name, ["components"] = new JsonArray(new JsonObject { ["type"] = script, [member] = widget }), ["children"] = children };
}
