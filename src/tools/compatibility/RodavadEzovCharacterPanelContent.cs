/*
 * Loads a selection widget, hangs it into an existing panel and copies its child arrays into the
 * panel's own UIContainer, so that lookups there reach the new controls. Prepare finds or adds
 * this component on the panel, queues the callback and starts a load; Attach receives the result,
 * checks it, and binds it or gives up. Both ways end in CallBack, which tells all who wait.
 * PrepareRoleCard stands apart from this and only orders the labels of one card.
 */
using System.Numerics;
using System.Reflection;
using Client.Base;
using Client.Content;
using Client.UI;
using Engine;
using Engine.Scenes;
using Engine.UI;
using Vexmoor.Base;

namespace Client.Tools;

/// <summary>Puts the new choice of characters into the older panel, in a way that the scripts of that panel find their buttons.</summary>
public sealed class RodavadEzovCharacterPanelContent : Component {
    const string Widget = "ui_sys_chooserolewidget.prefab", MobileRoot = "Group_MobileRoot_RTransform";
    const int ButtonCount = 12;

    /// <summary>
    /// The id under which the loaded object is given back; 0 means that there is nothing to give
    /// back.
    /// </summary>
    long contentHandle;
    bool ready, isLoading;
    readonly List<Action> onReady = [];

    public static bool Applies(string panelName) => panelName == "ui_sys_chooserolepanel";

    /// <summary>Once a panel. The callback comes when the choice is there, or can't come: then the panel has its own, and the next call tries again.</summary>
    public static void Prepare(SceneObject? panel, Action? callback) {
        if (!panel.Alive()) throw new InvalidOperationException("RodavadEzov character composition requires the private Editor VFS.");
        var content = panel.Get<RodavadEzovCharacterPanelContent>() ?? panel.Add<RodavadEzovCharacterPanelContent>();
        if (content.ready) {
            callback.Tell();
            return;
        }
        if (callback != null) content.onReady.Add(callback);
        // Calls during a load only join the queue, so one load serves them all. Without a loader
        // the callback stays queued, and a later Prepare can start the load.
        if (content.isLoading || CoreSetting.m_kResourceLoader is not { } loader) return;
        content.isLoading = true;
        content.contentHandle = loader.PoolLoadUObjectAsync(Widget, content.Attach, false);
    }

    /// <summary>The three texts of a character's card, in the order that scripts expect.</summary>
    public static void PrepareRoleCard(SceneObject? card) {
        if (!card.Alive()) return;
        var container = card.Get<UIContainer>() ?? throw new InvalidOperationException("Selection card has no UIContainer.");
        var texts = card.GetAllBelow<Label>(true);
        // The order of these names is the order of the result, and of several labels with one name
        // the last is taken. A missing one drops out, so the length falls below 3 and the
        // container keeps its old array.
        var wanted = new[] { "Date_TTxt", "PlayerName_TTxt", "Grade_TTxt" }.Select(name => texts.FindLast(text => text.Name == name)).OfType<Label>().ToArray();
        container.ChildTmpTextNodes = wanted.Length == 3 ? wanted : throw new InvalidOperationException("RodavadEzov selection card text contract changed.");
    }

    void Attach(long id) {
        // The panel can be destroyed while the load runs. Nobody is called then, since OnDestroyed
        // has emptied the queue.
        if (!this.Alive()) {
            CoreSetting.m_kResourceLoader?.UnLoadUObjectByID(id);
            return;
        }
        var widget = CoreSetting.m_kResourceLoader?.GetIDObject(id) as SceneObject;
        var (from, to) = (widget?.Get<UIContainer>(), SceneObject.Get<UIContainer>());
        // All checks come before the first change, so a widget that fails leaves the panel's own
        // bindings whole.
        if (widget == null || from == null || to == null || from.ChildBtnNodes.Length != ButtonCount) {
            GiveUp("Selection widget failed its 12-button binding contract.");
            return;
        }
        if (SceneObject.GetAllBelow<Transform>(true).Find(static t => t.SceneObject.Name == MobileRoot) is not { } root) {
            GiveUp("Selection shell has no mobile content root.");
            return;
        }
        widget.Transform.SetParent(root, false);
        if (widget.Transform is UIRect rect) {
            rect.Fill();
            rect.LocalScale = Vector3.One;
        }
        // Goes by name and type: a public array field of UIContainer whose name starts with
        // "Child" is taken over, and the panel then shares the widget's arrays.
        foreach (var field in typeof(UIContainer).GetFields(BindingFlags.Instance | BindingFlags.Public))
            if (field.Name.StartsWith("Child", StringComparison.Ordinal) && field.FieldType.IsArray) field.SetValue(to, field.GetValue(from));
        root.SceneObject.Active = widget.Active = true;
        // Set before CallBack, so a callback that calls Prepare again is answered at once.
        ready = true;
        Log.Info("[RodavadEzovCharacter] New selection widget attached; legacy bindings ready.");
        CallBack();

        void GiveUp(string reason) {
            Log.Error("[RodavadEzovCharacter] " + reason);
            CoreSetting.m_kResourceLoader?.UnLoadUObjectByID(id);
            (contentHandle, isLoading) = (0, false);
            // The state is reset by now, so a callback may call Prepare and start a new load.
            CallBack();
        }
    }

    void CallBack() {
        // Works on a copy, because a callback may call Prepare, and a list that grows while it is
        // walked throws.
        var waiting = onReady.ToArray();
        onReady.Clear();
        foreach (var call in waiting) call.Tell();
    }

    protected override void OnDestroyed() {
        onReady.Clear();
        // At the end of the program the resource manager may be gone before this panel, and then
        // nothing is unloaded.
        if (contentHandle > 0 && NewResourceManager.Instance.IsInited) CoreSetting.m_kResourceLoader?.UnLoadUObjectByID(contentHandle);
        contentHandle = 0;
    }
}
