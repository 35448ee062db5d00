/*
 * Draws the window of the command tool: groups and their commands on the left with a search, the
 * chosen command with its parameters on the right. OnGui shows either a small button that brings
 * the window back or the window itself, held within the screen by Constrain. DrawRightPanel copies
 * a command's values into the typed texts when another command is chosen; from then on
 * DrawParameter edits those texts, and SetTyped writes them back once they can be read. The scale
 * factor has to be calculated before the first drawing, since the styles are built from it once
 * and then kept.
 */
using System.Globalization;
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.UI;

namespace Client.Tools;

public sealed partial class EasyGMTool {
    const float m_fWindowMargin = 20, m_fBaseScreenHeight = 600, LeastHeight = 240;

    Vector2 m_kLeftPanelScrollPos, m_kRightPanelScrollPos;
    Rect m_kWindowRect;
    bool m_bIsWindowVisible = true;
    float m_fCurrentScaleFactor = 1;
    Styles? styles;
    GMCommandData? edited;                              // whose typed texts these are; a number may be half written
    readonly List<string> typed = [];

    /// <summary>Copies of the present styles, as large as the screen asks for.</summary>
    sealed class Styles(float s) {
        public readonly GuiStyle Bold = new(GuiStyle.Label) { Bold = true, FontSize = Size(14, s) }, Label = new(GuiStyle.Label) { FontSize = Size(14, s) },
            Wrapped = new(GuiStyle.Label) { Wrap = true, FontSize = Size(12, s) },
            Grey = Coloured(new(GuiStyle.Label) { Align = Align.MiddleCentre, FontSize = Size(11, s) }, new(0.5f, 0.5f, 0.5f)),
            Field = new(GuiStyle.TextField) {
                FontSize = Size(12, s), Padding = new() { Left = Size(5, s), Right = Size(5, s), Top = Size(5, s), Bottom = Size(5, s) }
            },
            Execute = new(GuiStyle.Button) { Bold = true, FontSize = Size(14, s) },
            Close = new(GuiStyle.Button) { Bold = true, FontSize = Size(12, s), Padding = new() },
            Group = new(GuiStyle.Button) { Bold = true, FontSize = Size(13, s) },
            Command = new(GuiStyle.Button) { FontSize = Size(12, s), Align = Align.MiddleLeft },
            ChosenGroup = Pressed(new(GuiStyle.Button) { Bold = true, FontSize = Size(13, s) }),
                ChosenCommand = Pressed(new(GuiStyle.Button) { FontSize = Size(12, s), Align = Align.MiddleLeft });

        /// <summary>
        /// Font sizes and paddings are whole numbers, so the product is rounded: 12 at a scale of
        /// 0.8 is 9.6 and becomes 10.
        /// </summary>
        static int Size(float of, float s) => (int)MathF.Round(of * s);

        static GuiStyle Coloured(GuiStyle style, Colour colour) {
            style.Normal.Text = style.Hovered.Text = style.Pressed.Text = colour;
            return style;
        }

        /// <summary>
        /// A chosen entry looks held down whether or not the pointer is over it, as its normal and
        /// hovered states take the pressed one.
        /// </summary>
        static GuiStyle Pressed(GuiStyle style) {
            style.Normal = style.Hovered = style.Pressed;
            return style;
        }
    }

    /// <summary>
    /// A screen 1080 high gives 1.8. One 400 high would give 0.67 and is held at 0.8, so that the
    /// text stays readable.
    /// </summary>
    void CalculateScaleFactor() => m_fCurrentScaleFactor = Math.Max(Screen.Height / m_fBaseScreenHeight, 0.8f);

    void InitializeWindowRect() {
        // The least sizes, 600 by 400, may exceed a small screen; Constrain cuts them down when
        // the window is drawn.
        float width = Math.Max(Screen.Width * 0.8f, 600);
        m_kWindowRect = new((Screen.Width - width) / 2, m_fWindowMargin, width, Math.Max(Screen.Height - 2 * m_fWindowMargin, 400));
    }

    /// <summary>It keeps to the screen, and becomes smaller where it would leave it, but never so low that nothing can be done in it.</summary>
    internal static Rect Constrain(Rect window) {
        // The width is limited first, so the upper bound for x can't fall below 0, where
        // Math.Clamp would throw.
        float width = Math.Min(window.Width, Screen.Width), x = Math.Clamp(window.X, 0, Screen.Width - width);
        // The top edge stops where LeastHeight still fits above the margin. On a screen 1080 high
        // that is 1080 - 20 - 240 = 820, which leaves a height of 240. Below a screen height of
        // 260 the bound turns negative, so y becomes 0 and the window gets less than LeastHeight.
        float y = Math.Max(Math.Min(window.Y, Screen.Height - m_fWindowMargin - LeastHeight), 0);
        return new(x, y, width, Math.Min(window.Height, Screen.Height - y - m_fWindowMargin));
    }

    protected override void OnGui() {
        float s = m_fCurrentScaleFactor;
        if (!m_bIsWindowVisible) {
            using (Gui.Area(new(10 * s, 10 * s, 120 * s, 30 * s))) if (Gui.Button("显示GM工具", null, 0, 30 * s)) m_bIsWindowVisible = true;
            return;
        }
        styles ??= new(s);
        // Constrained on each pass and not just after a drag, so the window also follows a change
        // of the screen size.
        m_kWindowRect = Gui.Window(0, Constrain(m_kWindowRect), DrawWindow, "GM工具");
    }

    void DrawWindow(int id) {
        float s = m_fCurrentScaleFactor;
        using (Gui.Row()) {
            Gui.Label("GM工具", styles!.Bold, Gui.Full);
            if (Gui.Button("×", styles.Close, 30 * s, 20 * s)) m_bIsWindowVisible = false;
        }
        using (Gui.Row()) {
            using (Gui.Column(null, m_kWindowRect.Width * 0.3f, Gui.Full)) DrawLeftPanel(s);
            // The 60 taken off leaves room beside the two columns: a window 1000 wide has 300 on
            // the left and 640 on the right.
            using (Gui.Column(null, m_kWindowRect.Width * 0.7f - 60, Gui.Full)) DrawRightPanel(s);
        }
        // The strip ends short of the right edge by the width of the close button, which would
        // otherwise lie under it.
        Gui.DragWindow(new Rect(0, 0, m_kWindowRect.Width - 30 * s, 20 * s));
    }

    void DrawLeftPanel(float s) {
        Gui.Label("搜索命令或类:", styles!.Bold);
        string text = Gui.TextField(m_kSearchText, 0, styles.Field, Gui.Full, 30 * s);
        // The filter runs when the text changes and not on every pass.
        if (text != m_kSearchText) FilterCommands(text);
        Gui.Space(10 * s);
        Gui.Label($"命令分组 ({m_kFilteredGroups.Count})", styles.Bold);
        using var scroll = Gui.Scroll(ref m_kLeftPanelScrollPos);
        for (int i = 0; i < m_kFilteredGroups.Count; i++) {
            var group = m_kFilteredGroups[i];
            // Read before the button is drawn, as a click may change the selection in the middle
            // of this pass. The same value decides what the click does: a chosen group is folded
            // up with -1, another one is opened with no command chosen.
            bool isChosen = i == m_iSelectedGroupIndex;
            if (Gui.Button($"{group.ClassName} ({group.Commands.Count})", isChosen ? styles.ChosenGroup : styles.Group, Gui.Full, 30 * s))
                Select(isChosen ? -1 : i, -1);
            if (isChosen)
                for (int k = 0; k < group.Commands.Count; k++)
                    using (Gui.Row()) {
                        Gui.Space(10 * s);
                        if (Gui.Button(group.Commands[k].Name, k == m_iSelectedCommandIndex ? styles.ChosenCommand : styles.Command, Gui.Full, 28 * s))
                            Select(i, k);
                    }
            Gui.Space(5 * s);
        }
    }

    void DrawRightPanel(float s) {
        if (Selected is not { } command) {
            Gui.Label("请从左侧选择一个GM命令", styles!.Grey, Gui.Full);
            return;
        }
        // The texts are refilled when another command is chosen, and not on every pass, which
        // would wipe out a half-written number. Coming back to a command therefore shows its last
        // valid values.
        if (edited != command) {
            edited = command;
            typed.Clear();
            // Written in the invariant culture because SetTyped reads it that way; with a decimal
            // comma from the system, 1.5 wouldn't survive the round trip.
            foreach (object? value in command.ParameterValues) typed.Add(Convert.ToString(value, CultureInfo.InvariantCulture) ?? "");
        }
        Gui.Label($"{m_kFilteredGroups[m_iSelectedGroupIndex].ClassName} > {command.Name}", styles!.Bold);
        Gui.Space(10 * s);
        Gui.Label("描述:", styles.Bold);
        Gui.Label(command.Description, styles.Wrapped);
        Gui.Space(15 * s);
        Gui.Label("参数:", styles.Bold);
        // Parameters, attributes, values and typed texts belong together by index, so these lists
        // must have the same length and order.
        using (Gui.Scroll(ref m_kRightPanelScrollPos))
            for (int i = 0; i < command.Parameters.Count; i++) {
                using (Gui.Row()) {
                    Gui.Label(command.ParameterAttributes[i].DisplayName + ":", styles.Bold, 120 * s);
                    DrawParameter(command, i, s);
                }
                Gui.Space(8 * s);
            }
        Gui.Space(20 * s);
        // The command holds the parsed values and not the typed texts, so a field that reads "12a"
        // still stands for the 12 before it.
        if (Gui.Button("执行命令", styles.Execute, Gui.Full, 45 * s)) ExecuteCommand(command);
    }

    void DrawParameter(GMCommandData command, int i, float s) {
        object? value = command.ParameterValues[i];
        var look = command.ParameterAttributes[i];
        // A value that is null or no bool counts as off, and the toggle then stores a real bool in
        // its place.
        if (look.ParamType == GMParamType.Bool) command.ParameterValues[i] = Gui.Toggle(value is true, "", null, 25 * s, 25 * s);
        else if (look.ParamType == GMParamType.Selection) {
            var options = look.SelectionOptions!;
            // An index beyond the options is pulled back to the last one. The value must be a
            // boxed int and the list must have an entry, or the cast or the clamp throws.
            int index = Gui.Choice(Math.Clamp((int)value!, 0, options.Count - 1), options, 1, styles!.Command);
            command.ParameterValues[i] = index;
            Gui.Label($" (序号: {index})", styles.Label, 80 * s);
        } else SetTyped(command, i, typed[i] = Gui.TextField(typed[i], 0, styles!.Field, Gui.Full));
    }

    /// <summary>A number follows its text as soon as that is one.</summary>
    internal static void SetTyped(GMCommandData command, int i, string text) {
        // Text that can't be read matches no case and leaves the old value: after "-5" is cut to
        // "-", the number remains -5. An empty field keeps its number, too, whereas a string
        // parameter takes the empty text.
        switch (command.ParameterAttributes[i].ParamType) {
            case GMParamType.Int when int.TryParse(text, NumberStyles.Integer, CultureInfo.InvariantCulture, out int whole):
                command.ParameterValues[i] = whole;
                break;
            case GMParamType.Float when float.TryParse(text, NumberStyles.Float, CultureInfo.InvariantCulture, out float number):
                command.ParameterValues[i] = number;
                break;
            case GMParamType.String: command.ParameterValues[i] = text; break;
        }
    }
}
