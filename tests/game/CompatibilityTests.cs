using System.Reflection;
using Client.Content;
using Client.Tools;
using Client.UI;
using Engine.Graphics;
using Engine.Scenes;
using Engine.Tests;
using Engine.UI;
using Vexmoor.Base;

namespace Client.Tests;

public sealed class CompatibilityTests : EngineTest {
    /// <summary>
    /// A field initializer runs before the base constructor and the test body, so this holds the
    /// loader from before any test here replaces it.
    /// </summary>
    readonly IResourceLoad? usual = CoreSetting.m_kResourceLoader;

    public override void Dispose() {
        CoreSetting.m_kResourceLoader = usual;
        base.Dispose();
    }

    [Fact]
    public void Without_carried_assets_the_usual_way_is_taken() {
        Assert.False(RodavadEzovEditorCompatibility.TryLoad("Skill_UI.SpriteAtlasV2", out SpriteAtlas? atlas));
        Assert.False(RodavadEzovEditorCompatibility.TryLoad("skill_ui", out atlas));
    }

    [Fact]
    public void The_new_choice_of_characters_comes_into_the_older_panel_once() {
        var loader = DispatchProxy.Create<IResourceLoad, Loader>();
        var loads = (Loader)(object)loader;
        CoreSetting.m_kResourceLoader = loader;
        var panel = new SceneObject("panel");
        var container = panel.Add<UIContainer>();
        // The target sits two levels below the panel and is inactive, so Prepare has to find it by
        // name at depth and switch it on: the widget can't be ActiveInTree further down while its
        // parent is off.
        var root = new SceneObject("Group_MobileRoot_RTransform", new SceneObject("x", panel.Transform).Transform) { Active = false };
        string order = "";
        RodavadEzovCharacterPanelContent.Prepare(panel, () => order += "a");
        RodavadEzovCharacterPanelContent.Prepare(panel, () => order += "b");
        // Two calls for one panel share a single pending load, and neither callback runs before it
        // ends.
        Assert.Equal((1, ""), (loads.Waiting.Count, order));

        loads.Widget = new("widget") { Active = false };
        loads.Widget.Add<UIContainer>().ChildBtnNodes = [.. Enumerable.Range(0, 12).Select(static _ => new SceneObject().Add<Button>())];
        // 7 is the id that the proxy returned for the request. Completing with it leads to
        // GetIDObject, which hands out the widget set above.
        loads.Waiting[0](7);
        // The panel is filled by now, so this callback runs at once and no second request is made.
        RodavadEzovCharacterPanelContent.Prepare(panel, () => order += "c");
        Assert.Equal((1, "abc"), (loads.Waiting.Count, order));
        Assert.Equal((12, true, root.Transform), (container.ChildBtnNodes.Length, loads.Widget.ActiveInTree, loads.Widget.Transform.Parent));

        // One button too few: the older panel keeps its own, whoever waits goes on, and the next call tries again.
        var other = new SceneObject("panel");
        other.Add<UIContainer>();
        RodavadEzovCharacterPanelContent.Prepare(other, () => order += "d");
        // Eleven buttons break the rule of exactly twelve. The widget is given back, which makes
        // Released 1, while the first panel's widget was kept and added nothing to that count.
        loads.Widget.Get<UIContainer>()!.ChildBtnNodes = new Button[11];
        loads.Waiting[1](7);
        Assert.Contains("12-button binding contract", TakeError());
        Assert.Equal(("abcd", 1), (order, loads.Released));
        // The failed attempt leaves no mark on the panel, so a third request goes out. A null
        // callback is allowed, a null panel isn't.
        RodavadEzovCharacterPanelContent.Prepare(other, null);
        Assert.Equal(3, loads.Waiting.Count);
        Assert.Throws<InvalidOperationException>(() => RodavadEzovCharacterPanelContent.Prepare(null, null));
    }

    [Fact]
    public void A_card_gives_its_three_texts_in_order() {
        var card = new SceneObject("card");
        Assert.Throws<InvalidOperationException>(() => RodavadEzovCharacterPanelContent.PrepareRoleCard(card));
        var container = card.Add<UIContainer>();
        // Sibling indexes are 0 for the first grade, 1 for the date and 2 for the second grade;
        // the player name added later gets 3. The expected 1, 3, 2 therefore means date, name,
        // grade, and of two labels with the same name the last one counts.
        foreach (string name in new[] { "Grade_TTxt", "Date_TTxt", "Grade_TTxt" }) new SceneObject(name, card.Transform).Add<Label>();
        Assert.Throws<InvalidOperationException>(() => RodavadEzovCharacterPanelContent.PrepareRoleCard(card));
        new SceneObject("PlayerName_TTxt", card.Transform).Add<Label>();
        RodavadEzovCharacterPanelContent.PrepareRoleCard(card);
        Assert.Equal([1, 3, 2], container.ChildTmpTextNodes.Select(static text => text.Transform.SiblingIndex));
    }

    /// <summary>
    /// DispatchProxy derives a class from this one at run time, so it can't be sealed and needs a
    /// parameterless constructor.
    /// </summary>
    public class Loader : DispatchProxy {
        public readonly List<Action<long>> Waiting = [];
        public SceneObject? Widget;
        public int Released;

        /// <summary>
        /// Calls are told apart by method name. For a load, the second argument is the completion
        /// callback, and each request gets the same id.
        /// </summary>
        protected override object? Invoke(MethodInfo? method, object?[]? arguments) {
            if (method!.Name == nameof(IResourceLoad.PoolLoadUObjectAsync)) {
                Waiting.Add((Action<long>)arguments![1]!);
                return 7L;
            }
            if (method.Name == nameof(IResourceLoad.UnLoadUObjectByID)) Released++;
            return method.Name == nameof(IResourceLoad.GetIDObject) ? Widget : null;
        }
    }
}
