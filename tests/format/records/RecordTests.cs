/*
 * Writes records from their Source classes, reads them back and checks values, sizes and the
 * position of single fields. Open makes a one-layer file in memory for the tests that read. The
 * sizes are compared twice, once with fixed numbers and once with the Unmanaged structs, because
 * the same stored bytes are read both through the record classes and through pointers.
 */
using System.Numerics;
using System.Reflection;
using System.Runtime.CompilerServices;
using Engine.Maths;

namespace Format.Tests;

public class RecordTests {
    /// <summary>
    /// The file is disposed on return, while the layer has to stay readable. It belongs to the
    /// caller, who disposes it.
    /// </summary>
    static DataLayer Open(RecordSource root) {
        using var file = DataFile.FromBytes(DataFileWriter.Write(root));
        return file.GetDataLayer(0);
    }

    // The sizes that stored files have.
    [Theory]
    [InlineData("MeshRendererData", 108), InlineData("LODGroupData", 72), InlineData("SubsceneLightmapData", 8), InlineData("LODData", 12)]
    [InlineData("SimpleMotionData", 188), InlineData("KeyframeData", 16), InlineData("MotionEventData", 12)]
    [InlineData("MaterialData", 40), InlineData("TextureData", 16), InlineData("Texture2DData", 16)]
    [InlineData("MeshData", 12), InlineData("LightData", 92), InlineData("CameraData", 92)]
    [InlineData("SectorData", 16), InlineData("BvhNodeData", 36), InlineData("BvhTreeData", 4)]
    [InlineData("GrassLayerData", 20), InlineData("GrassChunkData", 8), InlineData("GrassItemData", 92)]
    [InlineData("GPUDrivenTerrainRenderData", 80), InlineData("GPUDrivenTerrainAssetData", 72)]
    [InlineData("GPUDrivenTerrainSetterData", 72), InlineData("TerrainData", 48)]
    [InlineData("CustomTMP_TMPFontAssetData", 4), InlineData("CustomTMP_TMPCharacterUnionData", 8)]
    [InlineData("BoneAnimationCurve", 12), InlineData("AnimationCurveInfo", 16), InlineData("KeyframeInfo", 28)]
    public void Sizes_are_those_of_stored_files(string record, int size) {
        // The type is looked up by its name, so the names in the table must match the classes
        // exactly.
        var info = typeof(DataFile).Assembly.GetType($"Format.{record}_TypeInfo")!;
        Assert.Equal(size, info.GetProperty("Size")!.GetValue(Activator.CreateInstance(info)));
    }

    [Fact]
    public void Jobs_see_the_stored_bytes() {
        var sizeOf = typeof(Unsafe).GetMethod(nameof(Unsafe.SizeOf))!;
        var layouts = typeof(DataFile).Assembly.GetTypes().Where(type => type.Name == "Unmanaged").ToList();
        // Guards the search by name: if it found nothing, the loop would pass without checking
        // anything. Whoever adds or removes an Unmanaged struct has to change the number.
        Assert.Equal(17, layouts.Count);
        foreach (var layout in layouts) {
            var source = (RecordSource)Activator.CreateInstance(layout.DeclaringType!.GetNestedType("Source", BindingFlags.Public)!)!;
            // The name is part of both tuples only so that a failure tells which record it is.
            Assert.Equal((layout.DeclaringType.Name, source.StoredSize),
                (layout.DeclaringType.Name, (int)sizeOf.MakeGenericMethod(layout).Invoke(null, null)!));
        }
    }

    [Fact]
    public unsafe void FieldsLieWhereReadersLook() {
        using var layer = Open(new SubsceneData.Source {
            MeshRenderers = [new() { Key = "door", Position = new(1, 2, 3), Scale = Vector3.One, ReceiveShadows = true, Layer = 9, Quality = 4 }]
        });
        var renderer = layer.GetRootObject<SubsceneData>().MeshRenderers[0];
        byte* stored = renderer.Offset.Ptr;
        // The 2 is Position.Y at byte 12, so the position starts at 8. Below, Quality at 104 takes
        // the last four of the 108 bytes.
        Assert.Equal((2f, 1f, 1f), (*(float*)(stored + 12), *(float*)(stored + 32), *(float*)(stored + 36)));
        Assert.Equal((1, 9, 4), (stored[72], *(int*)(stored + 76), *(int*)(stored + 104)));
        stored[73] = 2;                                 // any bit means true
        // These bytes lie just before Layer at 76. Even when they are full, Layer has to read 9
        // through the struct, so it must begin at the same byte there.
        stored[74] = stored[75] = 0xFF;
        Assert.True(renderer.AllowOcclusionWhenDynamic);
        Assert.Equal(9, ((MeshRendererData.Unmanaged*)stored)->Layer);
    }

    [Fact]
    public void A_written_subscene_reads_the_same() {
        var material = new MaterialData.Source {
            ShaderName = "lit", Keywords = ["FOG"],
            FloatProperties = new() { ["_Gloss"] = 0.5f, ["_Cut"] = 2 }, VectorProperties = new() { ["_Cut"] = Vector4.One },
            TextureProperties = new() { ["_Main"] = new() { TextureIndex = 3 } }
        };
        var house = new MeshRendererData.Source { Key = "house", MeshData = new() { MeshIndex = 1 }, Materials = [material, material] };
        using var layer = Open(new SubsceneData.Source {
            MeshRenderers = [house, new() { Key = "sign", Parent = house }],
            LODGroups = [new() { LODInfos = [new() { NumRenderers = 2 }, new() { RendererOffset = 2 }], RenderIndices = [0, 1] }]
        });
        var scene = layer.GetRootObject<SubsceneData>();
        Assert.Equal(["house", "sign"], scene.MeshRenderers.Select(renderer => (string)renderer.Key));
        Assert.Equal("house", scene.MeshRenderers[1].Parent.Key);
        // A record that was never set comes back as an object that isn't valid, not as null.
        Assert.False(scene.MeshRenderers[0].Parent.IsValid);
        Assert.False(scene.Grass.IsValid);
        Assert.Equal(2, scene.LODGroups[0].LODInfos[1].RendererOffset);
        var materials = scene.MeshRenderers[0].Materials;
        Assert.Equal(materials[0].Offset, materials[1].Offset);         // shared, not copied
        var read = materials[0];
        // Sorted first, so that the test doesn't depend on the order in which the entries are
        // stored.
        Assert.Equal([("_Cut", 2f), ("_Gloss", 0.5f)], read.FloatProperties.Select(entry => ((string)entry.Key, entry.Value)).Order());
        Assert.Equal(3, read.TextureProperties.Single().Value.TextureIndex);
        Assert.Equal(0, read.TextureScales.Count);
        Assert.Equal("FOG", read.Keywords.Single());
        // _Cut is a key in both tables, so the name read from one can be used to search the other.
        var name = read.VectorProperties.Single().Key;
        Assert.True(read.FloatProperties.TryGetValue(name, out float cut));     // a name of the same layer is found
        Assert.Equal(2, cut);

        string text = scene.MeshRenderers[1].ToString();
        Assert.StartsWith($"\tOffset -- {scene.MeshRenderers[1].Offset.Value}, Length -- ", text);
        // The parent appears as SceneObjectData, although it was written from a MeshRendererData.
        Assert.Contains("\n\tParent -- SceneObjectData:\n\t\t\tOffset -- ", text);
        Assert.Contains("\n\tKey -- StringOffset:\n\t\tsign\n", text);
        Assert.Contains("\n\tPosition -- System.Numerics.Vector3:\n\t\t(0.000000, 0.000000, 0.000000)\n", text);
        Assert.DoesNotContain("MeshData -- MeshData", text);
    }

    [Fact]
    public void Blocks_inside_a_record_are_read_in_place() {
        // The outer blocks are filled without new, as the source already holds them;
        // terrainMaterial is a record of its own and has to be created.
        using var layer = Open(new GPUDrivenTerrainData.Source {
            terrainRenderData = { evaluateNodeMode = EvaluateNodeMode.ScreenPercentage, localToWorldTransform = Matrix4.Identity },
            terrainAssetData = { terrainName = "hills", terrainMaterial = new() { MaterialID = 8 } },
            terrainSetterData = { enableMSEArray = true, color = [new Colour(1, 2, 3, 4)], useOpacityAsDensityParam = [6] }
        });
        var terrain = layer.GetRootObject<GPUDrivenTerrainData>();
        // C3.W is the last 1 of the identity matrix, so reading the matrix from a wrong place
        // would show.
        Assert.Equal((EvaluateNodeMode.ScreenPercentage, 1f),
            (terrain.terrainRenderData.evaluateNodeMode, terrain.terrainRenderData.localToWorldTransform.C3.W));
        Assert.Equal(("hills", 8, false),
            (terrain.terrainAssetData.terrainName, terrain.terrainAssetData.terrainMaterial.MaterialID, terrain.terrainAssetData.terrainLightmap.IsValid));
        var layers = terrain.terrainSetterData;
        Assert.Equal((false, true, new Colour(1, 2, 3, 4), 6f),
            (layers.enableNormalArray, layers.enableMSEArray, layers.color[0], layers.useOpacityAsDensityParam[0]));
        Assert.Empty(layers.metallic);
        Assert.DoesNotContain("terrainLightmap --", terrain.ToString());
    }

    /// <summary>
    /// Before the first key and after the last the curve keeps their values, 5 and 20. Between keys
    /// the results are those of a cubic Hermite curve. At 0.25, halfway from 5 to 10, the mean is
    /// 7.5; the first key has no slope, and the slope of 15 into the second takes away 15 * 0.5 / 8
    /// = 0.9375, which leaves 6.5625. At 0.75 both slopes are 20 and cancel out, which leaves the
    /// mean, 15.
    /// </summary>
    [Theory]
    [InlineData(-1, 5), InlineData(0.5f, 10), InlineData(0.25f, 6.5625f), InlineData(0.75f, 15), InlineData(1, 20), InlineData(9, 20)]
    public unsafe void CurvesAreSmoothBetweenKeys(float time, float value) {
        using var layer = Open(new SimpleMotionData.Source {
            RotationCurve = new() {
                Keys = [
                    new() { Value = 5 },
                    new() { Time = 0.5f, Value = 10, InTangent = 15, OutTangent = 20 },
                    new() { Time = 1, Value = 20, InTangent = 20 }
                ]
            }
        });
        var curve = new UnmanagedOffset<AnimationCurveData.Unmanaged>(layer.GetRootObject<SimpleMotionData>().RotationCurve.Offset);
        Assert.Equal(value, AnimationCurveData.Evaluate(curve, layer.ByteBuffer!.Buffer, time), 0.0001f);
        // An offset that leads nowhere is no error: a missing curve gives 0.
        Assert.Equal(0, AnimationCurveData.Evaluate(default, layer.ByteBuffer.Buffer, time));
    }
}
