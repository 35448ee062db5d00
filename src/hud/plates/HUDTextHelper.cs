using System.Numerics;
using HUD.Font;

namespace Client.Hud;

/// <summary>Draws the texts of one kind: names, titles, signs, what somebody says.</summary>
public sealed unsafe class HUDTextHelper(string mkName) : HUDCellHelper<TextData>(mkName) {
    const char Box = '□';

    static TextMeshBuilder? s_kTextMeshBuilder;

    /// <summary>Lays out all texts, one after another.</summary>
    public static TextMeshBuilder m_kTextMeshBuilder => s_kTextMeshBuilder ??= new(32);

    /// <summary>Gives somebody a text; false when there is no room.</summary>
    public bool CreateText(BaseHUDComponent HUDComp, CellIndexRecorder cellDataIdx) => Create(HUDComp, cellDataIdx);
    public void RemoveText(CellIndexRecorder cellDataIdx) => Remove(cellDataIdx);
    public ref TextData GetWordData(int index) => ref At(index);
    public void WordMove(int index, float x, float y) => At(index).Move(x, y);

    /// <summary>Adds a text in one of the styles. It begins at width and height, which then say how large it is.</summary>
    public void SetWordCell(MHUDTextMesh? textmesh, int cellIdx, string kName, string configName,
        ref float width, ref float height, bool isOverHead, int colorIndex, bool showBg) {
        if (!HUD_JumpWordMgr.singleton.m_kTextConfig.TryGetValue(configName, out var config)) {
            MDebug.singleton.AddErrorLogF("Can't find TextConfig: {0}", configName);
            return;
        }
        if (textmesh?.m_kFont is not { } font) return;
        var builder = m_kTextMeshBuilder;
        builder.Clear();
        builder.SetParams(font, config.Size, config.GetColor(colorIndex), config.Style,
            config.TextArea, config.CharDistance, config.AutoLineWarpping, config.LineSpacing, config.IsRTL);
        builder.Cursor = new(width, height);
        string readable = Readable(kName, font, config);
        builder.Append(readable);
        if (config.AutoLineWarpping && builder.Cursor.Y < height) NarrowLines(builder, readable, new(width, height));

        ref var text = ref At(cellIdx);
        (text.bIsOverHead, text.size, text.backgroundOffset, text.kUIPosOffset) = (isOverHead, config.Size, config.BackgroundOffset, config.TextUIOffset);
        var rect = builder.TextRect;
        if (showBg) text.AddBackground(rect, config.GetBgColor(colorIndex));
        int letters = Math.Min(builder.CharRectList.Length, byte.MaxValue - text.mPss.Count);       // one that goes on for ever just ends
        text.mPss.AddRange(builder.CharRectList[..letters]);
        text.mColors.AddRange(builder.CharColorList[..letters]);
        foreach (ref readonly var letter in builder.CharInfoList[..letters])
            text.mUvs.AddRange([new(letter.uvBottomLeft, 0), new(letter.uvTopLeft, 0), new(letter.uvTopRight, 0), new(letter.uvBottomRight, 0)]);
        text.DrawCount = (byte)text.mPss.Count;
        (width, height) = (rect.Z - rect.X, rect.W - rect.Y);
    }

    // As narrow as it can be with as many lines: else the last word often stands alone.
    static void NarrowLines(TextMeshBuilder builder, string text, Vector2 start) {
        var (area, end) = (builder.TextArea, builder.Cursor.Y);
        void Write(Vector2 within) {
            builder.Clear();
            (builder.TextArea, builder.Cursor) = (within, start);
            builder.Append(text);
        }
        float narrow = area.X / 2, wide = area.X;
        foreach (var letter in builder.CharInfoList) narrow = Math.Max(narrow, TextMeshBuilder.AdvanceOf(letter.advance, letter.style));
        while (wide - narrow > 4) {
            float middle = (narrow + wide) / 2;
            Write(new(middle, 0));
            if (builder.Cursor.Y >= end) wide = middle; else narrow = middle;
        }
        Write(area with { X = wide });
    }

    // Boxes for what the font lacks, so that one sees that somebody has a name.
    static string Readable(string text, BaseFont font, MTextConfigData config) {
        if (!font.IsAtlasStatic) font.RequestCharactersInTexture(text, config.Size, config.Style);
        foreach (char unit in text)
            if (Lacks(font, unit)) return string.Concat(text.Where(static c => !char.IsLowSurrogate(c)).Select(c => Lacks(font, c) ? Box : c));
        return text;
    }

    static bool Lacks(BaseFont font, char unit) => unit >= ' ' && !font.HasCharacter(unit);

    /// <summary>Empties a text.</summary>
    public override void ResetCellUv(int cellIdx) {
        if (cellIdx < 0) MDebug.singleton.AddErrorLogF("HUD_Word_Helper.ResetCellUv 清空的序号错误 cellIdx={0}", cellIdx);
        else if (Has(cellIdx)) At(cellIdx).Init(cells[cellIdx].MAX_DRAW_COUNT);
    }

    /// <summary>Adds what there is to draw in this frame.</summary>
    public void OnDraw(ref DrawWordParallelHub hub, in DrawView view) {
        if (!_preDraw(view)) return;
        hub.AddJob(new() {
            meshVertices = m_kMeshVertices.Pointer, meshUvs = m_kMeshUvs.Pointer, meshColors = m_kMeshColors.Pointer,
            view = view, drawDatas = cells.Pointer, ExecuteCount = m_iCountOfJob
        });
    }
}
