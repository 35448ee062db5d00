/*
 * Checks that layers which pass validation can be read through raw pointers, as jobs do, without
 * leaving the buffer. Damage changes one number at a time in a stored scene, skeleton or clip and
 * hands the layer to the matching Walk, which follows offsets, lists and trees and passes the
 * places it reaches to Inside. The last tests build particular faults: grass layers that overlap,
 * a tree with a circle and a leaf without a sector.
 */
namespace Format.Tests;

public unsafe class JobCheckTests {
    /// <summary>
    /// The root has two leaves. The first leaves DataIndex at 0 and the second has 1, so whatever
    /// the tree serves needs two entries. Each call makes a new tree, which a test may then change.
    /// </summary>
    static BvhTreeData.Source Tree() => new() {
        Node = [
            new() { LeftNode = 1, RightNode = 2, DataIndex = -1 },
            new() { LeftNode = -1, RightNode = -1 },
            new() { LeftNode = -1, RightNode = -1, DataIndex = 1 }
        ]
    };

    /// <summary>
    /// The numbers fit together: two renderers for the two leaves of the scene's tree, and three
    /// grass items split into chunks of 2 from 0 and 1 from 2, one chunk for each leaf of the grass
    /// tree.
    /// </summary>
    static readonly byte[] scene = DataFileWriter.Write(new SubsceneData.Source {
        MeshRenderers = [new() { Materials = [new()] }, new()],
        SimpleMotions = [new() { RotationCurve = new() { Keys = [new(), new() { Time = 1 }] }, RenderIndices = [0] }],
        Bvh = Tree(),
        Grass = new() {
            GrassLayerData = [new() { GrassCount = 3 }], BvhTreeData = [Tree()],
            GrassChunkData = [new() { GrassCount = 2 }, new() { GrassOffset = 2, GrassCount = 1 }], Grasses = [new(), new(), new()]
        }
    });

    static readonly byte[] bones = DataFileWriter.Write(new Skeleton.Source {
        parentboneIDs = [-1, 0], BoneUpdateOrder = [0, 1], BoneNameOrder = [0, 1], bindPointIDs = [1],
        boneNames = ["hip", "knee"], bindPose = [new(), new()], initLocalMatrix = [new(), new()]
    });

    static readonly byte[] clip = DataFileWriter.Write(new AnimationClipInfo.Source {
        boneNames = ["hip", "knee"],
        curves = [
            new() { positionCurve = [new() { keys = [new(), new()] }] },
            new() { quaternionCurve = [new() { xyzw = 3, keys = [new()] }, new()] }
        ]
    });

    /// <summary>Whatever one damaged number does: either the layer is refused, or what jobs read stays inside and comes to an end.</summary>
    [Fact]
    public void Jobs_never_leave_a_damaged_layer() {
        Damage(scene, static layer => Walk(layer.OpenRoot<SubsceneData>(), layer.ByteBuffer!));
        Damage(bones, static layer => Walk(layer.OpenRoot<Skeleton>(), layer.ByteBuffer!));
        Damage(clip, static layer => Walk(layer.OpenRoot<AnimationClipInfo>(), layer.ByteBuffer!));
    }

    static void Damage(byte[] whole, Action<DataLayer> read) {
        int refused = 0, accepted = 0;
        // The first 16 bytes stay as they are. After them each number is replaced in a fresh copy
        // by small, huge and negative values, and by itself with one bit changed: 8 becomes 12,
        // which as an offset still points into the file, but at a neighbour.
        for (int at = 16; at < whole.Length; at += 4)
            foreach (int damage in new[] { -1, 1, 2, 3, 0x1000, int.MaxValue, int.MinValue, BitConverter.ToInt32(whole, at) ^ 4 }) {
                byte[] bytes = [.. whole];
                BitConverter.TryWriteBytes(bytes.AsSpan(at), damage);
                using var file = DataFile.FromBytes(bytes);
                using var layer = file.GetDataLayer(0);
                // A failed assertion inside read is not among the caught exceptions, so a pointer
                // outside the layer fails the test instead of counting as refused.
                try {
                    read(layer);
                    accepted++;
                } catch (Exception e) when (e is FormatException or IndexOutOfRangeException) { refused++; }
            }
        // Both outcomes have to occur often; if all layers were refused, the walks would prove
        // nothing.
        Assert.True(refused > 30 && accepted > 30);
    }

    static void Walk(Skeleton skeleton, IByteBuffer layer) {
        if (!skeleton.IsValid) return;
        var stored = skeleton.ToUnmanaged().GetPtr(layer.Buffer);
        // The names set the number of bones. The lists that are indexed by bone must reach at
        // least as far, and with no names there is nothing to read.
        int last = skeleton.boneNames.Count - 1;
        if (last < 0) return;
        Assert.All([skeleton.parentboneIDs.Count, skeleton.BoneUpdateOrder.Count, skeleton.bindPose.Count, skeleton.initLocalMatrix.Count],
            count => Assert.True(count > last));
        foreach (var numbers in new[] { stored->parentboneIDs, stored->BoneUpdateOrder })
            if (numbers.IsValid())
                Inside(layer, numbers.GetItemPtr(layer.Buffer, last));
        foreach (var matrices in new[] { stored->bindPose, stored->initLocalMatrix })
            if (matrices.IsValid())
                Inside(layer, matrices.GetItemPtr(layer.Buffer, last));
    }

    static void Walk(AnimationClipInfo clip, IByteBuffer layer) {
        if (!clip.IsValid) return;
        // A key takes 28 bytes, so with two keys the byte checked is number 55, the last of the
        // second key.
        foreach (var bone in clip.curves)
            foreach (var curves in new[] { bone.scaleCurve, bone.positionCurve, bone.quaternionCurve })
                foreach (var curve in curves) if (curve.keys.Count > 0) Inside(layer, curve.keys.StorageBuffer + curve.keys.Count * 28 - 1);
    }

    /// <summary>
    /// The whole value has to fit, not just its first byte: an int may start four bytes before the
    /// end, but not three. The pointer is only compared here, never followed.
    /// </summary>
    static void Inside<T>(IByteBuffer layer, T* place) where T : unmanaged =>
        Assert.True(place >= layer.Buffer && place + 1 <= layer.Buffer + layer.Length, $"a job reads {typeof(T)} outside");

    /// <summary>
    /// Two items from 0 and one from 2 fit side by side. Three from 0 and one from 0 overlap, and a
    /// count of -1 is refused too. An empty layer shares nothing, so it may start where the next
    /// one does.
    /// </summary>
    [Theory]
    [InlineData(0, 2, 2, 1, true), InlineData(0, 3, 0, 1, false), InlineData(0, 3, 3, -1, false), InlineData(0, 0, 0, 3, true)]
    public void Layers_of_grass_dont_share_instances(int first, int count, int second, int secondCount, bool isWell) {
        using var file = DataFile.FromBytes(DataFileWriter.Write(new SubsceneData.Source {
            Grass = new() {
                Grasses = [new(), new(), new()],
                GrassLayerData = [new() { GrassOffset = first, GrassCount = count }, new() { GrassOffset = second, GrassCount = secondCount }]
            }
        }));
        using var layer = file.GetDataLayer(0);
        Assert.Equal(isWell, layer.GetRootObject<SubsceneData>().IsValid);
    }

    static void Walk(SubsceneData scene, IByteBuffer layer) {
        if (!scene.IsValid) return;
        // The list holds offsets, not records, so each item takes a second step through GetPtr.
        var renderers = new UnmanagedArrayOffset<UnmanagedOffset<MeshRendererData.Unmanaged>>(scene.MeshRenderers.Offset);
        for (int i = 0; i < renderers.GetLength(layer.Buffer); i++) Inside(renderers.GetItem(layer.Buffer, i).GetPtr(layer.Buffer));
        Assert.All(scene.MeshRenderers, static renderer => Assert.True(renderer.Materials.Count >= 0));
        var motions = new UnmanagedArrayOffset<UnmanagedOffset<SimpleMotionData.Unmanaged>>(scene.SimpleMotions.Offset);
        for (int i = 0; i < motions.GetLength(layer.Buffer); i++) {
            var motion = motions.GetItem(layer.Buffer, i).GetPtr(layer.Buffer);
            Inside(motion);
            if (!motion->RotationCurve.IsValid()) continue;
            var keys = motion->RotationCurve.GetPtr(layer.Buffer)->Keys;
            if (keys.GetLength(layer.Buffer) > 0) Inside(keys.GetItemPtr(layer.Buffer, keys.GetLength(layer.Buffer) - 1));
        }
        foreach (var motion in scene.SimpleMotions)
            if (motion.RenderIndices.Count > 0)
                Inside((int*)motion.RenderIndices.StorageBuffer + motion.RenderIndices.Count - 1);
        Visit(scene.Bvh, 0, 0, null);
        if (!scene.Grass.IsValid) return;
        var chunks = (GrassChunkData.Unmanaged*)scene.Grass.GrassChunkData.StorageBuffer;
        var items = (GrassItemData.Unmanaged*)scene.Grass.Grasses.StorageBuffer;
        foreach (var tree in scene.Grass.BvhTreeData)
            Visit(tree, 0, 0, leaf => {
                // The chunk's own place is checked before its count and offset are read; the other
                // way round the test itself could read outside. An empty chunk has no first or
                // last item to check.
                Inside(chunks + leaf);
                if (chunks[leaf].GrassCount <= 0) return;
                Inside(items + chunks[leaf].GrassOffset);
                Inside(items + chunks[leaf].GrassOffset + chunks[leaf].GrassCount - 1);
            });

        // Without the limit on depth a circle would end in a stack overflow, which takes down the
        // whole test process instead of failing one test. A negative child means none, and a
        // negative DataIndex marks a node that is no leaf.
        void Visit(BvhTreeData tree, int node, int depth, Action<int>? leaf) {
            if (!tree.IsValid || tree.Node.Count <= 0) return;
            Assert.True(depth < 10, "walks in circles");
            var nodes = (BvhNodeData.Unmanaged*)tree.Node.StorageBuffer;
            Inside(nodes + node);
            if (nodes[node].DataIndex >= 0) leaf?.Invoke(nodes[node].DataIndex);
            if (nodes[node].LeftNode >= 0) Visit(tree, nodes[node].LeftNode, depth + 1, leaf);
            if (nodes[node].RightNode >= 0) Visit(tree, nodes[node].RightNode, depth + 1, leaf);
        }

        // This local function hides the method of the same name, which is why that one is called
        // through the class.
        void Inside<T>(T* place) where T : unmanaged => JobCheckTests.Inside(layer, place);
    }

    [Fact]
    public void A_level_with_a_circle_is_refused() {
        // Node 2 is a child of the root and now leads back to it: 0, 2, 0. In the second layer the
        // tree is whole, but leaf 2 asks for sector 1 where only sector 0 exists.
        var tree = Tree();
        tree.Node![2].LeftNode = 0;
        using var file = DataFile.FromBytes(DataFileWriter.Write(
            new LevelStreamingData.Source { Bvh = [tree], Sectors = [new(), new()] },
            new LevelStreamingData.Source { Bvh = [Tree()], Sectors = [new()] },
            new LevelStreamingData.Source { Bvh = [Tree()], Sectors = [new(), new() { SubsceneName = "yard" }] }));
        for (int i = 0; i < 2; i++) {                   // then a leaf without a sector
            using var damaged = file.GetDataLayer(i);
            // The two ways in differ: OpenRoot throws, while GetRootObject returns a record that
            // says it isn't valid.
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
