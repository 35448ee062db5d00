/*
 * Checks how a dressed figure behaves while its parts load, change, fade, mount and go back to the
 * pool. A test gets its figure from the Wardrobe, either by Dress, which runs ten frames, or by
 * Ask, which leaves it on its way so that something can be done to it meanwhile. The Wardrobe
 * delivers nothing between frames, so a test moves time on with Step and then reads layers,
 * materials and parts. Being seen is read from the layer of a renderer's scene object, and a clean
 * release from what the Wardrobe still holds.
 */
using Client.Base;
using Client.Stage;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.Tests;

namespace Stage.Tests.Figures;

public sealed class RoleTests : EngineTest {
    readonly Wardrobe wardrobe;

    public RoleTests() {
        // The test runner builds a new instance for each test, so each one starts with its own
        // stock of assets and no figures held.
        wardrobe = new();
    }

    public override void Dispose() {
        // The wardrobe goes first: it shuts down RD_Utils and takes itself out of the static
        // settings before the base class ends its part.
        wardrobe.Dispose();
        base.Dispose();
    }

    /// <summary>
    /// Looks at the figure's own renderer, the body, and at no other part: a head on the hidden
    /// layer doesn't change the answer. It throws if the renderer isn't there.
    /// </summary>
    static bool IsSeen(RD_Visible_UniversalAnimator figure) => figure.Renderer!.GetRenderer()!.SceneObject.Layer == UT_Layer.ID_DEFAULT;

    [Fact]
    public void Nobody_is_seen_before_all_parts_are_there() {
        wardrobe.Add("hair");
        var figure = wardrobe.Dress("head", "hair");
        Assert.True(IsSeen(figure));
        var parts = new List<RD_Renderer>();
        figure.GetAllRenders(parts);
        Assert.All(parts, part => Assert.Equal(UT_Layer.ID_DEFAULT, part.GetRenderer()!.SceneObject.Layer));
        // Body, head and hair: the body belongs to the figure prefab, the others come from the
        // names given to Dress. The count matters because Assert.All passes on an empty list.
        Assert.Equal(3, parts.Count);
        // Hide and Show must bring back every part and not just the body, so the same renderers
        // are checked once more.
        figure.Hide();
        figure.Show();
        Assert.All(parts, part => Assert.Equal(UT_Layer.ID_DEFAULT, part.GetRenderer()!.SceneObject.Layer));
    }

    [Theory]
    [InlineData("nothing", "")]                         // no such part
    [InlineData("empty", "")]                           // its mesh never comes
    [InlineData("head", "head")]                        // nobody wants it any more
    [InlineData("head", "body")]                        // it has no body
    public void What_cant_come_hides_nobody(string head, string missing) {
        wardrobe.Add("empty", hasMesh: false);
        // Factories are looked up on delivery, so replacing this one before the first frame is
        // enough: the body's request is then answered with null.
        if (missing == "body") wardrobe.Things["body.mesh"] = static () => null;
        wardrobe.Ask(head);
        // Figure, part and mesh come one after another, each a frame later at the soonest. After
        // two frames the figure can be found, but a head's mesh can't have arrived.
        wardrobe.Step(2);
        var figure = Scene.Find<RD_Visible_UniversalAnimator>()!;
        if (missing == "head") {
            figure._unloadLoadingPart(RoleModelPartType.Head);
            figure.UnloadPart((int)RoleModelPartType.Head);
        }
        wardrobe.Step(8);
        Assert.True(IsSeen(figure));
        if (head == "nothing") Assert.Contains("nothing.prefab part Head", TakeError());
        // The failed or withdrawn head must not block its slot: a good one is loaded into the same
        // place and has to be seen.
        figure.LoadPart((int)RoleModelPartType.Head, "head.prefab", 1, 0);
        figure.RegisterAllAssetsLoadedCallback(null);
        wardrobe.Step(10);
        Assert.Equal(UT_Layer.ID_DEFAULT, ((RD_Renderer)figure.GetPart(RoleModelPartType.Head)!).GetRenderer()!.SceneObject.Layer);
    }

    /// <summary>Whoever is pointed at while he appears has it too.</summary>
    [Fact]
    public void An_outline_goes_round_all_of_a_figure() {
        wardrobe.Ask("head");
        wardrobe.Step(2);
        var figure = Scene.Find<RD_Visible_UniversalAnimator>()!;
        // Opened while the head is still on its way, so a part that arrives later has to take over
        // the outline's layer.
        figure.OpenOutLine(1, 1, 1, 1, 1, 1, 1, 1, 1, 1);
        wardrobe.Step(8);
        var parts = new List<RD_Renderer>();
        figure.GetAllRenders(parts);
        Assert.Equal(2, parts.Count);
        Assert.All(parts, part => Assert.Equal(UT_Layer.ID_ROLEOUTLINE, part.GetRenderer()!.SceneObject.Layer));
    }

    /// <summary>A mark of the pointer comes and goes, and clothes are changed.</summary>
    [Fact]
    public void The_outline_of_a_side_stays_until_it_is_closed() {
        wardrobe.Add("coat");
        wardrobe.Ask("head");
        wardrobe.Step(2);
        var figure = Scene.Find<RD_Visible_UniversalAnimator>()!;
        figure.OpenPermanentRedOutLine();
        wardrobe.Step(8);
        ExpectAll(figure, 2, UT_Layer.ID_FACTION2OUTLINE);
        // Both outlines are open now and the pointer's one wins. Closing it must lead back to the
        // permanent one, not to the default layer.
        figure.OpenOutLine(1, 1, 1, 1, 1, 1, 1, 1, 1, 1);
        ExpectAll(figure, 2, UT_Layer.ID_ROLEOUTLINE);
        figure.CloseOutLine();
        // The coat arrives when the permanent outline alone is open, and as the third part it must
        // take that layer too.
        Wear(figure, "coat");
        ExpectAll(figure, 3, UT_Layer.ID_FACTION2OUTLINE);
        figure.ClosePermanentOutLine();
        ExpectAll(figure, 3, UT_Layer.ID_DEFAULT);
    }

    static void ExpectAll(RD_Visible_UniversalAnimator figure, int count, int layer) {
        var parts = new List<RD_Renderer>();
        figure.GetAllRenders(parts);
        // Count and layer are compared at once: for a count of 2 the list must be exactly that
        // layer twice, so a missing part fails as well as a wrong layer.
        Assert.Equal(Enumerable.Repeat(layer, count), parts.Select(static part => part.GetRenderer()!.SceneObject.Layer));
    }

    RD_Renderer Wear(RD_Visible_UniversalAnimator figure, string name) {
        // Special1 is one slot, so a second piece replaces the first. The callback is null because
        // the wait is done by counting frames; ten are enough for prefab and mesh.
        figure.LoadPart((int)RoleModelPartType.Special1, name + ".prefab", 1, 0);
        figure.RegisterAllAssetsLoadedCallback(null);
        wardrobe.Step(10);
        return (RD_Renderer)figure.GetPart(RoleModelPartType.Special1)!;
    }

    [Fact]
    public void Of_parts_of_one_kind_the_last_wish_counts() {
        wardrobe.Add("hat");
        wardrobe.Add("cap");
        var figure = wardrobe.Dress("head");
        // All three are asked for within one frame. If the second "hat" were dropped as a repeat
        // of the first, "cap" would be the last wish and the test would fail.
        foreach (string name in (string[])["hat", "cap", "hat"]) figure.LoadPart((int)RoleModelPartType.HeadAccs, name + ".prefab", 1, 0);
        figure.RegisterAllAssetsLoadedCallback(null);
        wardrobe.Step(10);
        Assert.Equal("hat", ((RD_Renderer)figure.GetPart(RoleModelPartType.HeadAccs)!).Name);
        // Unloading counts at once: no frame passes before the slot is read as empty.
        figure.UnloadPart((int)RoleModelPartType.HeadAccs);
        Assert.Null(figure.GetPart(RoleModelPartType.HeadAccs));
    }

    // A piece of each kind is seen in every frame, and only one: also of what is changed again before anybody has seen it.
    [Fact]
    public void What_somebody_wears_is_seen_until_the_new_piece_is() {
        foreach (string name in (string[])["coat", "cape", "vest"]) wardrobe.Add(name);
        var figure = wardrobe.Dress("head");
        Wear(figure, "coat");
        var seen = new List<string>();
        // The numbers are running totals of recorded frames, not lengths: the cape gets frames 1
        // to 4, the vest the 8 after that, up to 12.
        foreach (var (name, frames) in ((string, int)[])[("cape", 4), ("vest", 12)]) {
            figure.LoadPart((int)RoleModelPartType.Special1, name + ".prefab", 1, 0);
            figure.RegisterAllAssetsLoadedCallback(null);
            while (frames > seen.Count) {
                wardrobe.Step();
                // Exactly one piece must match in each frame. None would be a gap in the clothes,
                // two an overlap. A piece counts as seen when its renderer is enabled and on the
                // default layer.
                seen.Add(Assert.Single(Scene.FindAll<RD_Renderer>(), static part => part.Name is "coat" or "cape" or "vest"
                    && part.GetRenderer()!.Enabled && part.GetRenderer()!.SceneObject.Layer == UT_Layer.ID_DEFAULT).Name);
            }
        }
        // Distinct keeps the order of first appearance. The cape is missing because it was
        // replaced after four frames, before it was shown, and the coat had to stay on for it.
        Assert.Equal(["coat", "vest"], seen.Distinct());
    }

    [Fact]
    public void New_clothes_join_in_what_has_become_of_somebody() {
        wardrobe.Add("coat");
        var figure = wardrobe.Dress("head");
        figure.SetStoneEffect(true, -1, Colour.White, Colour.Black);
        figure.SetBeFrozen(true);
        figure.OpenDissolve(2, "", 1, 0.5f, 0);
        figure.OpenOutLine(1, 1, 1, 1, 1, 1, 1, 1, 1, 1);
        // The first stream is limited to the head by its bit, the second has no mask. The coat
        // must therefore show 1.4, not 0.5.
        figure.OpenStreamEffect("", 0.5f, 0, 0, Colour.White, 1 << (int)RoleModelPartType.Head);
        figure.OpenStreamEffect("", 1.4f, 0, 0, Colour.White);
        // The coat is put on after all the effects were opened, so what its material shows was
        // handed on to it on arrival.
        var coat = Wear(figure, "coat");
        var look = coat.m_kMaterials[0];
        Assert.Equal(1.4f, look.GetFloat("_StreamEffectIntensity"));
        Assert.Equal((1, 1, 1f), (look.GetInt("_isStone"), look.GetInt("_BeFrozen"), look.GetFloat("_Dissolve")));
        // Compared with the body and not with a named layer: what counts is that the coat doesn't
        // stand out from the rest.
        Assert.Equal(figure.Renderer!.GetRenderer()!.SceneObject.Layer, coat.GetRenderer()!.SceneObject.Layer);
        // Switching off must reach the late part as well. The material is fetched again, so the
        // check holds for whatever the coat draws with now.
        figure.SetStoneEffect(false);
        figure.CloseDissolve();
        Assert.Equal((0, 0f), (coat.m_kMaterials[0].GetInt("_isStone"), coat.m_kMaterials[0].GetFloat("_Dissolve")));
    }

    [Fact]
    public void Of_two_textures_that_flow_over_somebody_the_later_one_stays() {
        // Both names share one factory, but each delivery calls it anew, so the two textures are
        // different objects and Assert.Same can tell them apart.
        wardrobe.Things["slow.png"] = wardrobe.Things["quick.png"] = static () => new Texture2D(4, 4);
        // Turns the order round: the texture asked for first stays in the queue while the second
        // one arrives.
        wardrobe.Late.Add("slow.png");
        var flow = new EffectTextures();
        var material = new Material(Shader.Find("Standard"));
        flow.Load("slow.png", material);
        flow.Load("quick.png", material);
        wardrobe.Step();
        var shown = material.GetTexture("_StreamEffectTex");
        Assert.NotNull(shown);
        // From here the slow texture may come. It must not replace the one on show, although it
        // would be the last to arrive.
        wardrobe.Late.Clear();
        wardrobe.Step();
        Assert.Same(shown, material.GetTexture("_StreamEffectTex"));
        Assert.Same(shown, Assert.Single(wardrobe.Held));           // the other one was given back
    }

    [Fact]
    public void Whoever_leaves_while_clothes_arrive_leaves_nothing_behind() {
        wardrobe.Add("coat");
        var figure = wardrobe.Dress("head");
        figure.OpenDissolve(1, "", 1, 1, 1);
        figure.SetDefaultRenderLayer(UT_Layer.ID_UI);
        figure.LoadPart((int)RoleModelPartType.Special1, "coat.prefab", 1, 0);
        // The figure goes back before any frame has run, so the coat is still waiting in the queue
        // when its wearer leaves.
        wardrobe.GiveBack(wardrobe.Handle);
        wardrobe.Step(5);
        // Neither the meshes of the figure nor the late coat may remain. The figure itself may,
        // since the pool keeps it.
        Assert.DoesNotContain(wardrobe.Held, held => held is Mesh || (held as SceneObject)?.Name == "coat");
        var next = wardrobe.Dress("head");
        Assert.Same(figure, next);                      // out of the pool, and as new
        // The figure left with another default layer and an open dissolve. Both have to be gone
        // for the next user.
        Assert.True(IsSeen(next));
        Assert.Equal(0, next.Renderer!.m_kMaterials[0].GetFloat("_Dissolve"));

        // Destroys the unit and the figure below it without giving it back to the pool. The meshes
        // must be returned on this way out too.
        next.Transform.Parent!.SceneObject.DestroyNow();
        wardrobe.Step(2);
        App.RunFrames(2);
        Assert.DoesNotContain(wardrobe.Held, held => held is Mesh);
    }

    [Fact]
    public void What_hangs_over_a_head_is_as_high_for_the_next_user() {
        var template = wardrobe.Figure("human", false);
        Transform head = new SceneObject("DHeadPoint", template.Transform).Transform, above = new SceneObject("DHeadPointFixed", template.Transform).Transform;
        // DHeadPointFixed is left where it was made, so the height of 1.5 that is read from it
        // below has to be taken from DHeadPoint.
        head.LocalPosition = new(0, 1.5f, 0);
        template.Get<RD_Visible_UniversalAnimator>()!.m_kBoneTransList = [head, above];
        // Every load copies this one template, so the list of bones is set up before the first
        // figure is asked for.
        wardrobe.Things["human.prefab"] = () => template.CopyForReuse(startInactive: true);
        for (int user = 0; user < 3; user++) {
            var figure = wardrobe.Dress("head");
            Assert.Equal(1.5f, figure.m_kHeadFixedBone!.LocalPosition.Y);
            // Each user moves the head point to 2 before leaving. If the fixed point were measured
            // again from the moved bone, the second user would find 2 and not 1.5.
            figure.GetBoneTrans("DHeadPoint").LocalPosition = new(0, 2, 0);
            wardrobe.GiveBack(wardrobe.Handle);
        }
    }

    [Fact]
    public void A_rider_sits_and_gets_off_where_the_mount_stood() {
        wardrobe.Things["donkey.prefab"] = () => wardrobe.Figure("donkey", true);
        // The mount has a controller path of its own, donkey.bytes, and gets the same states as
        // the rider: Idle with a length of 1.
        wardrobe.Files["donkey.bytes"] = wardrobe.Files["human.bytes"];
        var figure = wardrobe.Dress("head");
        var unit = figure.Transform.Parent!;
        unit.Position = new(5, 0, 0);
        figure.SetSelfScale(1.2f);
        figure.SetDarkEffect(true);
        figure.LoadPart((int)RoleModelPartType.Mount, "donkey.prefab", 1, 0);
        figure.RegisterAllAssetsLoadedCallback(null);
        wardrobe.Step(12);
        Assert.Equal(RD_VisibleBase.DSeat, figure.Transform.Parent!.Name);
        // The seat is 1 above the mount's root and the scale is 1.2, so the rider sits at 1 × 1.2
        // = 1.2. The scale must therefore act on the mount while he rides.
        Assert.Equal(1.2f, figure.Transform.Position.Y, 1e-3f);
        static int Dark(RD_VisibleBase one) => one.Renderer!.m_kMaterials[0].GetInt("_isBlackRole");
        var mount = figure.GetPartVisible(RoleModelPartType.Mount)!;
        // The dark effect was set before mounting and stays with the rider; the mount doesn't take
        // it.
        Assert.Equal((1, 0), (Dark(figure), Dark(mount)));
        wardrobe.Things["doze.anim"] = static () => Wardrobe.Clip(3);
        // Part 0 reaches the rider's own animation and Mount that of the animal, so both Idles now
        // run on the clip of 3 seconds.
        foreach (int part in (int[])[0, (int)RoleModelPartType.Mount]) figure.OverrideAnimation("Idle", "doze.anim", part);
        wardrobe.Step(2);
        figure.ResetOverrideAnimation("Idle", (int)RoleModelPartType.Mount);
        // The reset named the mount alone: it is back at its own length of 1, and the rider keeps
        // 3.
        Assert.Equal((3, 1), (figure.GetAnimationLength("Idle"), mount.GetAnimationLength("Idle")));
        figure.UnloadPart((int)RoleModelPartType.Mount);
        wardrobe.Step(10);
        Assert.Same(unit, figure.Transform.Parent);
        // Position and scale must be as before the ride: the place of the unit, and 1.2 on the
        // figure itself again.
        Assert.Equal((new(5, 0, 0), 1.2f), (figure.Transform.Position, figure.Transform.LocalScale.X));
        Assert.True(IsSeen(figure));
    }

    [Fact]
    public void Ghosts_go_with_their_figure_and_leave_it_its_mesh() {
        // The figure's own mesh is called "Ghost", so a clean-up that went by this name would take
        // it away as well.
        wardrobe.Things["body.mesh"] = static () => {
            var mesh = Wardrobe.Mesh();
            mesh.Name = "Ghost";
            return mesh;
        };
        var figure = wardrobe.Dress("head");
        figure.SetRenderColor(1, 1, 1, 1);
        // The second round starts after the pool was cleared and the root destroyed, so opening
        // ghosts again must work from nothing.
        for (int i = 0; i < 2; i++) {
            figure.OpenGhost(0.1f, 0.5f, Colour.White);
            wardrobe.Step();
            Assert.Equal(1, RD_GhostCom.Count);
            // Deactivating removes the ghosts at once but doesn't close the effect: after Activate
            // a ghost appears without another OpenGhost.
            figure.Deactivate();
            Assert.Equal(0, RD_GhostCom.Count);
            figure.Activate();
            // The root is destroyed while the effect is open. The next ghost has to manage without
            // the old one.
            Scene.FindObject("GhostRoot")!.DestroyNow();          // with its scene
            App.RunFrames(1, 0.1f);
            wardrobe.Step();
            Assert.Equal(1, RD_GhostCom.Count);
            figure.CloseGhost();
            figure.Deactivate();
            RD_GhostCom.ClearPool();
            // Clearing the pool may destroy what belongs to the ghosts, but the mesh that the
            // figure draws with must survive.
            Assert.True(((MeshRenderer)figure.Renderer!.GetRenderer()!).Mesh.Alive());
            figure.Activate();
        }
    }

    [Fact]
    public void Wherever_somebody_stands_only_bones_of_jobs_bend_a_part() {
        var node = new SceneObject("Arm");
        var (part, shown) = (node.Add<RD_Renderer>(), node.Add<MeshRenderer>());
        (part.m_kRenderer, part.m_kData) = (shown, new() { meshLODPath = ["arm.mesh"] });
        part.SetRootPos(new(3, 0, 3));
        // The pattern matches when Y and W are both zero, so at least one of them must differ from
        // zero once the root position is set.
        Assert.False(shown.LightmapScaleOffset is { Y: 0, W: 0 });
        // With skeleton bytes in its data the part must keep its vector: the next SetRootPos,
        // though it names another place, leaves (60, 0, 0, 0) as it is.
        part.m_kData.DOTSSkeletonBytes = ["arm.vskf"];
        shown.LightmapScaleOffset = new(60, 0, 0, 0);
        part.SetRootPos(new(5, 1, 5));
        Assert.Equal(new(60, 0, 0, 0), shown.LightmapScaleOffset);
    }

    [Fact]
    public void A_fade_ends_in_the_colour_of_before() {
        var figure = wardrobe.Dress("head");
        figure.SetRenderColor(1, 0.5f, 1, 0.8f);
        // The mask -1 has all bits set and so takes in every part. The fade lasts 4 frames: after
        // 2 of them half of 0.8 is left, which is 0.4.
        figure.HidePart(-1, 4);
        wardrobe.Step(2);
        Assert.Equal(0.4f, figure.GetSelfColor().A, 1e-3f);
        wardrobe.Step(4);
        Assert.Equal(UT_Layer.ID_HIDE, figure.Renderer!.GetRenderer()!.SceneObject.Layer);
        // Show ends the fade and restores the alpha of 0.8 that was set before, not a full 1.
        figure.Show();
        Assert.Equal(0.8f, figure.GetSelfColor().A, 1e-3f);
        // With a single bit just the head goes. The body stays on the default layer.
        figure.HidePart(1 << (int)RoleModelPartType.Head, 2);
        wardrobe.Step(4);
        Assert.True(IsSeen(figure));
        Assert.Equal(UT_Layer.ID_HIDE, ((RD_Renderer)figure.GetPart(RoleModelPartType.Head)!).GetRenderer()!.SceneObject.Layer);
    }

    /// <summary>Out of its pool it is unseen. Hair goes below a helmet, and a film hides all for a moment.</summary>
    [Fact]
    public void What_comes_back_looks_as_the_role_does_by_then() {
        var figure = wardrobe.Dress("head");
        var head = (RD_Renderer)figure.GetPart(RoleModelPartType.Head)!;
        // A mask of 0 hides nothing, so both alphas must still be 1 after the frames have passed.
        figure.HidePart(0, 2);
        wardrobe.Step(4);
        Assert.Equal((1, 1), (head.Alpha, figure.Renderer!.Alpha));
        figure.SetRenderColor(1, 1, 1, 0.5f);
        figure.HidePart(1 << (int)RoleModelPartType.Head, 2);
        wardrobe.Step(4);
        // Hide and Show act on the whole figure. A head that was taken away by its own bit must
        // stay hidden through both.
        figure.Hide();
        figure.Show();
        Assert.True(IsSeen(figure));
        Assert.Equal(UT_Layer.ID_HIDE, head.GetRenderer()!.SceneObject.Layer);
        // Mask 0 takes the head's bit away, so the head fades in over 4 frames.
        figure.HidePart(0, 4);
        wardrobe.Step(2);
        // The colour changes half-way. The head's alpha follows the new goal: 2 of 4 frames × 1 =
        // 0.5, where the old goal of 0.5 would give 0.25. The body isn't fading and is at 1 at
        // once.
        figure.SetRenderColor(1, 1, 1, 1);
        Assert.Equal((0.5f, 1), (head.Alpha, figure.Renderer!.Alpha));
        wardrobe.Step(4);
        Assert.Equal((UT_Layer.ID_DEFAULT, 1), (head.GetRenderer()!.SceneObject.Layer, head.Alpha));
    }

    [Fact]
    public void What_is_on_its_way_takes_the_detail_that_was_chosen_meanwhile() {
        wardrobe.Ask("head");
        wardrobe.Step(2);
        var figure = Scene.Find<RD_Visible_UniversalAnimator>()!;
        var parts = new List<RD_Renderer>();
        // The list is filled in the callback alone. Had it not run, the list would be empty and
        // the comparison with two entries would fail.
        figure.LoadLODAssets(RD_VisibleBase.LODLevels.LOD2, () => figure.GetAllRenders(parts));
        wardrobe.Step(10);
        Assert.Equal([RD_VisibleBase.LODLevels.LOD2, RD_VisibleBase.LODLevels.LOD2], parts.Select(static part => part.LODLevel));
    }

    [Fact]
    public void A_finer_mesh_takes_nothing_off() {
        // Has to be in place before RD_Utils.Init. Its key 1 matches the 1 that is passed to
        // ApplyFresnel below.
        wardrobe.Things["fresneldata.asset"] = static () => new RD_RenderFresnelPoolAsset {
            kKeys = [1], kFresnelParamGroup = [new() { m_kFresnelParamList = [new()] }]
        };
        RD_Utils.Init();
        var figure = wardrobe.Dress("head");
        var part = figure.Renderer!;
        // Draw leaves the first mesh path empty, so a test that asks for LODX fills it in itself.
        part.m_kData!.meshLODPath[0] = "body.mesh";
        var fine = new Material(Shader.Find("Standard"));
        // Both the fine and the present material start with _Selected at 0, so the 1 at the end
        // must have been carried over from the effect.
        fine.SetInt("_Selected", 0);
        part.m_kData.sharedMaterialsLODX = [fine];
        figure.OpenStreamEffect("", 1.4f, 0, 0, Colour.White);
        figure.SetDarkEffect(true);
        part.m_kMaterials[0].SetInt("_Selected", 0);
        figure.ApplyFresnel(1, default);
        wardrobe.Step();
        // Remembers the figure's own rim before another one is shown over it.
        var own = Rim.Of(part.m_kMaterials[0]);
        var lent = part.LendRims();                     // a cutscene shows its own rim meanwhile
        lent.Show(own with { Scale = 7 });
        // The material is changed while the rims are lent out. Taking them back must then put the
        // own rim on the new material, not the lent one with Scale 7.
        figure.LoadLODAssets(RD_VisibleBase.LODLevels.LODX);
        wardrobe.Step(3);
        part.TakeRimsBack(lent);
        var look = part.m_kMaterials[0];
        Assert.Equal(own, Rim.Of(look));
        Assert.Equal((RD_VisibleBase.LODLevels.LODX, 1, 1.4f, 1),
            (part.LODLevel, look.GetInt("_Selected"), look.GetFloat("_StreamEffectIntensity"), look.GetInt("_isBlackRole")));
    }

    [Fact]
    public void A_figure_keeps_what_it_has_until_finer_things_have_come() {
        wardrobe.Things["plain.png"] = static () => new Texture2D(1, 1) { Name = "plain" };
        // Null stands for a load that ends without a result: the callback still comes, but there
        // is no object behind the handle.
        wardrobe.Things["fine.png"] = wardrobe.Things["fine.mesh"] = static () => null;           // the connection is lost
        var figure = wardrobe.Dress();
        var part = figure.Renderer!;
        part.m_kData!.meshLODPath[0] = "fine.mesh";
        // The paths go by level of detail: LOD2 finds the plain texture here, while LODX asks for
        // the fine one in the first place.
        part.m_kData.texturePartPath = [new() { textureLODPath = ["fine.png", "", "plain.png", "plain.png"] }];
        part.m_kData.sharedMaterialsLODX = [new(Shader.Find("Standard"))];
        (string?, Mesh?) Wears() => (part.m_kMaterials[0].GetTexture("_BaseMap")?.Name, part.GetMeshFilter()!.Mesh);
        figure.LoadLODAssets(RD_VisibleBase.LODLevels.LOD2);
        wardrobe.Step(3);
        var plain = part.GetMeshFilter()!.Mesh;
        figure.LoadLODAssets(RD_VisibleBase.LODLevels.LODX);
        // No frame has run since the request, so the figure must still wear texture and mesh of
        // before.
        Assert.Equal(("plain", plain), Wears());
        wardrobe.Step(3);
        // Both fine things came as null. The old ones stay on, and the part must not go on waiting
        // for them.
        Assert.Equal((("plain", plain), false), (Wears(), part.IsLoading()));

        var fine = Wardrobe.Mesh();
        wardrobe.Things["fine.png"] = static () => new Texture2D(1, 1) { Name = "fine" };
        wardrobe.Things["fine.mesh"] = () => fine;
        // The same level is asked for a second time. The failed attempt must not count as done, or
        // the fine things would never be fetched.
        figure.LoadLODAssets(RD_VisibleBase.LODLevels.LODX);
        wardrobe.Step(3);
        Assert.Equal(("fine", fine), Wears());
    }
}
