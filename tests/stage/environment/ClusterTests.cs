using System.Numerics;
using System.Runtime.InteropServices;
using Client.Stage;
using Engine;
using Engine.Assets;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Scenes;
using Engine.Tests;

namespace Client.Tests.Stage.Environment;

public sealed class ClusterTests() : EngineTest(new AppOptions { Mode = AppMode.OffScreen, Width = 64, Height = 64 }) {
    [Fact]
    public void Each_cluster_knows_the_lamps_that_reach_into_it() {
        var program = Asset.Parse<ComputeProgram>(File.ReadAllText(Path.Combine(Client.Stage.TerrainSelectionTests.Project(), "content/game/render/clusters.glsl")))!;
        using var clusters = new JClusterLightInWorldSpace(program, program);
        var box = new SceneObject("Box") { Transform = { Position = new(16, 8, 16) } }.Add<BoxCollider>();
        box.Size = new(32, 16, 32);                     // a metre for each cluster along X, half a metre up, two along Z
        clusters.ClusterGenerate(box);
        Light?[] lamps = [Lamp(new(0.5f, 0.25f, 1), 0.1f), null, Lamp(new(16, 8, 16), 0.5f), new SceneObject("Sun").Add<Light>()];
        clusters.UpdateLightBuffer(lamps);
        clusters.LightClusterAssign();

        var (table, assigned) = (Read(clusters.assignTable), Read(clusters.lightAssignBuffer));
        string at(int x, int y, int z) {
            int cluster = (z * 32 + y) * 32 + x;
            return string.Join(' ', assigned.AsSpan((int)table[cluster * 2], (int)table[cluster * 2 + 1]).ToArray());
        }
        Assert.Equal(("0", "", "1", "1", ""), (at(0, 0, 0), at(1, 0, 0), at(16, 16, 8), at(15, 15, 7), at(18, 16, 8)));
    }

    static uint[] Read(GpuBuffer buffer) {
        var read = buffer.ReadAsync();
        read.Finish();
        return MemoryMarshal.Cast<byte, uint>(read.Result!).ToArray();
    }

    static Light Lamp(Vector3 place, float range) {
        var lamp = new SceneObject("Lamp") { Transform = { Position = place } }.Add<Light>();
        (lamp.Kind, lamp.Range) = (LightKind.Point, range);
        return lamp;
    }
}
