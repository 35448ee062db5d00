/*
 * Checks how sprites become quads and how the tables find them. The borders decide whether a
 * sprite is cut into one, three or nine quads, and they shrink where the target is too small. The
 * lookups cover tags, roles and emoji, together with the errors logged for what is missing.
 * Bordered makes the sprites from two border widths.
 */
using System.Numerics;
using Client.Hud;
using Engine.Assets;
using Engine.Graphics;
using Engine.Scenes;
using Engine.Tests;

namespace Hud.Tests;

public sealed class SpriteTests : EngineTest {
    [Theory]
    [InlineData(0, 0, SpriteTypeData.Type.Cell, 1)]
    [InlineData(10, 0, SpriteTypeData.Type.Grid3Horizontal, 3)]
    [InlineData(0, 5, SpriteTypeData.Type.Grid3Vertical, 3)]
    [InlineData(10, 5, SpriteTypeData.Type.Grid9, 9)]
    public void Borders_keep_their_size(float across, float up, SpriteTypeData.Type type, int quads) {
        var sprite = new SpriteTypeData();
        sprite.Init(Bordered(across, up));
        Assert.Equal(type, sprite.type);
        var mesh = new MHUDSpriteMesh(new SceneObject("Canvas").Transform, new MNameToEmojiList(), "Emoji", -1, 5, 64, ESpriteType.Emoji);
        // The area is static and decides what is visible, so it is set before sprites are added
        // and reset at the end.
        MMeshCommon._safeArea = new(1920, 1080);
        mesh._AddSpriteHelper(sprite, new(10, 20, 0), new(100, 20), false);
        mesh._AddSpriteHelper(sprite, new(2000, 20, 0), new(100, 20), false);       // off the screen
        // The first sprite alone counts: the second spans 1950 to 2050, past the area's 1920, and
        // adds no vertices.
        Assert.Equal(quads * 4, mesh.Added.Vertices.Length);
        Assert.Equal((new Vector3(-40, 10, 0), new Vector3(60, 30, 0)), (mesh.Added.Vertices[0], mesh.Added.Vertices[^2]));
        // The first quad is as wide as the border, so its far edge lies at -40 + 10 = -30.
        if (across > 0) Assert.Equal(-30, mesh.Added.Vertices[2].X);
        MMeshCommon._safeArea = default;
    }

    /// <summary>
    /// Two borders of 10 need 20. A width of 15 scales them by 15/20 to 7.5, exactly 20 leaves them
    /// whole, and a height of 5 gives 2.5; each axis shrinks by itself.
    /// </summary>
    [Theory]
    [InlineData(15, 40, 7.5f, 10), InlineData(20, 40, 10, 10), InlineData(100, 5, 10, 2.5f)]
    public void Borders_shrink_where_they_do_not_fit(float width, float height, float x, float y) =>
        Assert.Equal(new Vector4(x, y, x, y), SpriteQuads.GetAdjustedBorders(new(10), new(width, height)));

    [Fact]
    public void Tables_find_by_name_and_say_what_is_missing() {
        var (first, second) = (Bordered(0, 0), Bordered(1, 1));
        var tags = new MTagToSprite {
            TagSpriteList = [new() { Tag = "shop", InnerSprite = first }, new() { Tag = "shop", InnerSprite = second }, new() { Tag = "none" }]
        };
        SpriteTypeData? found = null;
        Assert.True(tags.GetSpriteData("shop", ref found));
        // The first of two equal tags wins; the second sprite has borders and would be Grid9.
        Assert.Equal(SpriteTypeData.Type.Cell, found!.type);
        Assert.Equal(["Repeate Tag :shop", "Sprite is Null With Tag :none"], Errors);
        Errors.Clear();
        Assert.False(tags.GetSpriteData("none", ref found));
        Assert.Equal("Wrong Tag :none", TakeError());
        Assert.Same(first, tags.GetSprite("shop"));

        var roles = new MESpriteNameToSpriteMap {
            enemyRoleToSpriteList = [new() { roleType = ERoleType.Boss, spriteList = [new() { name = ESpriteName.Bar_Hp, sprite = first }] }]
        };
        Assert.NotNull(roles.GetData(ESpriteName.Bar_Hp, ERoleType.Boss, true));
        Assert.Null(roles.GetData(ESpriteName.Bar_Hp, ERoleType.Boss, false));
        Assert.Equal("NameToSpriteList Friend RoleType: Boss don't exist  SpriteName:Bar_Hp", TakeError());

        var emoji = new MNameToEmojiList { nameToEmojiList = [new() { emojName = "joy", spriteList = [first, second, first, second] }] };
        // The index wraps round the four sprites: 7 becomes 3, which is second, and 6 becomes 2,
        // which is first.
        Assert.Same(second, emoji.GetSprite("joy", 7));
        Assert.Equal(SpriteTypeData.Type.Cell, emoji.GetData("joy", 6)!.type);
        Assert.Null(emoji.GetSprite("grief", 0));
        Assert.Equal("nameToEmojiList grief: 0 don't exist ", TakeError());
        // A mesh of type Normal finds no list of its kind in a tag table, so it logs that and has
        // no graphic.
        Assert.Null(new MHUDSpriteMesh(new SceneObject("Canvas").Transform, tags, "Bars", -1, 5, 4, ESpriteType.Normal)._meshGraphic);
        Assert.Equal("_nameToSpriteList is null", TakeError());
    }

    static Sprite Bordered(float x, float y) =>
        Asset.Parse<Sprite>($$"""{ "type": "Sprite", "texture": "White", "area": [0, 0, 64, 32], "border": [{{x}}, {{y}}, {{x}}, {{y}}] }""");
}
