/*
 * Holds the stored format to places and bytes written down by hand, from three sides. The first
 * test walks a table of records and their members, fills a buffer so that each int tells its own
 * place, and reads every member by reflection through View, while PlaceOf turns what was read back
 * into a place. The second reads a font out of a hand-made int array through DataFile, and the
 * third compares what DataFileWriter gives with a hand-made list. Places within a layer count from
 * the start of that layer, not of the file.
 */
using System.Reflection;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Format.Tests;

/// <summary>What stored files hold, byte for byte, written down by hand: a reader and a writer that were wrong in the same way would agree.</summary>
public unsafe class StoredPlacesTests {
    /// <summary>
    /// Position and scale take 12 bytes each and the rotation 16, so this head ends at 36 + 12 =
    /// 48, where the records that go on after it have their first member.
    /// </summary>
    const string Head = "Parent 0 Key 4 Position 8 Rotation 20 Scale 36 ";

    /// <summary>
    /// An entry is the name of a record and then pairs of a member's name and its byte place from
    /// the start of the record. The names are looked up by reflection, so renaming a record or
    /// member in the code without doing so here breaks the test.
    /// </summary>
    const string Places = $"""
        SubsceneData AssetQualityMask 0 NumLightmapSet 4 LightmapSets 8 AssetNames 12 LightmapScaleOffset 16 SHCoefficients 20 MeshRenderers 24
            Terrains 28 Lights 32 Cameras 36 Bvh 40 LODGroups 44 Grass 48 SimpleMotions 52
        SceneObjectData {Head}
        MeshRendererData {Head} MeshData 48 Materials 52 ReceiveGI 56 ShadowCastingMode 60 LightProbeUsage 64 ReflectionProbeUsage 68
            ReceiveShadows 72 AllowOcclusionWhenDynamic 73 Layer 76 RenderingLayerMask 80 SubsceneLightmapID 84 InstanceGroupID 88 LightmapSTIndex 92
            SHCoefficientsIndex 96 SimpleMotionID 100 Quality 104
        LODGroupData {Head} LocalReferencePoint 48 Size 60 LODInfos 64 RenderIndices 68
        LODData ScreenRelativeTransitionHeight 0 RendererOffset 4 NumRenderers 8
        SubsceneLightmapData LightMaps 0 ShadowMaps 4
        SimpleMotionData {Head} LocalToWorldMatrix 48 OriRot 112 EnableRotation 128 RotationDuration 132 RotationAxis 136 RotationCurve 140
            RotationEvents 144 OriPos 148 EnableMotion 160 MotionDuration 164 MotionCurveX 168 MotionCurveY 172 MotionCurveZ 176 MotionEvents 180
            RenderIndices 184
        AnimationCurveData Keys 0
        KeyframeData Time 0 Value 4 InTangent 8 OutTangent 12
        MotionEventData ObjectKey 0 Time 4 EventType 8
        MaterialData MaterialID 0 ShaderName 4 ShaderAssetIndex 8 RenderQueue 12 VectorProperties 16 FloatProperties 20 TextureProperties 24
            TextureScales 28 TextureOffsets 32 Keywords 36
        TextureData ClassId 0 TextureIndex 4 Path 8 Name 12
        Texture2DData ClassId 0 TextureIndex 4 Path 8 Name 12
        MeshData MeshIndex 0 Path 4 Name 8
        LightData {Head} Type 48 Color 52 LightmapBakeType 68 Intensity 72 BounceIntensity 76 SpotAngle 80 InnerSpotAngle 84 Shadows 88
        CameraData {Head} NearClipPlane 48 FarClipPlane 52 FieldOfView 56 AllowHDR 60 AllowMSAA 61 AllowDynamicResolution 62 Depth 64 Aspect 68
            CameraType 72 BackgroundColor 76
        LevelStreamingData Bvh 0 Sectors 4 LightmapCount 8 InstanceLightmaps 12 InstanceShadowmasks 16 GrassStreamingConfigData 20 TerrainNames 24 Qualities 28
        SectorData SubsceneName 0 PrefabNames 4 DataFileName 8 DataLayerIndex 12
        BvhTreeData Node 0
        BvhNodeData Center 0 Extents 12 LeftNode 24 RightNode 28 DataIndex 32
        GrassData GrassLayerData 0 BvhTreeData 4 GrassChunkData 8 Grasses 12
        GrassLayerData MeshDataIndex 0 MaterialDataIndex 4 FirstLeafNodeIndex 8 GrassOffset 12 GrassCount 16
        GrassChunkData GrassOffset 0 GrassCount 4
        GrassItemData Matrix 0 Color 64 Normal 80
        GrassStreamingConfigData terrainPos 0 terrainDataXZ 12 GrassDataCount 20 MeshDatas 24 MaterialDatas 28
        GPUDrivenTerrainData terrainRenderData 0 terrainAssetData 80 terrainSetterData 152
        GPUDrivenTerrainRenderData boundsHeightRedundance 0 evaluateNodeMode 4 distanceEvaluation 8 screenPercentage 12 localToWorldTransform 16
        GPUDrivenTerrainAssetData terrainName 0 maxLOD 4 terrainSize 8 patchQuadNum 20 nodePatchNum 24 heightmapPixelError 28 quadAccuracy 32
            terrainMaterial 36 bakedTerrainMaterial 40 minMaxHeightMipmap 44 terrainLightmap 48 terrainLightmapST 52 terrainShadowSDF 68
        GPUDrivenTerrainSetterData enableColorArray 0 enableNormalArray 1 enableMSEArray 2 sourceTextures 4 sourceNormalTextures 8
            sourceMseTextures 12 atlasMipCount 16 atlasMipmaps 20 uvScale 24 metallic 28 smoothness 32 heightWeight 36 normalPower 40 specular 44
            hasMask 48 heightAOStart 52 heightAOEnd 56 color 60 normalScale 64 useOpacityAsDensityParam 68
        TerrainData {Head}
        CustomTMP_CoreManifest fontAssets 0
        CustomTMP_TMPFontAssetData glyphTable 0
        CustomTMP_TMPCharacterUnionData characterData 0 glyphData 4
        CustomTMP_TMPCharacterData scale 0
        CustomTMP_TMPGlyphData index 0 metrics 4 glyphRect 8 scale 12
        CustomTMP_GlyphMertircsData width 0 height 4 horizontalBearingX 8 horizontalBearingY 12 horizontalAdvance 16
        CustomTMP_GlyphRectData x 0 y 4 width 8 height 12
        Skeleton parentboneIDs 0 bindPose 4 boneNames 8 bindPointIDs 12 BoneNameOrder 16 BoneUpdateOrder 20 initLocalMatrix 24
        AnimationClipInfo boneNames 0 curves 4 time 8 clipName 12 useScale 16
        BoneAnimationCurve scaleCurve 0 positionCurve 4 quaternionCurve 8
        AnimationCurveInfo xyzw 0 keys 4 preWrapMode 8 postWrapMod 12
        KeyframeInfo time 0 value 4 inTangent 8 outTangent 12 inWeight 16 outWeight 20 weightedMode 24
        """;

    /// <summary>
    /// The buffer is filled anew for each member, because the steps for truths clear it. The names
    /// of record and member are compared along with the place only so that a failure says which one
    /// it was.
    /// </summary>
    [Fact]
    public void Fields_lie_where_stored_files_have_them() {
        // The record stands 8 bytes in, so no member is expected to read 0, and one that was left
        // at its default can't pass for right.
        const int start = 8;
        // The furthest place in the table is 8 + 152 + 68 = 228, at the end of the setter block
        // inside GPUDrivenTerrainData, so 400 bytes leave room. A longer record would need more.
        using var buffer = UnmanagedBuffer.FromBytes(new byte[400]);
        var numbers = new Span<int>(buffer.Buffer, buffer.Length / 4);
        foreach (string line in Places.Replace("\n    ", " ").Split('\n')) {                // what stands further in goes on with the line before
            string[] words = line.Split((char[])[' ', '\r'], StringSplitOptions.RemoveEmptyEntries);
            var record = typeof(DataFile).Assembly.GetType("Format." + words[0])!;
            for (int i = 1; i < words.Length; i += 2) {
                int place = start + int.Parse(words[i + 1]);
                for (int n = 0; n < numbers.Length; n++) numbers[n] = n * 4;            // each says where it stands
                // Materials of MeshRendererData is listed at 52, so it stands at 60, and the int
                // there holds 60: the reference read from it must lead to 60. A truth can't tell a
                // place, so it is compared with itself here and is left to the steps below.
                Assert.Equal((words[0], words[i], place & ~3), (words[0], words[i], Read() is var found && found is bool ? place & ~3 : PlaceOf(found)));
                if (found is not bool) continue;
                numbers.Clear();
                Assert.False((bool)Read());
                // With zeros all around, only this byte can make the member true, which tells
                // neighbours such as AllowHDR at 60 and AllowMSAA at 61 apart. The 4 shows that a
                // byte other than 1 counts as true as well.
                buffer.Buffer[place] = 4;
                Assert.True((bool)Read(), words[i]);

                // Makes a new view on each call, so nothing a view may have kept hides a change of
                // the buffer between two calls. A member is sought as a property first and then as
                // a field, since the records may have either.
                object Read() {
                    object read = View(record, new Offset(buffer.Buffer, buffer.Length, start));
                    object value = record.GetProperty(words[i])?.GetValue(read) ?? record.GetField(words[i])!.GetValue(read)!;
                    // A record with a nested Unmanaged layout has a second way to the same bytes,
                    // straight into a struct, and both must agree. Truths are compared by their
                    // text, which works even if the layout has a type of its own for them.
                    if (record.GetNestedType("Unmanaged") is { } layout) {
                        object stored = layout.GetField(words[i])!.GetValue(bytes.MakeGenericMethod(layout).Invoke(null, [(nint)(buffer.Buffer + start)]))!;
                        Assert.True(value is bool ? value.ToString() == stored.ToString() : PlaceOf(value) == PlaceOf(stored),
                            $"jobs read {words[0]}.{words[i]} elsewhere");
                    }
                    return value;
                }
            }
        }
    }

    /// <summary>
    /// The layout type is only known at run time, so Read closes this method over it by reflection.
    /// The place goes in as nint because a pointer can't be put in an array of objects.
    /// </summary>
    static readonly MethodInfo bytes = typeof(StoredPlacesTests).GetMethod(nameof(Bytes), BindingFlags.NonPublic | BindingFlags.Static)!;
    /// <summary>
    /// Copies as many bytes as T has, without looking where the buffer ends, so the caller must
    /// leave room for the whole struct.
    /// </summary>
    static T Bytes<T>(nint place) where T : unmanaged => Unsafe.ReadUnaligned<T>((void*)place);

    /// <summary>
    /// Gives the record that stands at a place, not one that a reference at that place leads to.
    /// Types with a ReadAsFieldImpl are read through it; the others are created empty and then
    /// pointed at the place.
    /// </summary>
    static object View(Type record, Offset at) {
        if (record.Assembly.GetType(record.FullName + "_TypeInfo")?.GetMethod("ReadAsFieldImpl") is { } read) return read.Invoke(null, [at])!;
        // Stays boxed, since for a struct InitBufferDirect must change this very box and not a
        // copy of it.
        var view = (object)Activator.CreateInstance(record)!;
        record.GetMethod("InitBufferDirect")!.Invoke(view, [at]);
        return view;
    }

    /// <summary>
    /// Turns a value back into the number it was read from. Floats go by their bits, as the bits of
    /// 60 make a tiny fraction and not 60f. What is neither number nor Offset is opened at its
    /// first field until one turns up, so a vector ends at its first component. The setter block
    /// begins with truths and needs its own arm ahead of the last: in GPUDrivenTerrainData its
    /// sourceTextures read 164, and 164 - 4 = 160 = 8 + 152.
    /// </summary>
    static int PlaceOf(object value) => value switch {
        int number => number,
        uint number => (int)number,
        float number => BitConverter.SingleToInt32Bits(number),
        Enum kind => Convert.ToInt32(kind),
        Offset offset => offset.Value,
        GPUDrivenTerrainSetterData block => PlaceOf(block.sourceTextures) - 4,      // behind three truths
        _ => PlaceOf(value.GetType().GetFields(BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic)[0].GetValue(value)!)
    };

    // One font with "A" and "B", which share all but the record of the character itself.
    static readonly int[] file = [
        0x004D5856, 1,          // "VXM", layers
        16, 136,                // the layer: place, length
        0, 8,                   // its head: nothing, the root
        12,                     //   8 manifest: fonts
        1, 0, 24,               //  12 fonts: count, nothing, the first
        28,                     //  24 font: characters
        2, 44, 'A', 'B',        //  28 characters: count, place of the values, keys
        52, 128,                //  44 values
        60, 64,                 //  52 "A": character, glyph
        0x3F800000,             //  60 character: scale 1
        7, 80, 100, 0x40000000, //  64 glyph: index, metrics, rectangle, scale 2
        0x41200000, 0x41300000, 0x41400000, 0x41500000, 0x41600000,     // 80 metrics: 10 to 14
        1, 2, 3, 4,             // 100 rectangle
        0, 0, 0,
        60, 64                  // 128 "B"
    ];

    /// <summary>
    /// Follows the hand-made places down to the single numbers. 'B' is the second key, so its value
    /// is the second one, at 48, which holds 128; the record there leads to the same character at
    /// 60 and glyph at 64 as that of 'A', so both must give equal results.
    /// </summary>
    [Fact]
    public void A_file_by_hand_is_read() {
        // The ints become bytes in the order of this machine, which must be little-endian for the
        // first to spell the mark. The class name is needed because the local variable hides the
        // field.
        using var file = DataFile.FromBytes(MemoryMarshal.AsBytes<int>(StoredPlacesTests.file).ToArray());
        using var layer = file.GetDataLayer(0);
        // The root at 8 leads to the array at 12, its first element to the font at 24, and that to
        // the map at 28.
        var characters = layer.GetRootObject<CustomTMP_CoreManifest>().fontAssets[0].glyphTable;
        Assert.False(characters.TryGetValue('C', out _));
        foreach (uint character in "AB") {
            Assert.True(characters.TryGetValue(character, out var found));
            var (metrics, area) = (found.glyphData.metrics, found.glyphData.glyphRect);
            Assert.Equal((1f, 7u, 2f), (found.characterData.scale, found.glyphData.index, found.glyphData.scale));
            Assert.Equal((10f, 11f, 12f, 13f, 14f),
                (metrics.width, metrics.height, metrics.horizontalBearingX, metrics.horizontalBearingY, metrics.horizontalAdvance));
            Assert.Equal((1, 2, 3, 4), (area.x, area.y, area.width, area.height));
        }
    }

    /// <summary>
    /// Holds the writer to its layout as well as to its values: members that were not set become 0,
    /// and a text used twice is stored once. "ab" is shader name and keyword, both 48, and "x" is
    /// key and keyword, both 64.
    /// </summary>
    [Fact]
    public void A_written_file_is_the_same_byte_for_byte() {
        var written = DataFileWriter.Write(new MaterialData.Source {
            ShaderName = "ab", RenderQueue = 9, FloatProperties = new() { ["x"] = 1 }, Keywords = ["ab", "x"]
        });
        // A text is its length in bytes and then its units, filled up with zeros to a whole int,
        // so "x" has length 2 but takes 4 bytes. Maps that were not set are still written, as
        // count 0 and a place for values just behind: the one at 56 says 64.
        Assert.Equal([
            0x004D5856, 1, 16, 128,
            0, 8,
            0, 48, 0, 9,                // material: id, shader's name and place, queue
            56, 72, 88, 96, 104, 112,   //  24 its maps and keywords
            4, 'a' | 'b' << 16,         //  48 "ab"
            0, 64,                      //  56 no vectors
            2, 'x',                     //  64 "x"
            1, 84, 64, 0x3F800000,      //  72 one number
            0, 96, 0, 104, 0, 112,      //  88 no textures, scales, offsets
            2, 0, 48, 64                // 112 keywords
        ], MemoryMarshal.Cast<byte, int>(written).ToArray());
    }
}
