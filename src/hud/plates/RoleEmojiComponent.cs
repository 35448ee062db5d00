using System.Numerics;
using Engine;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Hud;

/// <summary>A small moving picture over somebody's head, each time at a pace of its own.</summary>
public sealed partial class RoleEmojiComponent : BaseHUDComponent {
    const float FrameTime = 1f / 11;                    // seconds; somebody slow takes twice as long

    [Kept("DropCells empties it")] readonly HUDBaseHelper.CellIndexRecorder emojiCellDataIdx = new();
    string spriteName = "";
    int spriteIndex;
    double startTime, timeOffset;

    static HUD_DisplayMgr Display => HUD_DisplayMgr.singleton;
    static HUDSpriteHelper emojiHelper => Display.m_kEmojiHelper;

    /// <summary>Its room around the head: left, bottom, right, top.</summary>
    internal Vector4 Extent { get; private set; }
    /// <summary>Which picture of the row is shown; it counts on for ever.</summary>
    internal int Frame => spriteIndex;

    public void PlayEmoji(Transform kOwner, string kEmojiName, float fHeight) {
        (m_kOwner, HeadHUDTransform, m_kCachedOwnerHierarchyPath, m_vLocalPos) = (kOwner, kOwner, HUD_Utils.GetHierarchyPath(kOwner), new(0, fHeight, 0));
        timeOffset = RandomSource.Shared.Range(0, FrameTime);
        ChangeEmoji(kEmojiName);
    }

    /// <summary>Begins another one; an empty name shows nothing.</summary>
    public void ChangeEmoji(string? kEmojiName) {
        (spriteName, spriteIndex, startTime) = (kEmojiName ?? "", 0, Time.Game);
        SetEmojiSprite();
    }

    public override void OnUpdateContext(bool isVisible) {
        if (spriteName == "" || Time.Game - timeOffset - startTime <= FrameTime) return;
        (startTime, spriteIndex) = (Time.Game, spriteIndex + 1);
        SetEmojiSprite();
    }

    public override void OnDetachFromHost() {
        DropCells();
        Renew();
        base.OnDetachFromHost();
    }

    public override partial void Renew();

    internal override void LayOut() => SetEmojiSprite();
    protected override void DropCells() => emojiHelper.RemoveSprite(emojiCellDataIdx);

    void SetEmojiSprite() {
        if (emojiCellDataIdx < 0 && (!HasSeat || !IsValidate() || !emojiHelper.CreateSprite(this, emojiCellDataIdx))) return;
        var sprite = Display.m_kEmojiHUDMesh?.GetEmojiSprite(spriteName, spriteIndex);
        if (sprite == null && spriteName != "") {
            Log.Error("Can't find sprite");
            return;
        }
        emojiHelper.ResetCellUv(emojiCellDataIdx);
        var half = sprite?.Area.Size / 2 ?? default;
        float above = HUDBaseHelper.m_kHUDConfig?.EmojiTopOffset ?? 0;
        Extent = new(-half.X, above - half.Y, half.X, above + half.Y);
        emojiHelper.SetSpriteCell(sprite, emojiCellDataIdx, 0, above, Colour.White, true);
    }
}
