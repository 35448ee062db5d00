/*
 * Checks how effects are switched off when together they cost more than a budget, and when they
 * come back. Templates cost 40 each against a budget of 100, so two fit and a third is too much.
 * Tests take copies, let time run so that the budget looks again, and read with Seen who is
 * active. The budget is a singleton: the constructor sets its tables before Start, and Dispose
 * removes the manual limit.
 */
using Client.Stage;
using Engine.Scenes;

namespace Stage.Tests.Effects;

public sealed class EffectBudgetTests : EffectTest {
    readonly RD_GfxLodManager budget = RD_GfxLodManager.Instance;

    public EffectBudgetTests() {
        (budget.config, budget.overrideTable) = (new(), new());
        // "blow" gets no entry. In these tests "smoke" and "spark", which have one, give way to
        // it.
        budget.overrideTable.SetEntry("smoke", GfxImportance.Low, GfxEffectType.Scene, 0);
        budget.overrideTable.SetEntry("spark", GfxImportance.Medium, GfxEffectType.Scene, 0);
        budget.SetManualBudget(100);
        budget.Start();
        Template("smoke", 40, loops: true);
        Template("spark", 40);
        Template("blow", 40);
    }

    public override void Dispose() {
        budget.ClearManualBudget();
        base.Dispose();
    }

    static string Seen(params RD_Gfx[] all) => string.Concat(all.Select(static gfx => gfx.SceneObject.Active ? 'x' : '-'));

    [Fact]
    public void What_matters_least_goes_first_and_comes_back_when_it_is_calm() {
        var (smoke, smoke2) = (Take("smoke"), Take("smoke"));
        Run(0.2f);
        Assert.Equal("xx", Seen(smoke, smoke2));
        // Four cost 160. Both smokes have to go before the rest, 80, fits.
        var (blow, blow2) = (Take("blow"), Take("blow"));
        Run(0.2f);
        Assert.Equal("--xx", Seen(smoke, smoke2, blow, blow2));
        var late = Take("smoke");                       // at once, not at the next look
        Assert.Equal("-", Seen(late));
        blow.Deactive();
        late.Deactive();
        Run(1);
        Assert.Equal("--x", Seen(smoke, smoke2, blow2));        // 120 are still too many
        // Now the two smokes are alone, and their 80 fit. They are given more time than the 0.2
        // seconds in which they were hidden.
        blow2.Deactive();
        Run(1.5f);
        Assert.Equal("xx", Seen(smoke, smoke2));
    }

    [Fact]
    public void What_plays_once_is_gone_for_good_unless_all_come_back() {
        var (spark, blow, blow2) = (Take("spark"), Take("blow"), Take("blow"));
        Manager.RegisterGfx(spark, true, 60, 1);
        Run(0.2f);
        Assert.Equal("-xx", Seen(spark, blow, blow2));
        Run(2);
        Assert.Equal("-", Seen(spark));
        // Stop lifts what the budget has hidden, even an effect that plays once, though the three
        // together cost 120.
        budget.Stop();
        Assert.Equal("xxx", Seen(spark, blow, blow2));
    }

    [Fact]
    public void What_lasts_until_somebody_ends_it_comes_back_though_nothing_of_it_repeats() {
        var (beam, blow, blow2) = (Take("spark"), Take("blow"), Take("blow"));
        Run(1);
        Assert.Equal("-xx", Seen(beam, blow, blow2));
        // 40 are left and the beam adds 40, so there is room for it again.
        blow.Deactive();
        Run(1.5f);
        Assert.Equal("x", Seen(beam));
    }

    /// <summary>Whose it is, is known only when the pool has handed it out.</summary>
    [Fact]
    public void What_the_player_herself_does_is_always_seen() {
        Take("blow");
        Take("blow");
        Take("blow");
        Run(0.2f);
        var own = Take("spark");
        Assert.Equal("-", Seen(own));
        // The tag comes after the effect has already been hidden, so the decision must be made
        // anew. It is shown although the three others alone cost 120.
        own.SetCasterTag(GfxCasterTag.Self);
        Manager.RegisterGfx(own, true, 0, 1);
        Run(0.4f);
        Assert.Equal("x", Seen(own));
    }

    [Fact]
    public void Two_who_hide_an_effect_must_both_show_it_again() {
        var smoke = Take("smoke");
        budget.SetManualBudget(0);
        Run(0.2f);
        Manager.HideGfx(smoke.gfxHandleId, true);
        // Stop takes back the hiding by the budget alone. The one asked for through HideGfx stands
        // until it is withdrawn, so the two reasons must be kept apart.
        budget.Stop();
        Assert.Equal("-", Seen(smoke));
        Manager.HideGfx(smoke.gfxHandleId, false);
        Assert.Equal("x", Seen(smoke));
    }

    [Fact]
    public void An_effect_that_stands_in_a_scene_keeps_its_number_while_it_is_hidden() {
        var placed = Template("smoke", 40, loops: true);
        placed.m_bEnableDistanceFade = true;
        placed.SceneObject.Active = true;
        int id = placed.gfxHandleId;
        Assert.True(id > 0);
        // Hidden by the budget, the object is inactive but stays registered under its number.
        // Switched off by somebody else, as at the end, it loses the number and reads -1.
        budget.SetManualBudget(0);
        Run(0.2f);
        Assert.Equal(("-", id), (Seen(placed), placed.gfxHandleId));
        budget.Stop();
        Assert.Equal(("x", id), (Seen(placed), placed.gfxHandleId));
        placed.SceneObject.Active = false;
        Assert.Equal(-1, placed.gfxHandleId);
    }

    /// <summary>
    /// Endings are taken off repeatedly, with the blanks before them, but a name that would become
    /// empty is kept.
    /// </summary>
    [Theory]
    [InlineData("smoke(Clone)", "smoke")]
    [InlineData("smoke (Clone)(Clone)", "smoke")]
    [InlineData("(Clone)", "(Clone)")]
    public void Copies_count_as_their_template(string name, string template) =>
        Assert.Equal(template, RD_GfxLodCalculator.GetPrefabKey(new SceneObject(name).Add<RD_Gfx>()));
}
