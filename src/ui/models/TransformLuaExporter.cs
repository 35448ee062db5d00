/*
 * Exports the pose and display settings of one model node as an entry of a Lua table file. OnStart
 * hands the component to UIModelRenderManager; TrySaveSettingsToLua asks that manager for the
 * entry's key, reads the file by lines, and lets Content copy the other entries and append the one
 * built from Values. The file is edited as text, not parsed, so the next export relies on the line
 * layout that Content writes.
 */
using System.Globalization;
using System.Numerics;
using System.Text;
using Client.Stage;
using Client.UI;
using Engine;
using Engine.Scenes;

namespace Client.UI;

/// <summary>Which nodes an export is for.</summary>
public enum ExportRangeType { AllModelsInScene, CurrentModelAndAllMounts, SingleModelAndMount, WardRobeType, WardRobeRealID, DefaultModelConfig }

/// <summary>Writes how a model stands in the interface into a table of the scripts, as one entry by its key.</summary>
public partial class TransformLuaExporter : Component {
    [Stored] public string outputDirectory = "Assets/Script/LuaScript/Config/Define";
    [Stored] public string fileName = "Lua_ModelTransformDefine.lua";
    [Stored] public bool includeInactive = true;
    /// <summary>
    /// This and planId only help to choose the key; neither is written into the entry.
    /// </summary>
    [Stored] public ExportRangeType exportRangeType = ExportRangeType.DefaultModelConfig;
    /// <summary>
    /// Gates the whole camera block: place, rotation, field of view, the two offset distances,
    /// cameraLerpTime and its curve.
    /// </summary>
    [Stored] public bool includeCameraOffset;
    [Stored] public bool isAbsoluteCameraControl = true;
    [Stored] public float maxOffsetNearDistance, maxOffsetFarDistance;
    [Stored] public int planId;
    [Stored] public float cameraLerpTime;
    [Stored] public string? bindBoneName;
    [Stored] public bool isControlOutlineSize;
    [Stored] public float outlineSize = 2;
    [Stored] public Vector4 cameraLerpBezier = new(0.25f, 0.1f, 0.25f, 1);
    [Stored] public float updateTime;
    [Stored] public Vector4 rotationLerpBezier = new(0.25f, 0.1f, 0.25f, 1);
    [Stored] public bool isShowFloorMirror, isShowShadow;
    [Stored] public string showSceneName = "";
    [Stored] public Transform? exportNode;
    /// <summary>
    /// Used, like exportNodeLocalPosition, only while exportNode isn't alive; a live node gives its
    /// own name and place.
    /// </summary>
    [Stored] public string exportNodeName = "";
    [Stored] public Vector3 exportNodeLocalPosition;
    [Stored] public string tipsText = "";

    static UIModelRenderManager Models => UIModelRenderManager.Instance;

    protected override void OnStart() => Models.DeserializationTransformLuaExporter(Transform, this);

    /// <summary>
    /// True only after the file is written. On false, absoluteFilePath may be filled already, since
    /// it is set before the file is read.
    /// </summary>
    public bool TrySaveSettingsToLua(out string absoluteFilePath, out string canvasKey, out string errorMessage) {
        (absoluteFilePath, errorMessage) = ("", "");
        canvasKey = Models.GetTransformKey.Ask(one => one(Transform, exportRangeType, planId), "");
        if (canvasKey.Length == 0) {
            errorMessage = "导出失败: 1、请保证这是模型绑定的节点 \n 2、保证选择的输出类型正确 \n 3、保证确定有绑定的外观ID";
            return false;
        }
        try {
            string folder = Path.IsPathRooted(outputDirectory) ? outputDirectory : Path.Combine(Path.GetDirectoryName(Folders.Program)!, outputDirectory);
            Directory.CreateDirectory(folder);
            absoluteFilePath = Path.Combine(folder, fileName);
            string[] before = File.Exists(absoluteFilePath) ? File.ReadAllLines(absoluteFilePath) : [];
            int end = Array.FindLastIndex(before, static line => line.Trim().Length > 0);
            // end is the last line that isn't blank: -1 for a missing or blank file, 0 for a
            // single line. Both cases start from an empty table.
            if (end < 1) (before, end) = (["return {", "}"], 1);
            // New entries go in before this brace, so a file that ends otherwise is refused and
            // stays as it is.
            if (before[end].Trim() != "}") {
                errorMessage = $"保存失败: the last line of {absoluteFilePath} isn't \"}}\"";
                return false;
            }
            // The span stops before the closing brace, which Content writes again. The text is
            // complete before the file is opened for writing, so an exception in Values leaves the
            // old file untouched.
            File.WriteAllText(absoluteFilePath, Content(before.AsSpan(0, end), canvasKey), new UTF8Encoding(false));
            return true;
        } catch (Exception e) {
            errorMessage = (e is IOException ? "IO 写入失败: " : "保存失败: ") + e.Message;
            return false;
        }
    }

    // All other entries as they were, then this one at the end.
    string Content(ReadOnlySpan<string> before, string key) {
        var text = new StringBuilder();
        bool drops = false;
        foreach (string line in before) {
            string trimmed = line.Trim();
            // A line with a key decides anew; lines without one keep the decision. Keys are read
            // in their escaped form, so the comparison needs the escaped key.
            if (KeyOf(trimmed) is { } found) drops = found == Escaped(key);
            // A dropped entry ends with the first line that starts with "},", which goes too.
            // Vector values start with their name on one line, so they don't end it early.
            if (!drops) text.Append(line).Append('\n');
            else if (trimmed.StartsWith("},", StringComparison.Ordinal)) drops = false;
        }
        // The entry moves to the end even if its key stood further up. Its closing "}," needs a
        // line of its own, or the next export can't find where it stops.
        text.Append($"    [\"{Escaped(key)}\"] = {{\n");
        foreach (var (name, value) in Values()) text.Append($"        {name} = {value},\n");
        return text.Append("  },\n}").ToString();
    }

    static string? KeyOf(string line) {
        int open = line.IndexOf("[\"", StringComparison.Ordinal), close = line.IndexOf("\"]", StringComparison.Ordinal);
        // For ["ab"] = { open is 0 and close is 4, so the slice from 2 to 4 gives ab. The check on
        // close prevents a negative length.
        return open < 0 || close < open + 2 ? null : line[(open + 2)..close];
    }

    IEnumerable<(string Name, string Value)> Values() {
        if (tipsText.Length > 0) yield return ("tipsText", Quoted(tipsText));
        if (isShowShadow) {
            yield return ("isShowShadow", "true");
            if (Below(Transform).FirstOrDefault(static t => t.Name.ToLowerInvariant() is "shadowplane" or "shadowplane(clone)") is { } plane) {
                yield return ("shadowLocalPosition", Numbers(plane.LocalPosition));
                yield return ("shadowLocalRotation", Numbers(plane.LocalEulerAngles));
                yield return ("shadowLocalScale", Numbers(plane.LocalScale));
            }
        }
        // Relative to the model's world position: a node at (1, 2, 0) with the model at (1, 0, 0)
        // gives y = 2 and zeros.
        yield return ("offsetPosition", Numbers(Transform.Position - Models.GetModelWorldPos(Transform)));
        yield return ("rotation", Numbers(Transform.LocalEulerAngles));
        yield return ("scale", Numbers(Transform.LocalScale));
        if (updateTime > 0) {
            yield return ("updateTime", Number(updateTime));
            yield return ("rotationLerpBezier", Curve(rotationLerpBezier));
        }
        if (exportNode.Alive() || exportNodeName.Length > 0) {
            string name = (exportNode.Alive() ? exportNode.Name : exportNodeName).ToLowerInvariant();
            int clone = name.IndexOf("(clone)", StringComparison.Ordinal);
            // Everything from "(clone)" on is cut after lowering the case: Sofa(Clone) becomes
            // sofa.prefab.
            yield return ("exportNodeName", Quoted((clone < 0 ? name : name[..clone]) + ".prefab"));
            // A live node is measured in the space of this node's parent; without a parent its
            // world position is taken.
            var place = !exportNode.Alive() ? exportNodeLocalPosition : Transform.Parent?.ToLocal(exportNode.Position) ?? exportNode.Position;
            yield return ("exportNodeLocalPosition", Numbers(place));
        }
        if (SceneObject.GetBelow<RD_Visible_Animator>(true) is { m_bEnable2DSimulation: false }) yield return ("not2DSimulation", "true");
        if (includeCameraOffset && Models.m_kModelCamera is { } camera && camera.Alive()) {
            yield return ("cameraOffset", Numbers(camera.Transform.LocalPosition));
            yield return ("cameraRotation", Numbers(camera.Transform.LocalEulerAngles));
            if (maxOffsetNearDistance > 0) yield return ("maxOffsetNearDistance", Plain(maxOffsetNearDistance));
            if (maxOffsetFarDistance > 0) yield return ("maxOffsetFarDistance", Plain(maxOffsetFarDistance));
            if (cameraLerpTime > 0) {
                yield return ("cameraLerpTime", Plain(cameraLerpTime));
                yield return ("cameraLerpBezier", Curve(cameraLerpBezier));
            }
            yield return ("cameraFOV", Plain(camera.FieldOfView));
        }
        if (!string.IsNullOrEmpty(bindBoneName)) yield return ("bindBoneName", Quoted(bindBoneName));
        if (isShowFloorMirror) yield return ("isShowFloorMirror", "true");
        if (isControlOutlineSize) yield return ("outlineSize", Plain(outlineSize));
        if (!isAbsoluteCameraControl) yield return ("isAbsoluteCameraControl", "false");
    }

    static IEnumerable<Transform> Below(Transform of) {
        for (int i = 0; i < of.ChildCount; i++) {
            yield return of.Child(i);
            foreach (var deeper in Below(of.Child(i))) yield return deeper;
        }
    }

    /// <summary>
    /// At most five decimals, so 0.1234567 becomes 0.12346. The invariant culture keeps the decimal
    /// point, as a comma would separate two values in Lua.
    /// </summary>
    static string Number(float n) => n.ToString("0.#####", CultureInfo.InvariantCulture);
    static string Plain(float n) => n.ToString(CultureInfo.InvariantCulture);
    static string Numbers(Vector3 v) => $"{{ x = {Number(v.X)}, y = {Number(v.Y)}, z = {Number(v.Z)} }}";
    static string Curve(Vector4 v) => $"{{ x1 = {Number(v.X)}, y1 = {Number(v.Y)}, x2 = {Number(v.Z)}, y2 = {Number(v.W)} }}";
    static string Quoted(string text) => $"\"{Escaped(text)}\"";

    // A text must not end the literal that it stands in.
    internal static string Escaped(string text) => text.Replace("\\", "\\\\").Replace("\"", "\\\"").Replace("\r", "\\r").Replace("\n", "\\n");
}
