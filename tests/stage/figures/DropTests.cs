/*
 * Checks how things dropped on the ground are gathered into batches by picture and sorted for a
 * direction of view. A drop is built with its sprite, registered, and shows up in the batches
 * after the next RD_Utils.LateUpdate. The tests then ask ExtraRender2DManager for the data of a
 * view and read counts, matrices and shader values. That state is static, so the constructor calls
 * RD_Utils.Init and Dispose calls UnInit around each test.
 */
using System.Numerics;
using Client.Stage;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.Tests;

namespace Stage.Tests.Figures;

public sealed class DropTests : EngineTest {
    readonly Texture2D atlas = new(64, 32), other = new(32, 32);

    public DropTests() => RD_Utils.Init();

    public override void Dispose() {
        RD_Utils.UnInit();
        base.Dispose();
    }

    /// <summary>
    /// Lays one drop at height 0 and insists that a place was free. It isn't in a batch until
    /// LateUpdate has run.
    /// </summary>
    DropObjRender Lay(float x, float z, Texture2D? on = null) {
        var drop = new SceneObject("Drop") { Transform = { Position = new(x, 0, z) } }.Add<DropObjRender>();
        drop.Build(new Sprite(on ?? atlas, new Rect(32, 0, 32, 16)), Colour.White, new(2, 2, 2));
        Assert.True(RD_Utils.RegisterExtraRender(drop));
        return drop;
    }

    [Fact]
    public void Things_with_one_picture_are_drawn_together_by_their_depth_also_the_one_at_the_origin() {
        Lay(1, 5);
        Lay(0, 0);
        Lay(3, 2, other);
        RD_Utils.LateUpdate();
        var batches = ExtraRender2DManager.Instance.GetExtraRenderData(0, -Vector3.UnitZ)!.m_kAtlasBatches;
        Assert.Equal([2, 1], batches.Select(static b => b.m_iCount));
        // The view looks along -z, so z 0 is farther away than z 5 and is drawn first.
        Assert.Equal([0f, 5f], batches[0].m_kMatrixs[..2].Select(static m => m.C3.Z));
        // A W of 1 in the translation column shows that the drop at the origin has a real matrix,
        // not an empty one.
        Assert.Equal(1, batches[0].m_kMatrixs[0].C3.W);
        Assert.Equal(new Vector4(2, 1, 2, 999), batches[0].m_kBlock.GetVectors("_ExtraArrayData1")[0]);
        // The sprite's rectangle as parts of the 64 by 32 atlas: x from 32/64 to 64/64, y from 0
        // to 16/32.
        Assert.Equal(new Vector4(0.5f, 0, 1, 0.5f), batches[0].m_kBlock.GetVectors("_ExtraArrayData3")[0]);
    }

    [Fact]
    public void What_is_nearer_lies_on_top_wherever_one_looks_and_equals_keep_their_places() {
        for (int i = 0; i < 24; i++) {
            // Integer division puts the first twelve at z 0 and the other twelve at z 1, so each
            // dozen ties in depth and must stay in the order it was laid.
            Lay(i, i / 12);
            RD_Utils.LateUpdate();
        }
        float[] Drawn(Vector3 view) =>
            [.. ExtraRender2DManager.Instance.GetExtraRenderData(0, view)!.m_kAtlasBatches[0].m_kMatrixs[..24].Select(static m => m.C3.X)];
        float[] near = [.. Enumerable.Range(0, 12)], far = [.. Enumerable.Range(12, 12)];
        Assert.Equal([.. far, .. near], Drawn(Vector3.UnitZ));
        Assert.Equal([.. near, .. far], Drawn(-Vector3.UnitZ));
        // Along x no two are equal, so the order is simply 23 down to 0.
        Assert.Equal([.. near.Concat(far).OrderDescending()], Drawn(Vector3.UnitX));
        // Asked again after other views, to show that a sort doesn't depend on what the one before
        // it left.
        Assert.Equal([.. far, .. near], Drawn(Vector3.UnitZ));
    }

    [Fact]
    public void The_eighty_first_waits_until_somebody_picks_one_up() {
        // Fills all 80 places, so the next registration is refused.
        var all = Enumerable.Range(0, 80).Select(i => Lay(i, i)).ToList();
        var late = new SceneObject("Late").Add<DropObjRender>();
        Assert.False(RD_Utils.RegisterExtraRender(late));
        RD_Utils.LateUpdate();
        Assert.True(all[79].IsShowSuccess());
        // Destroying a drop doesn't go through any unregistering here; the LateUpdate after it
        // frees the place.
        all[3].SceneObject.DestroyNow();
        RD_Utils.LateUpdate();
        Assert.True(RD_Utils.RegisterExtraRender(late));
        // 80 less the destroyed one. The late drop is registered, but no LateUpdate has run since.
        Assert.Equal(79, ExtraRender2DManager.Instance.GetExtraRenderData(0, -Vector3.UnitZ)!.m_kAtlasBatches[0].m_iCount);
    }

    [Fact]
    public void What_lay_there_when_all_began_anew_can_be_laid_down_again() {
        var drop = Lay(1, 5);
        RD_Utils.LateUpdate();
        RD_Utils.UnInit();
        RD_Utils.Init();
        // The same drop object goes through UnInit and Init, so its earlier registration mustn't
        // stand in the way of a new one.
        drop.Build(new Sprite(atlas, new Rect(32, 0, 32, 16)), Colour.White, new(2, 2, 2));
        Assert.True(RD_Utils.RegisterExtraRender(drop));
        RD_Utils.LateUpdate();
        Assert.Single(ExtraRender2DManager.Instance.GetExtraRenderData(0, -Vector3.UnitZ)!.m_kAtlasBatches);
    }

    [Fact]
    public void What_ended_scripts_have_laid_down_isnt_seen_by_the_next_ones() {
        var drop = Lay(1, 5);
        RD_Utils.LateUpdate();
        Assert.Single(ExtraRender2DManager.Instance.GetExtraRenderData(0, -Vector3.UnitZ)!.m_kAtlasBatches);
        // Makes unit 5 the local player, so that the last line can see ForgetScripts drop both the
        // player's transform and the unit's entry.
        RD_Utils.UpdateUnitInfo(5, drop.Transform, true, true);
        drop.SceneObject.Active = false;                // its pool has it
        RD_Utils.ForgetExtraRenders();
        RD_Utils.ForgetScripts();
        RD_Utils.LateUpdate();
        Assert.Empty(ExtraRender2DManager.Instance.GetExtraRenderData(0, -Vector3.UnitZ)!.m_kAtlasBatches);
        Assert.True(RD_Utils.RegisterExtraRender(drop));
        Assert.Equal((null, false), (RD_Utils.GetLocalPlayerTrans(), RD_Utils.GetUnitInfo(5).bIsLocalPlayer));
    }
}
