/*
 * Draws a table of banks that is built anew at each call of Draw from what the sound manager
 * reports at that moment. Counts come first, then the column heads, the permanent banks if they
 * are wanted, and one row for each reported bank, with its events below when it is unfolded.
 * Between calls only the scroll position, the toggle and the unfolded banks are remembered. All
 * rows use the same width constants, which keeps the columns in line.
 */
using System.Numerics;
using AK;
using Client.Audio;
using Engine;
using Engine.Maths;
using Engine.UI;
using static WwisePerformance.PanelPainter;

namespace WwisePerformance;

/// <summary>The banks of the sound manager, in the panel.</summary>
sealed class BankSection {
    const float NameWidth = 200, StateWidth = 70, CountWidth = 50, EventWidth = 150, TimeWidth = 80;

    /// <summary>
    /// Goes by bank name, so a fold stays with its bank when the order of the list changes. A name
    /// that is absent counts as closed, and entries are kept when a bank disappears: if it returns,
    /// it is open or closed as before.
    /// </summary>
    readonly Dictionary<string, bool> m_kBankEventsFoldout = [];
    Vector2 m_kBankScrollPos;
    bool m_bShowPermanentBanks;

    public void Draw() {
        var permanent = AD_WwiseManager.Instance.GetPermanentBanks();
        var all = AD_WwiseManager.Instance.GetAllBankInfos();
        Gui.Space(10);
        using (Gui.Row()) {
            Gui.Label("Bank 列表", HeaderStyle);
            m_bShowPermanentBanks = Gui.Toggle(m_bShowPermanentBanks, "显示常驻", null, 110);
        }
        using (Gui.Row()) {
            // Banks that are downloading, unloading or failed are in neither of these two counts,
            // so the two need not add up to the number of rows.
            Count("已加载", all.Count(static b => b.State == BankLoadState.Loaded), pureGreen);
            Count("加载中", all.Count(static b => b.State == BankLoadState.Loading), yellow);
            Count("常驻", permanent.Count, cyan);
            Count("总引用", all.Sum(static b => b.RefCount), white);
        }
        Gui.Space(5);
        using (Gui.Scroll(ref m_kBankScrollPos, height: 200)) {
            Row(("Bank名称", white), ("状态", white), ("引用", white), ("最后Event", white), ("最后使用", white), ("加载开始", white));
            Line(new(0.3f, 0.3f, 0.3f));
            if (m_bShowPermanentBanks && permanent.Count > 0) {
                Gui.Label("=== 常驻 Bank ===", LabelStyle);
                foreach (string name in permanent) {
                    // Only a record of the same name in state Loaded counts. A permanent bank that
                    // is still loading shows "N/A" here, while its own row further down gives the
                    // exact state.
                    bool isLoaded = all.Exists(b => b.Name == name && b.State == BankLoadState.Loaded);
                    Row(("  " + name, white), isLoaded ? ("Loaded", pureGreen) : ("N/A", red), ("-", white), ("+", white), ("-", white), ("-", white));
                }
                Line(grey);
            }
            foreach (var bank in all) DrawBank(bank);
            if (all.Count == 0) Gui.Label("  无动态加载的 Bank", LabelStyle);
        }

        static void Count(string label, int count, Colour colour) {
            Gui.Label(label, LabelStyle, 50);
            // A zero is greyed out unless the caller chose white: no loading banks give a grey 0,
            // no references a white one.
            Cell($"{count}", count > 0 || colour == white ? colour : grey, 40);
        }
    }

    void DrawBank(BankInfo bank) {
        bool isPermanent = AD_WwiseManager.Instance.IsPermanentBank(bank.Name);
        bool isOpen = m_kBankEventsFoldout.GetValueOrDefault(bank.Name), hasEvents = bank.EventIDs.Count > 0;
        // The star marks a permanent bank and the arrow one that has events, so a closed permanent
        // bank with events reads "*▶ " and its name.
        string name = (isPermanent ? "*" : " ") + (hasEvents ? isOpen ? "▼ " : "▶ " : "") + bank.Name;
        using (Gui.Row()) {
            // Only a bank with events gets a button. A click stores the opposite state for the
            // next draw; the rest of this call still goes by the value read above.
            if (!hasEvents) Cell(name, isPermanent ? cyan : white, NameWidth);
            else if (Gui.Button(name, null, NameWidth)) m_kBankEventsFoldout[bank.Name] = !isOpen;
            var (state, colour) = StateOf(bank.State);
            Cell(state, colour, StateWidth);
            Cell($"{bank.RefCount}", bank.RefCount == 0 ? red : bank.RefCount == 1 ? white : yellow, CountWidth);
            // 0 stands for no event yet. An ID that the event table doesn't know is shown as the
            // bare number.
            Cell(bank.LastUsedEventID == 0 ? "-" : WwiseDefine.dataEvents.GetValueOrDefault(bank.LastUsedEventID)?.Name ?? $"{bank.LastUsedEventID}",
                white, EventWidth);
            Cell(bank.LastUsedTime > 0 ? Age(AD_WwiseManager.Now - bank.LastUsedTime) : "-", white, TimeWidth);
            // The pattern "is var age" matches whatever the value is and serves only to name the
            // elapsed time: 45 seconds give "45.0s", 90 give "1.5m".
            Cell(bank.LoadStartTime <= 0 ? "-" : AD_WwiseManager.Now - bank.LoadStartTime is var age && age < 60 ? $"{age:F1}s" : $"{age / 60:F1}m",
                white, TimeWidth);
        }
        if (!hasEvents || !isOpen) return;
        Gui.Label($"  Event列表 ({bank.EventIDs.Count} 个):", LabelStyle);
        foreach (uint id in bank.EventIDs)
            using (Gui.Row()) {
                Gui.Space(20);
                Gui.Label(WwiseDefine.dataEvents.TryGetValue(id, out var known) ? $"• {known.Name} (ID: {id})" : $"• EventID: {id}", LabelStyle);
            }
        Gui.Space(3);
    }

    /// <summary>
    /// The limits are tested before rounding, so 59.6 gives "60s ago" and not "1m ago"; 5400 gives
    /// "1.5h ago".
    /// </summary>
    static string Age(float seconds) => seconds < 60 ? $"{seconds:F0}s ago" : seconds < 3600 ? $"{seconds / 60:F0}m ago" : $"{seconds / 3600:F1}h ago";

    static (string, Colour) StateOf(BankLoadState state) => state switch {
        BankLoadState.Downloading => ("Down...", cyan), BankLoadState.Loading => ("Loading", yellow), BankLoadState.Loaded => ("Loaded", pureGreen),
        BankLoadState.Unloading => ("Unload", magenta), BankLoadState.Failed => ("Failed", red), _ => ("None", grey)
    };

    static void Row((string Text, Colour Colour) name, (string Text, Colour Colour) state,
        (string Text, Colour Colour) count, (string Text, Colour Colour) last, (string Text, Colour Colour) used, (string Text, Colour Colour) begun) {
        using var row = Gui.Row();
        Cell(name.Text, name.Colour, NameWidth);
        Cell(state.Text, state.Colour, StateWidth);
        Cell(count.Text, count.Colour, CountWidth);
        Cell(last.Text, last.Colour, EventWidth);
        Cell(used.Text, used.Colour, TimeWidth);
        Cell(begun.Text, begun.Colour, TimeWidth);
    }

    static void Line(Colour colour) => Fill(Gui.Room(Gui.Full, 1), colour);
}
