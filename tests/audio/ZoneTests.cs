/*
 * Checks that trigger zones start and end their events, bus sends and parameters as the player
 * moves or the zone is switched off. Player makes the listener target far from the origin, and
 * Zone builds a sphere zone at the origin that is switched on when it is complete. A test then
 * moves the player, lets Frames run and compares isInCollider and Playing. Begin comes before
 * zones and players are made. The polygon area test needs no sound and asks its collider directly.
 */
using System.Numerics;
using Client.Audio;
using Engine;
using Engine.Scenes;
using Engine.Sounds;

namespace Client.Tests.Audio;

public sealed class ZoneTests : AudioTest {
    /// <summary>
    /// Corners in order around a unit square, x and z as the two coordinates. The list is shared
    /// and handed to a collider as it is, so tests must build new lists instead of changing it.
    /// </summary>
    static readonly List<Vector2> square = [new(0, 0), new(1, 0), new(1, 1), new(0, 1)];

    static SceneObject Player() {
        var player = new SceneObject("Player");
        player.Transform.Position = new(100, 0, 0);
        AudioManager.SetListenerTarget(player);
        return player;
    }

    /// <summary>
    /// The object stays inactive while its parts are added and set fills the node in, so that the
    /// zone first wakes with its shape and its events in place.
    /// </summary>
    static AD_WwiseTriggerNode Zone(string name, Action<AD_WwiseTriggerNode>? set = null) {
        var zone = new SceneObject(name) { Active = false };
        zone.Add<AD_WwiseListener>();
        zone.Add<AD_WwiseSphereCollider>();
        var node = zone.Add<AD_WwiseTriggerNode>();
        set?.Invoke(node);
        zone.Active = true;
        return node;
    }

    [Fact]
    public void A_zone_begins_also_when_a_script_makes_its_shape_first() {
        Begin();
        var zone = new SceneObject("Everywhere");
        zone.Add<AD_WwiseAutoCollider>();
        // No frame runs in between: the node must find itself inside as soon as it is added to the
        // active object.
        Assert.True(zone.Add<AD_WwiseTriggerNode>().isInCollider);
    }

    /// <summary>
    /// The height limit is the collider's default and includes its upper end: 10 is inside, 10.01
    /// is not.
    /// </summary>
    [Theory]
    [InlineData(0.5f, 0.5f, 0, true)]
    [InlineData(1, 0.5f, 0, false)]                     // the right edge is outside, the left one inside
    [InlineData(0, 0.5f, 0, true)]
    [InlineData(0.5f, 0.5f, 10, true)]
    [InlineData(0.5f, 0.5f, 10.01f, false)]
    public void Areas_know_what_is_in_them(float x, float z, float height, bool isInside) {
        var area = new SceneObject().Add<AD_WwisePolygonCollider>();
        (area.polygon, area.isHeightLimited) = (square, true);
        Assert.Equal(isInside, area.IsPointInPolygon(new(x, z), height));
        // Two corners enclose no area, so even the points that the square holds must now be
        // outside.
        area.polygon = square[..2];
        Assert.False(area.IsPointInPolygon(new(x, z), height));
    }

    [Fact]
    public void A_river_is_heard_from_its_nearest_point() {
        Begin();
        var player = Player();
        var river = new SceneObject("River").Add<AD_WwisePolygonPlayer>();
        river.polygon = [.. square, new(0, 1)];         // a corner that comes twice does no harm
        (Vector3, Vector3)[] places = [
            (new(3, 20, 0.5f), new(1, 10, 0.5f)),
            (new(0.5f, 3, 0.5f), new(0.5f, 3, 0.5f)),
            (new(-1, -5, -1), new(0, 0, 0))
        ];
        // Each coordinate is pulled to the nearest point of the area. From (3, 20, 0.5), x goes
        // back to 1 and the height to 10, while z stays. A player inside hears the river at his
        // own place, and one below and beyond the corner hears it at that corner. The position is
        // asked for without a frame in between.
        foreach (var (at, heard) in places) {
            player.Transform.Position = at;
            Assert.Equal(heard, river.GetNowPos());
        }
    }

    [Fact]
    public void A_zone_sounds_while_the_player_is_in_it() {
        Begin();
        var player = Player();
        var zone = Zone("Square", static node => {
            node.eventEnterInfo.Add(new() { eventName = "Loop", label = AD_WwiseTriggerNode.EventLabel.SceneBGM });
            node.busEnterInfo.Add(new() { busName = "Echo", value = 0.5f });
            node.rtpcInfo.Add(new() { rtpcName = "Near", isGlobal = true, maxValue = 8, distance = 10 });
            node.rtpcInfo.Add(new() { rtpcName = "Near", maxValue = 8 });          // without a distance it is left out
        });
        Frames(3);
        Assert.Equal((false, 0), (zone.isInCollider, Playing));
        // The sphere keeps its default radius; the test counts on 5 being inside it and 50 and 100
        // outside.
        player.Transform.Position = new(0, 0, 5);
        Frames(8);
        Assert.Equal((true, 1), (zone.isInCollider, Playing));
        // The player is 5 away from the centre of a parameter that reaches over 10, so half of the
        // maximum 8 is left.
        Assert.Equal(4, AudioManager.GetRTPCValue("Near"), 0.01f);
        Assert.Equal(0.5f, player.Add<SoundObject>().Emitter.Sends[0].Level);      // whoever comes later is heard there, too
        zone.SceneObject.Active = false;                // the scene goes, and its music and its echo with it
        Frames(2);
        Assert.Equal(0, Playing);
        Assert.Empty(new SceneObject().Add<SoundObject>().Emitter.Sends);
        // The player has not moved, so the zone must enter again by itself, without a border being
        // crossed.
        zone.SceneObject.Active = true;
        Frames(3);
        Assert.Equal((true, 1), (zone.isInCollider, Playing));
        // Switching off the node alone has to end and begin the sound just as switching the whole
        // object does.
        zone.Enabled = false;
        Frames(2);
        Assert.Equal(0, Playing);
        zone.Enabled = true;
        Frames(3);
        Assert.Equal((true, 1), (zone.isInCollider, Playing));
        var shape = zone.SceneObject.Get<AD_WwiseSphereCollider>()!;
        shape.Enabled = false;                          // it rests while the player goes, and tells it later
        player.Transform.Position = new(0, 0, 50);
        Frames(3);
        shape.Enabled = true;
        Frames(3);
        Assert.Equal((false, 0), (zone.isInCollider, Playing));
    }

    /// <summary>
    /// Runs with a label and without one, since both ways of playing must end alike.
    /// </summary>
    [Theory]
    [InlineData(AD_WwiseTriggerNode.EventLabel.SceneBGM)]
    [InlineData(AD_WwiseTriggerNode.EventLabel.None)]
    public void What_ends_by_an_event_of_the_exit_ends_with_the_zone(AD_WwiseTriggerNode.EventLabel label) {
        Begin();
        Player().Transform.Position = default;
        var zone = Zone("Village", node => {
            // The zone leaves the stopping to its exit event: Quiet stops Loop and sets Near to 0.
            // The player stands in the centre, so Near is at its full 8 until then.
            node.isExitStop = false;
            node.eventEnterInfo.Add(new() { eventName = "Loop", label = label });
            node.eventExitInfo.Add(new() { eventName = "Quiet", label = label });
            node.rtpcInfo.Add(new() { rtpcName = "Near", isGlobal = true, maxValue = 8, distance = 10 });
        }).SceneObject;
        // DestroyNow has to come last, because the first way of ending is followed by switching
        // the same object on again.
        foreach (var end in (Action[])[() => zone.Active = false, zone.DestroyNow]) {
            zone.Active = true;
            Frames(8);
            Assert.Equal((1, 8f), (Playing, AudioManager.GetRTPCValue("Near")));
            end();
            Frames(2);
            Assert.Equal((0, 0f), (Playing, AudioManager.GetRTPCValue("Near")));
        }
    }

    [Fact]
    public void A_zone_without_a_border_does_all_it_has_to_although_scripts_fail() {
        Begin();
        var heard = new List<string>();
        try {
            AudioManager.PlayAmbient = heard.Add;
            // Loop is labelled as music, so its handler throws, both at the start and at the stop.
            // The ambient event listed after it must still be heard, and the exception must arrive
            // as a logged error.
            AudioManager.PlayBGM = AudioManager.StopBGM = static _ => throw new InvalidOperationException("mine");
            var zone = new SceneObject("Scene") { Active = false };
            var node = zone.Add<AD_WwiseTriggerNode>();
            zone.Add<AD_WwiseAutoCollider>();
            node.eventEnterInfo.Add(new() { eventName = "Loop", label = AD_WwiseTriggerNode.EventLabel.SceneBGM });
            node.eventEnterInfo.Add(new() { eventName = "In", label = AD_WwiseTriggerNode.EventLabel.SceneAmbient });
            node.eventExitInfo.Add(new() { eventName = "Out", label = AD_WwiseTriggerNode.EventLabel.SceneAmbient });
            // Nothing here moves a player or runs a frame: entering and leaving happen within the
            // two changes of Active.
            zone.Active = true;
            Assert.Equal(["In"], heard);
            Assert.Contains("mine", TakeError());
            zone.Active = false;
            Assert.Equal(["In", "Out"], heard);
            // The hooks are static and would reach into later tests, so they are reset even when
            // an assertion fails.
            Assert.Contains("mine", TakeError());
        } finally { AudioManager.PlayAmbient = AudioManager.PlayBGM = AudioManager.StopBGM = null; }
    }

    [Fact]
    public void A_zone_that_is_crossed_while_its_bank_loads_stays_silent() {
        // Set before Begin, so that no request for this bank can slip through before the hold.
        HeldBack = "Town.bnk";
        Begin();
        var player = Player();
        Zone("Square", static node => node.eventEnterInfo.Add(new() { eventName = "Loop" }));
        player.Transform.Position = default;
        Frames(3);
        player.Transform.Position = new(0, 0, 50);
        Frames(3);
        Deliver();
        // The play request was made while the bank was pending and the player has left since.
        // Eight frames give a belated start the time to show.
        Frames(8);
        Assert.Equal(0, Playing);
    }
}
