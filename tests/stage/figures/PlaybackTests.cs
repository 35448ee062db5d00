using Client.Content;
using Client.Stage;
using Engine.Scenes;
using Engine.Tests;
using MemoryPack;

namespace Stage.Tests.Figures;

public sealed class PlaybackTests : EngineTest {
    readonly Wardrobe wardrobe;
    readonly RD_Visible_UniversalAnimator figure;

    public PlaybackTests() {
        wardrobe = new();
        wardrobe.Files["human.bytes"] = Wardrobe.States(("Idle", "idle.anim", 1), ("Bow", "bow.anim", 0.5f), ("Jump", "jump.anim", 0.5f), ("Nod", "bow.anim", 0.5f));
        wardrobe.Things["bow.anim"] = wardrobe.Things["jump.anim"] = static () => Wardrobe.Clip(0.5f);
        wardrobe.Things["deep-bow.anim"] = static () => Wardrobe.Clip(2);
        figure = wardrobe.Dress();
    }

    public override void Dispose() {
        wardrobe.Dispose();
        base.Dispose();
    }

    string Plays => figure.m_kLayers[0].m_kConfig.m_kStateName!;

    [Fact]
    public void Plays_that_ask_for_the_next_one_when_they_end_all_come() {
        var heard = new List<string>();
        figure.PlayAnimationNew("Bow", true, onAnimFirstEnd: () => {
            heard.Add("Bow");
            figure.PlayAnimationNew("Jump", true, onAnimFirstEnd: () => heard.Add("Jump"));
        });
        wardrobe.Step(8);
        Assert.Equal(("Jump", "Bow"), (Plays, string.Join(' ', heard)));
        wardrobe.Step(8);
        Assert.Equal(("Idle", "Bow Jump"), (Plays, string.Join(' ', heard)));
    }

    [Fact]
    public void Who_waits_for_a_play_that_is_cut_short_hears_of_it_once() {
        int heard = 0;
        figure.PlayAnimationNew("Bow", true, onAnimFirstEnd: () => { heard++; figure.PlayAnimationNew("Nod", true); });
        wardrobe.Step(3);
        figure.PlayAnimationNew("Jump", true);
        Assert.Equal((1, "Jump"), (heard, Plays));
        wardrobe.Step(12);
        Assert.Equal((1, "Idle"), (heard, Plays));
    }

    [Fact]
    public void Two_states_can_share_a_clip_that_is_on_its_way() {
        figure.PlayAnimationNew("Bow", true);
        figure.PlayAnimationNew("Nod", true);
        wardrobe.Step(2);
        Assert.True(figure.HasPlayable("Bow") && figure.HasPlayable("Nod"));
    }

    [Fact]
    public void A_state_waits_for_its_other_clip_and_gets_its_own_one_back() {
        figure.OverrideAnimation("Bow", "deep-bow.anim");
        figure.PlayAnimationNew("Bow", false);
        Assert.Equal("Idle", Plays);
        wardrobe.Step(2);
        Assert.Equal(("Bow", 2), (Plays, figure.GetAnimationLength("Bow")));
        wardrobe.Step(8);
        figure.ResetOverrideAnimation("Bow");
        wardrobe.Step(2);
        Assert.Equal(0.5f, figure.GetAnimationLength("Bow"));
        Assert.Equal(0.5f, figure.m_kLayers[0].m_kConfig.m_kClipPlayable!.Clip!.Duration);
    }

    [Fact]
    public void An_effect_comes_at_its_second_and_goes_with_its_state() {
        UT_PrefabPoolManager.Instance.rdGfxConfig = new() { items = [new() { Key = "dust", LevelInfo = [new() { Level = GfxLevel.High, Name = "dust.prefab" }] }] };
        RD_Utils.LoadGfxConfig();
        RD_RenderSetting.DeallocByID = static (kind, id, destroy) => UT_PrefabPoolManager.Instance.DeallocByID((UT_PrefabPoolManager.PrefabType)kind, id, destroy);
        wardrobe.Things["dust.prefab"] = static () => new SceneObject("dust") { Active = false }.Add<RD_Gfx>().SceneObject;
        wardrobe.Files["more.bytes"] = MemoryPackSerializer.Serialize(new RD_AnimationStateAdditionalDataMap { m_kMap = new() { ["Bow"] = new() { m_kGfxEventList = [
            new() { m_fTriggerStartTime = 0.05f, m_bClearWhenAnimationEnd = true, m_kAttachedConfig = new() { m_kGfxResName = "dust", m_uiAttachMode = (uint)RD_GfxAttachedConfig.AttachMode.AM_BIND } }] } } });
        RD_AnimationStateAdditionalDataPool.Instance.Update(true);
        var dancer = wardrobe.Dress();
        dancer.PlayAnimationNew("Bow", true);
        wardrobe.Step(1);
        Assert.Null(dancer.Transform.Find("dust"));
        wardrobe.Step(3);
        Assert.NotNull(dancer.Transform.Find("dust"));
        wardrobe.Step(8);
        Assert.Null(dancer.Transform.Find("dust"));
        RD_RenderSetting.DeallocByID = null;
    }

    [Fact]
    public void A_frame_allocates_nothing() {
        wardrobe.Step(20);
        Assert.Equal(0, LeastAllocated(() => wardrobe.Step(10)));
    }
}
