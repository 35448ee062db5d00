/*
 * Checks how scene models are hidden, shown and announced, and how things between camera and
 * player are reported. The camera stands at the origin and the player at z 20, so whatever is
 * placed between them on that line is in the way. The managers are single instances shared by the
 * tests: the constructor sets them up and Dispose takes the player, the listeners and the models
 * away again. Frames are run by hand, followed by the manager's LateUpdate.
 */
using System.Numerics;
using Client.Base;
using Client.Stage;
using Engine;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Scenes;
using Engine.Tests;
using Game.Collider;
using static Client.Stage.SceneStaticModelManager.enum_EnableFlag;

namespace Client.Tests.Stage;

public sealed class ModelTests : EngineTest {
    static SceneStaticModelManager Manager => SceneStaticModelManager.Instance;

    readonly SceneObject player;

    /// <summary>
    /// The player is handed to the world manager before the model manager is told that it exists.
    /// </summary>
    public ModelTests() {
        SceneLayers.Register();
        Manager.Init();
        var look = new SceneObject("Look").Add<RD_RenderEffectController>();
        (look.enableModelFade, look.enableCheckOcclude, look.occludeFadeSpeed) = (true, true, 3);
        new SceneObject("Eye") { Tag = "MainCamera" }.Add<Camera>();
        player = new("Player");
        player.Transform.Position = new(0, 0, 20);
        LC_WorldManager.Instance.SetPlayer(player.Transform);
        Manager.OnLocalPlayerCreate();
    }

    /// <summary>
    /// The occlusion manager outlives the test, so its target and callback are dropped here; a
    /// later test would otherwise still report into this one's list.
    /// </summary>
    public override void Dispose() {
        LC_CamOcclusionManager.Instance.OnTargetRemove();
        LC_CamOcclusionManager.Instance.m_OnOcclusionChange = null;
        Manager.Uninit();
        base.Dispose();
    }

    /// <summary>
    /// Built asleep and woken last, so that the number is set before the binding comes alive and
    /// registers.
    /// </summary>
    static SceneModelBinding Model(int id, float z) {
        var model = new SceneObject($"Model {id}", null) { Active = false, Layer = UT_Layer.ID_SCENEOBJECT };
        model.Transform.Position = new(0, 1, z);
        model.Add<MeshRenderer>();
        model.Add<BoxCollider>().Size = new(4);
        var binding = model.Add<SceneModelBinding>();
        binding.m_iId = id;
        model.Active = true;
        return binding;
    }

    /// <summary>
    /// Each frame lasts 0.1 seconds, so the 20 frames used below give a fade two seconds to finish.
    /// </summary>
    static void Pass(int frames) {
        for (int i = 0; i < frames; i++) {
            App.RunFrames(1, 0.1f);
            Manager.LateUpdate();
        }
    }

    [Fact]
    public void A_model_between_camera_and_player_fades_and_comes_back() {
        SceneModelBinding house = Model(0, 10), tower = Model(5, 14);
        var renderer = house.SceneObject.Get<MeshRenderer>()!;
        var seen = tower.SceneObject.Get<MeshRenderer>()!;
        Pass(20);
        Assert.True(renderer.Values.HasKeyword("_OCCLUDE_FADEHALF_ON") && renderer.Enabled);
        // The model with number 0 fades through its shader values down to 0 and its renderer stays
        // on, while number 5 is switched off altogether.
        Assert.Equal(0, renderer.Values.GetFloat("_Occlude_FadeHalf_Intansity"));
        // Once the fade has settled, further frames must not allocate.
        Assert.Equal(0, LeastAllocated(() => Pass(4)));
        Assert.False(seen.Enabled);                     // nothing is left of it, and it has a number
        house.Transform.Position = tower.Transform.Position = new(50, 0, 0);
        Pass(20);
        Assert.True(seen.Enabled && !renderer.Values.HasKeyword("_OCCLUDE_FADEHALF_ON"));

        // Hides the tower by request, though nothing is in the way. Removing the player must undo
        // that at once, without another frame.
        Manager.ModelFade(5, true);
        Pass(20);
        Assert.False(seen.Enabled);
        Manager.OnLocalPlayerRemove();
        Assert.True(seen.Enabled);
        // The manager has to get through the next frames after a model it knew is destroyed.
        house.SceneObject.Destroy();
        Pass(2);
    }

    [Fact]
    public void A_model_is_seen_while_nobody_hides_it() {
        var model = Model(3, 60);
        var renderer = model.SceneObject.Get<MeshRenderer>()!;
        var helper = new SceneObject("Helper", model.Transform).Add<MeshRenderer>();
        // Off before the manager touches the model, and expected off at each step: showing the
        // model must not switch on what was off already.
        helper.Enabled = false;
        List<string> heard = [];
        (bool Enable, SceneStaticModelManager.enum_EnableFlag Reason, bool IsSeen)[] steps = [
            (false, LuaLogic, false), (false, Occlusion, false), (true, LuaLogic, false), (true, Occlusion, true),
        ];
        // Each reason is kept for itself. After both have hidden the model, taking back LuaLogic
        // is not enough; it is seen again when Occlusion lets go too.
        foreach (var (enable, reason, isSeen) in steps) {
            Manager.SetRendererEnabled(3, enable, reason);
            Assert.Equal((isSeen, false), (renderer.Enabled, helper.Enabled));
        }
        // The handler removes itself while it is being called. Hence the second model registered
        // below adds no further "+3".
        Manager.OnModelRegister = id => { heard.Add("+" + id); Manager.OnModelRegister = null; };
        Manager.ExecRegisteredModelHandler();
        Manager.OnModelUnRegister = id => heard.Add("-" + id);
        // The first model keeps the number and the second is reported as an error, but it is
        // remembered and takes over once the first is gone.
        var next = Model(3, 70);
        Assert.Contains("多个SceneNode注册同一个ID:3", TakeError());
        Assert.Equal(model.SceneObject, Manager.FindObjById(3));
        model.SceneObject.Destroy();
        App.RunFrames(1);
        Assert.Equal(["+3", "-3"], heard);
        Assert.Equal(next.SceneObject, Manager.FindObjById(3));         // as when one scene takes the place of another
        // Hiding a number that no model has must do no harm. The call is repeated when the model
        // exists, and then it counts.
        Manager.SetRendererEnabled(99, false, LuaLogic);
        var late = Model(99, 80).SceneObject.Get<MeshRenderer>()!;
        Manager.SetRendererEnabled(99, false, LuaLogic);
        Assert.False(late.Enabled);
        Manager.ModelFade(99, true);
    }

    [Fact]
    public void Who_listens_hears_only_of_models_that_are_there() {
        var renamed = Model(1, 60);
        // The number changes after registration. Removing the model must still free number 1, or
        // the new model 1 could not be found below.
        renamed.m_iId = 5;
        renamed.SceneObject.DestroyNow();
        SceneModelBinding first = Model(1, 60), second = Model(2, 60);
        Assert.Equal(first.SceneObject, Manager.FindObjById(1));
        List<int> heard = [];
        // Whichever model is announced first destroys the other, so the test holds for either
        // order. The destroyed one must then be skipped although the announcement is already under
        // way.
        Manager.OnModelRegister = id => {
            heard.Add(id);
            (id == 1 ? second : first).SceneObject.DestroyNow();
        };
        Manager.ExecRegisteredModelHandler();
        Assert.Single(heard);
    }

    [Fact]
    public void Who_stands_in_the_way_is_told_also_when_gone() {
        var looker = LC_CamOcclusionManager.Instance;
        List<(long, bool)> heard = [];
        looker.m_OnOcclusionChange = (id, isIn) => heard.Add((id, isIn));
        // Monsters stand halfway between camera and player. The body is the part with the collider
        // and the monster layer, and is set to the owner's own place.
        CP_ColliderBase Monster(long id) {
            var owner = new SceneObject("Monster").Add<CP_ColliderBase>();
            owner.Transform.Position = new(0, 0, 10);
            new SceneObject("Body", owner.Transform) { Layer = UT_Layer.ID_MONSTER }.Add<SphereCollider>();
            owner.SceneObject.Transform.Child(0).LocalPosition = Vector3.Zero;
            owner.Build(id, 0, false, false, 0);
            return owner;
        }
        var monster = Monster(70);
        Monster(71);
        looker.OnTargetCreate();
        looker.SetExcludeIdList([71]);
        // With no pause between checks, each LateUpdate looks anew. That makes two reports of 70
        // standing there and one of it leaving after Release; 71 is at the same spot but excluded.
        looker.SetDetectionInterval(0);
        looker.LateUpdate();
        looker.LateUpdate();
        monster.Release();
        looker.LateUpdate();
        Assert.Equal([(70, true), (70, true), (70, false)], heard);
        looker.OnTargetRemove();
        Assert.False(looker.GetCurStatus());
    }
}
