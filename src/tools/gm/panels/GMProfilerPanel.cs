/*
 * Shows running figures of the game as rows of a name and a value. Update collects them on every
 * tenth call and passes each to SetItem, which makes a row for a new name and afterwards changes
 * just its value. The rows are copies made through GMProfilerItem.Instance, whose nodes are bound
 * with the first row that needs them. Init has to make the panel before rows can be placed in its
 * content.
 */
using System.Globalization;
using System.Numerics;
using Client.Content;
using Client.Net;
using Client.Stage;
using Client.UI;
using Engine;
using Engine.Scenes;
using Engine.UI;
using Vexmoor.Base;
using Vexmoor.Runtime.Resource.JobManagerSystem;
using ZkQS;

namespace Client.Tools;

/// <summary>What the game costs at this moment, as a table over it.</summary>
public sealed class GMProfilerPanel : UIPrefab {
    const int Every = 10;

    static GMProfilerPanel? m_instance;

    /// <summary>
    /// A null stands for a row that was asked for but is not there.
    /// </summary>
    readonly Dictionary<string, GMProfilerItem?> m_Items = [];
    Draggable? m_Draggable;
    int frame;

    /// <summary>Whose pools are shown, each with the number of its kind of unit.</summary>
    readonly Dictionary<string, int> m_PoolNum = new() {
        ["unit_player.prefab"] = 3, ["unit_simple.prefab"] = 20, ["unit_trigger.prefab"] = 4,
        ["unit_monster.prefab"] = 1, ["unit_droppeditem.prefab"] = 6, ["unit_npc.prefab"] = 2
    };

    public static GMProfilerPanel Instance => Current(ref m_instance);

    public GMProfilerPanel() => m_Address = "gmprofilerpanel.prefab";

    public static bool IsOpen() => m_instance is { IsShown: true };

    public override void Init(Action? action) => base.Init(() => {
        if (!Instance.IsLive) {
            BindNode<UIRect>("m_Content", "ImgBg/Scroll View/Viewport/Content");
            BindNode<Button>("m_BtnClose", "ImgBg/BtnClose");
            if (Instantiate(null) is not GMProfilerPanel panel) return;
            m_instance = panel;
        }
        action.Tell();
        m_instance!.m_Draggable = m_instance.m_Go!.GetBelow<Draggable>(true);
    });

    public override UIPrefab? Instantiate(Transform? parent) {
        if (Instantiate<GMProfilerPanel>(parent, false) is not { } panel) return null;
        if (panel.m_Go!.Get<Canvas>() is { } canvas) {
            canvas.Mode = CanvasMode.Overlay;           // as the game's own signs and maps are, which would hide it else
            canvas.ReferenceSize = new(2560, 1440);
        }
        panel.SetOrder(GMManager.GMLayer.Level2);
        panel.GetNode<Button>("m_BtnClose")?.Clicked.Add(panel.Hide);
        // This is m_Asset of the panel that runs Instantiate, not of the copy that is returned.
        m_Asset!.Active = false;
        return panel;
    }

    // ---- the figures ----

    /// <summary>Once a frame while it is open; every tenth time the figures are new.</summary>
    public void Update() {
        // The first figures come with the tenth call; at 60 frames a second they change six times
        // a second.
        if (++frame % Every != 0) return;
        var record = QS_ProfilerRecord.Instance;
        var network = NW_VUVNetworkManager.Instance;
        MemoryBufferFactory.Instance.UserMemoryProfiler(out float used, out float allocated);
        Set("QualityLevel : ", $"{QS_QualitySystem.Instance.GetDriverDetialLevel()}");
        // RealDelta is in seconds: 0.02 is shown as 20.00 ms.
        Set("FPS : ", $"{record.fps}({Time.RealDelta * 1000:F2} ms)");
        Set("Ping : ", $"{network.m_iHeartTime:F2} ms");
        Set("CB_RTT : ", $"{network.m_iDownRtt:F2} ms");
        Set("Msg_Pending : ", $"{network.GetMessagePendingCount()} ms");
        Set("DownSpeed : ", $"{JobDefine.DownSpeed:F2} KB/s");
        Set("Bandwidth : ", $"{JobDefine.Bandwidth:F2} Mbps");
        Set("MemFac Used : ", $"{used:F2} KB");
        Set("MemFac Alloc: ", $"{allocated:F2} KB");
        Set("TotalUsedMemory : ", $"{record.TotalUsedMemory() / 1048576}M");
        Set("LuaMenory : ", $"{record.GetLuaMemory() / 1024:F2}M");
        Set("DrawCalls :", $"{record.DrawCalls()}");
        Set("SetPass :", $"{record.SetPassCalls()}");
        Set("Vertices :", $"{record.Vertices()}");
        Set("Batches :", $"{record.Batches()}");
        var (idle, all) = UT_PrefabPoolManager.Instance.Counts;
        // Units in use are all minus the idle ones: 30 with 12 idle gives pool:12, use:18.
        Set("allItem :", $"pool:{idle}, use:{all - idle}");
        foreach (var (name, type) in m_PoolNum) Set(name + " :", $"pool:{record.GetUnitPoolCount(type)}, use:{record.GetUnitNowUseCount(type)}");

        // Taking a FormattableString puts off the formatting until here, so all figures get the
        // invariant culture and a point, as in 16.67, under any system language.
        void Set(string key, FormattableString value) => SetItem(key, value.ToString(CultureInfo.InvariantCulture));
    }

    /// <summary>Shows a value. Its row is made at the first time, and the value of that time comes with it.</summary>
    public void SetItem(string key, string value) {
        if (m_Items.TryGetValue(key, out var item)) {
            // While the row is still missing the value is dropped; the next round of figures
            // brings a newer one.
            item?.SetValue(value);
            return;
        }
        // Marks the name before the row exists. Init may call Make later, and without the mark
        // each round until then would ask for another row of the same name.
        m_Items[key] = null;
        var rows = GMProfilerItem.Instance;
        if (rows.m_bInited) Make(); else rows.Init(Make);

        void Make() {
            // If no copy can be made the null stays, so this name is not tried again.
            if (rows.Instantiate<GMProfilerItem>(null, false) is not { } row) return;
            row.SetData(key, value);
            row.Show(GetNode<UIRect>("m_Content"));
            var place = row.m_Go!.Transform;
            // Done after Show has put the row under the content, since position, rotation and
            // scale are relative to the parent.
            place.SetLocalPose(Vector3.Zero, Quaternion.Identity);
            place.LocalScale = Vector3.One;
            m_Items[key] = row;
        }
    }
}
