using System.Numerics;
using Client.Base;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;

namespace Client.Hud;

/// <summary>What scripts can do with what hovers over the world. Each plate and emoji has a number, which never comes again.</summary>
public static partial class HUD_Helper {
    static readonly Queue<BaseHUDComponent> m_kBaseHUDComponents = new(3);
    static readonly Queue<RoleEmojiComponent> m_kEmojiHUDComponents = new(3);
    static readonly Dictionary<int, BaseHUDComponent> m_kUseBaseHUDDictionary = [];
    static readonly List<BaseHUDComponent> m_kPostLateUpdateBaseHUDList = new(8);
    static readonly PlateSeats seats = new();
    static int last;

    internal static Dictionary<int, BaseHUDComponent>.ValueCollection Live => m_kUseBaseHUDDictionary.Values;

    /// <summary>Hangs a plate over somebody, and gives its number. Values of bars are shares from 0 to 1.</summary>
    public static int ShowRoleHUD(Transform target, float fHp, float fMp, float fSheild, string kName,
        float fHeight, ERoleType roleType, bool isEnemy, bool showBg, ECampRelation campRelation, Vector3? uiPosOffset = null) {
        var role = m_kBaseHUDComponents.TryDequeue(out var idle) ? (RoleHUDComponent)idle : new();
        role.Init();
        role.Number = ++last;
        role.AttachToTarget(target, fHp, fMp, fSheild, kName, roleType, fHeight, isEnemy, showBg, campRelation, uiPosOffset);
        role.Shown = role.Wanted = role.BarsShown = role.BarsWanted = 0;                   // it comes as soon as there is room for it; so do emoji
        return Add(role);
    }

    /// <summary>Takes a plate away.</summary>
    public static void ReleaseHUDComponent(int hashCode) {
        if (Role(hashCode) is not { } role) return;
        m_kUseBaseHUDDictionary.Remove(hashCode);
        role.OnDetachFromHost();
        m_kBaseHUDComponents.Enqueue(role);
        m_kPostLateUpdateBaseHUDList.Remove(role);
    }

    /// <summary>Shows a moving picture so many metres above a place, until it is stopped, and gives its number.</summary>
    public static int ShowEmoji(Transform target, string emojiName, float height) {
        var emoji = m_kEmojiHUDComponents.TryDequeue(out var idle) ? idle : new();
        emoji.Init();
        emoji.Number = ++last;
        emoji.PlayEmoji(target, emojiName, height);
        emoji.Shown = emoji.Wanted = 0;
        return Add(emoji);
    }

    public static void ChangeEmoji(int hashCode, string emojiName) => Emoji(hashCode)?.ChangeEmoji(emojiName);

    public static void StopEmoji(int hashCode) {
        if (Emoji(hashCode) is not { } emoji) return;
        m_kUseBaseHUDDictionary.Remove(hashCode);
        emoji.OnDetachFromHost();
        m_kEmojiHUDComponents.Enqueue(emoji);
    }

    /// <summary>Scripts have ended: what they still show goes, and their wishes with it.</summary>
    internal static void ForgetScripts() {
        foreach (int number in m_kUseBaseHUDDictionary.Keys.ToArray())
            if (m_kUseBaseHUDDictionary[number] is RoleEmojiComponent) StopEmoji(number); else ReleaseHUDComponent(number);
        HUD_DisplayMgr.singleton.Kept.Clear();
        HUD_DisplayMgr.singleton.Room.ForgetWishes();
    }

    /// <summary>What hovers over the world stays out of this element of the interface while it is shown.</summary>
    public static void HUDKeepFree(UIRect element) => HUD_DisplayMgr.singleton.Kept.Add(element);

    /// <summary>What is said covers nothing within so many metres of this place of the world, as if somebody's face were there; 0 ends that.</summary>
    public static void HUDKeepSeen(Vector3 place, float metres) => HUD_DisplayMgr.singleton.Room.Seen = (place, metres);

    /// <summary>How many pixels an element that follows something in the world must move to lie on nothing that one taps. Before: the last answer.</summary>
    public static Vector2 HUDWayOut(UIRect element, Vector2 before) => HUD_DisplayMgr.singleton.Kept.WayOut(element, before);

    static int Add(BaseHUDComponent one) {
        m_kUseBaseHUDDictionary.Add(one.Number, one);
        seats.Welcome(one, m_kUseBaseHUDDictionary.Count);
        return one.Number;
    }

    // ---- each frame ----

    /// <summary>Lays out what has changed.</summary>
    public static void HUDLateUpdate() {
        seats.Update(Live, HUD_DisplayMgr.singleton.Eye?.Transform.Position ?? default);
        foreach (var one in Live) {
            try { one.LateUpdate(0); }
            catch (Exception e) { Log.Exception(e); }
        }
    }

    public static void HUDPostLateUpdate() { foreach (var one in m_kPostLateUpdateBaseHUDList) one.PostLateUpdate(); }

    /// <summary>The data of the HUD have come: all shows what it was told before.</summary>
    internal static void LayOutAll() { foreach (var one in Live) one.LayOut(); }

    // ---- taps ----

    /// <summary>Tells the sign of a stall or shop that it was tapped, if one is at this place of the screen.</summary>
    public static bool HUDTryClick(Vector3 pos) {
        var role = RoleAt(pos, static role => role.TappedSign is { IsThere: true, Shown: > PlateRoom.LeastTapped } sign ? sign.Extent : default);
        role?.HudclickHandler.Tell();
        return role != null;
    }

    /// <summary>The plate whose name, title or bars are seen at this place of the screen; 0 for none.</summary>
    public static int HUDFind(Vector3 pos) => RoleAt(pos, static role => role.Shown > PlateRoom.LeastTapped ? role.PlateExtent : default)?.Number ?? 0;

    static RoleHUDComponent? RoleAt(Vector3 pos, Func<RoleHUDComponent, Vector4> roomOf) {
        var display = HUD_DisplayMgr.singleton;
        if (!display.IsInited || m_kUseBaseHUDDictionary.Count == 0 || display.Eye is not { } eye
            || display.GetUIHUDNode() is not { SceneObject.ActiveInTree: true } root)
            return null;
        var view = DrawView.Of(eye, root.Size);
        foreach (var one in Live) {
            if (one is not RoleHUDComponent role || !one.HeadHUDTransform.Alive()) continue;
            var room = roomOf(role);
            if (room.X >= room.Z || !one.Anchor(true, view).IsSeen) continue;
            var at = eye.WorldToScreen(one.HeadHUDTransform.Position);
            float pixel = eye.PixelHeight / root.Size.Y, unit = view.ScaleAt(one.HeadHUDTransform.Position) * pixel;
            at += new Vector3(one.Shift * pixel, 0);
            var (box, x, y) = (room * unit, pos.X - at.X, pos.Y - at.Y);
            if (at.Z > 0 && x >= box.X && x <= box.Z && y >= box.Y && y <= box.W) return role;
        }
        return null;
    }

    /// <summary>How many plates there are.</summary>
    public static string DebugInfo() =>
        $"RDHelper\nm_kBaseHUDComponents = {m_kBaseHUDComponents.Count}\nm_kUseBaseHUDDictionary = {m_kUseBaseHUDDictionary.Count}\n"
        + $"m_kPostLateUpdateBaseHUDList = {m_kPostLateUpdateBaseHUDList.Count}\n";
}
