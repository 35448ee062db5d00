/*
 * Checks the dissolve effect of RD_RenderBase and its translation of blend numbers. The dissolve
 * test walks one sprite from having no renderer to its release, with a texture from the Wardrobe
 * that arrives in the next Step and has to be given back in the end.
 */
using Client.Stage;
using Engine.Graphics;
using Engine.Scenes;
using Engine.Tests;
using Game.Render;

namespace Stage.Tests.Figures;

public sealed class SpriteTests : EngineTest {
    readonly Wardrobe wardrobe;

    public SpriteTests() => wardrobe = new();

    public override void Dispose() {
        wardrobe.Dispose();
        base.Dispose();
    }

    [Fact]
    public void A_sprite_dissolves_with_a_texture_that_it_gives_back() {
        wardrobe.Things["ash.png"] = static () => new Texture2D(4, 4);
        var sprite = new SceneObject("Sprite").Add<RD_RenderBase>();
        sprite.SetDissolveStrength(1);                  // nothing to draw it with yet
        sprite.m_kMeshRender = sprite.SceneObject.Add<MeshRenderer>();
        var material = sprite.m_kAlphaBlendMaterial = new(Shader.Find("Standard"));
        sprite.SwitchToAlphaBlend();

        // A strength has no effect before ActiveDissolve: the material must stay at 0.
        sprite.SetDissolveStrength(0.5f);
        Assert.Equal(0, material.GetFloat(RD_RenderBase.ProName_DissolveStrength));
        sprite.ActiveDissolve(false, "ash.png", 1, 0.5f, 0);
        wardrobe.Step();
        sprite.SetDissolveStrength(0.5f);
        Assert.Equal(0.5f, material.GetFloat(RD_RenderBase.ProName_DissolveStrength));
        Assert.Contains(material.GetTexture(RD_RenderBase.ProName_DissolveTex), wardrobe.Held);

        sprite.CloseDissolve();
        // Closing twice must do no harm: the texture is already back and the material empty.
        sprite.CloseDissolve();
        Assert.Null(material.GetTexture(RD_RenderBase.ProName_DissolveTex));
        Assert.Empty(wardrobe.Held);
        sprite.OnReleaseToPool();
        Assert.False(sprite.m_kMeshRender.Enabled);
    }

    [Theory]
    [InlineData(7, 7, 1)]
    [InlineData(6, 10, 10)]
    [InlineData(14, 10, 10)]
    [InlineData(-1, 10, 10)]
    public void Blends_of_another_library_are_understood(int theirs, int source, int target) =>
        Assert.Equal((source, target), (RD_RenderBase.GetOpenGlBlendFromDirectXSrc(theirs), RD_RenderBase.GetOpenGlBlendFromDirectXDest(theirs)));
}
