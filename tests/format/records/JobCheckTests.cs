namespace Format.Tests;

public unsafe class JobCheckTests {
    static BvhTreeData.Source Tree() => new() {
        Node = [new() { LeftNode = 1, RightNode = 2, DataIndex = -1 }, new() { LeftNode = -1, RightNode = -1 }, new() { LeftNode = -1, RightNode = -1, DataIndex = 1 }]
    };

    static readonly byte[] s_scene = DataFileWriter.Write(new SubsceneData.Source {
        MeshRenderers = [new(), new()],
        SimpleMotions = [new() { RotationCurve = new() { Keys = [new(), new() { Time = 1 }] }, RenderIndices = [0] }],
        Bvh = Tree(),
        Grass = new() {
            GrassLayerData = [new() { GrassCount = 3 }], BvhTreeData = [Tree()],
            GrassChunkData = [new() { GrassCount = 2 }, new() { GrassOffset = 2, GrassCount = 1 }], Grasses = [new(), new(), new()]
        }
    });

    /// <summary>Whatever one damaged number does: either the layer is refused, or what jobs read stays inside and comes to an end.</summary>
    [Fact]
    public void JobsNeverLeaveADamagedLayer() {
        int refused = 0, accepted = 0;
        for (int at = 16; at < s_scene.Length; at += 4)
            foreach (int damage in new[] { -1, 1, 2, 3, 0x1000, int.MaxValue, int.MinValue, BitConverter.ToInt32(s_scene, at) ^ 4 }) {
                byte[] bytes = [.. s_scene];
                BitConverter.TryWriteBytes(bytes.AsSpan(at), damage);
                using var file = DataFile.FromBytes(bytes);
                using var layer = file.GetDataLayer(0);
                try {
                    var scene = layer.OpenRoot<SubsceneData>();
                    Walk(scene, layer.ByteBuffer!);
                    accepted++;
                } catch (Exception e) when (e is FormatException or IndexOutOfRangeException) { refused++; }
            }
        Assert.True(refused > 100 && accepted > 100);
    }

    static void Walk(SubsceneData scene, IByteBuffer layer) {
        if (!scene.IsValid) return;
        byte* end = layer.Buffer + layer.Length;
        var renderers = new UnmanagedArrayOffset<UnmanagedOffset<MeshRendererData.Unmanaged>>(scene.MeshRenderers.Offset);
        for (int i = 0; i < renderers.GetLength(layer.Buffer); i++) Inside(renderers.GetItem(layer.Buffer, i).GetPtr(layer.Buffer));
        var motions = new UnmanagedArrayOffset<UnmanagedOffset<SimpleMotionData.Unmanaged>>(scene.SimpleMotions.Offset);
        for (int i = 0; i < motions.GetLength(layer.Buffer); i++) {
            var motion = motions.GetItem(layer.Buffer, i).GetPtr(layer.Buffer);
            Inside(motion);
            if (!motion->RotationCurve.IsValid()) continue;
            var keys = motion->RotationCurve.GetPtr(layer.Buffer)->Keys;
            if (keys.GetLength(layer.Buffer) > 0) Inside(keys.GetItemPtr(layer.Buffer, keys.GetLength(layer.Buffer) - 1));
        }
        Visit(scene.Bvh, 0, 0, null);
        if (!scene.Grass.IsValid) return;
        var chunks = (GrassChunkData.Unmanaged*)scene.Grass.GrassChunkData.StorageBuffer;
        var items = (GrassItemData.Unmanaged*)scene.Grass.Grasses.StorageBuffer;
        foreach (var tree in scene.Grass.BvhTreeData)
            Visit(tree, 0, 0, leaf => {
                Inside(chunks + leaf);
                if (chunks[leaf].GrassCount <= 0) return;
                Inside(items + chunks[leaf].GrassOffset);
                Inside(items + chunks[leaf].GrassOffset + chunks[leaf].GrassCount - 1);
            });

        void Visit(BvhTreeData tree, int node, int depth, Action<int>? leaf) {
            if (!tree.IsValid || tree.Node.Count <= 0) return;
            Assert.True(depth < 10, "walks in circles");
            var nodes = (BvhNodeData.Unmanaged*)tree.Node.StorageBuffer;
            Inside(nodes + node);
            if (nodes[node].DataIndex >= 0) leaf?.Invoke(nodes[node].DataIndex);
            if (nodes[node].LeftNode >= 0) Visit(tree, nodes[node].LeftNode, depth + 1, leaf);
            if (nodes[node].RightNode >= 0) Visit(tree, nodes[node].RightNode, depth + 1, leaf);
        }

        void Inside<T>(T* place) where T : unmanaged => Assert.True(place >= layer.Buffer && place + 1 <= end, $"a job reads {typeof(T)} outside");
    }

    [Fact]
    public void ALevelWithACircleIsRefused() {
        var tree = Tree();
        tree.Node![2].LeftNode = 0;
        using var file = DataFile.FromBytes(DataFileWriter.Write(new LevelStreamingData.Source { Bvh = [tree], Sectors = [new(), new()] }, new LevelStreamingData.Source { Bvh = [Tree()], Sectors = [new()] },
            new LevelStreamingData.Source { Bvh = [Tree()], Sectors = [new(), new() { SubsceneName = "yard" }] }));
        for (int i = 0; i < 2; i++) {                   // then a leaf without a sector
            using var damaged = file.GetDataLayer(i);
            Assert.Throws<FormatException>(() => damaged.OpenRoot<LevelStreamingData>());
            Assert.False(damaged.GetRootObject<LevelStreamingData>().IsValid);
        }
        using var good = file.GetDataLayer(2);
        var level = good.GetRootObject<LevelStreamingData>();
        Assert.Equal("yard", level.Sectors[level.Bvh[0].Node[2].DataIndex].SubsceneName);
        level.Reset();
        Assert.False(level.IsValid);
    }
}
