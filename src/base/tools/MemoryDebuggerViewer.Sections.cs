/*
 * Writes memory figures as lines of the panel, asking the buffer factory in the scene and
 * FileStreamNI anew at each drawing. Each Draw method reads its owner's counters and hands them to
 * Counts or Leak, which work out what is in use or was never released. Text goes through Line,
 * which needs the label style that OnGui makes before it draws any content.
 */
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;
using static System.FormattableString;

namespace Vexmoor.Base;

// What a build that counts memory shows: one section for each owner of memory.
public partial class MemoryDebuggerViewer {
    /// <summary>
    /// A double, so that dividing whole bytes by it keeps the fraction; Kilobyte is an int, so 1536
    /// lent bytes show as 1 KB.
    /// </summary>
    const double Megabyte = 1024 * 1024;
    const int Kilobyte = 1024;

    static readonly Colour red = new(1, 0, 0), green = new(0, 1, 0), grey = new(0.5f, 0.5f, 0.5f);

    readonly Dictionary<Colour, GuiStyle> inColour = [];

    protected void DrawBufferFactory() {
        Line("<b>== MemoryBufferFactory ==</b>");
        if (Scene.Find<MemoryBufferFactory>() is not { } factory) {
            Line("(未初始化)", grey);
            return;
        }
        // Both values are in megabytes already and are printed undivided, unlike the byte counts
        // below.
        factory.UserMemoryProfiler(out float used, out float allocated);
        Line(Invariant($"Used: {used:F2} MB | Allocated: {allocated:F2} MB"));
        // Without the test for zero, nothing allocated would give a division by zero; 3 of 4 MB
        // gives 75.0 percent.
        Line(Invariant($"使用率: {(allocated > 0 ? used / allocated : 0):P1}"));
        Gui.Space(5);
        Line("<b>Buffer 池</b>");
        int lent = factory.GetCurUseMemorySize();
        Line($"标准大小: {factory.GetBufferSize() / Kilobyte} KB");
        // The number of buffers is derived from the bytes: 196608 lent at 65536 each are 3.
        Line($"当前借出: {lent / Kilobyte} KB ({lent / factory.GetBufferSize()} 个)");
        Gui.Space(5);
        Line("<b>NativeArray (Block)</b>");
        factory.GetNativeMemoryStats(out long allocCount, out long freeCount, out long allocBytes, out long freeBytes);
        Counts("块", allocCount, freeCount, allocBytes, freeBytes);
        Gui.Space(10);
    }

    protected void DrawNativeFiles() {
        Line("<b>== FileStreamNI (FSNI) ==</b>");
        FileStreamNI.GetMemoryStats(out long allocCount, out long freeCount, out long allocBytes, out long freeBytes);
        Counts("块", allocCount, freeCount, allocBytes, freeBytes, gap: 3);
        Gui.Space(10);
    }

    protected void DrawMaps() {
        Line("<b>== MMapPtr ==</b>");
        FileStreamNI.GetMMapStats(out long allocCount, out long freeCount, out long allocBytes, out long freeBytes);
        Counts("个", allocCount, freeCount, allocBytes, freeBytes, gap: 3);
        Gui.Space(10);
    }

    /// <summary>What was never given back; nothing when all was.</summary>
    protected void DrawWarnings() {
        // Without a factory its leaks count as 0, and those of FileStreamNI are still told.
        var factory = Scene.Find<MemoryBufferFactory>();
        string leaks = Leak("NativeArray", "块", factory?.GetLeakedBlockCount() ?? 0, factory?.GetLeakedBytes() ?? 0)
            + Leak("FSNI", "块", FileStreamNI.GetLeakedBlockCount(), FileStreamNI.GetLeakedBytes())
            + Leak("MMapPtr", "个", FileStreamNI.GetMMapLeakedCount(), FileStreamNI.GetMMapLeakedBytes());
        if (leaks.Length == 0) return;
        Line("<b>[!] 警告</b>");
        Line(leaks);
    }

    /// <summary>
    /// The count alone decides. Each entry ends its own line, so that the caller can simply join
    /// them: 3 blocks of 1572864 bytes in all show as 1.50 MB.
    /// </summary>
    static string Leak(string owner, string unit, long count, long bytes) =>
        count > 0 ? Invariant($"{owner}: {count} {unit} ({bytes / Megabyte:F2} MB) 未释放\n") : "";

    /// <summary>
    /// The counters only sum up, so what is in use is the difference: 10 allocated and 7 freed
    /// leave 3.
    /// </summary>
    void Counts(string unit, long allocCount, long freeCount, long allocBytes, long freeBytes, float gap = 0) {
        Line(Invariant($"当前使用: {allocCount - freeCount} {unit} ({(allocBytes - freeBytes) / Megabyte:0.##} MB)"), green);
        if (gap > 0) Gui.Space(gap);
        Line(Invariant($"累计分配: {allocCount} 次 ({allocBytes / Megabyte:F2} MB)"), grey);
        Line($"累计释放: {freeCount} 次", grey);
    }

    void Line(string text, Colour? colour = null) => Gui.Label(text, colour is { } c ? StyleIn(c) : m_kLabelStyle);

    /// <summary>
    /// Makes a style at the first use of a colour and keeps it, as drawing asks for it again and
    /// again.
    /// </summary>
    GuiStyle StyleIn(Colour colour) {
        if (inColour.TryGetValue(colour, out var style)) return style;
        inColour[colour] = style = new GuiStyle(m_kLabelStyle!);
        style.Normal.Text = colour;
        return style;
    }
}
