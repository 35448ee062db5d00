/*
 * Runs small compute shaders on the GPU and reads their buffers back, to check how programs take
 * values and how command lists keep them. A test parses GLSL text into a program, sets values and
 * buffers, dispatches a kernel and compares what Read returns. What counts is the value at the
 * moment of a dispatch, so setters come before it. Commands on CommandList.Now go without a Run
 * here, while a list that was taken is run by hand.
 */
using System.Runtime.InteropServices;
using Engine.Graphics;
using Engine.Maths;

namespace Engine.Tests;

public sealed class ComputeTests() : EngineTest(new AppOptions { Mode = AppMode.OffScreen, Width = 32, Height = 32 }) {
    static ComputeProgram Program(string text) => new(new ProgramSet(ShaderParser.Parse("test.glsl", text)));

    // Finish waits until the data has come, so Result can be used right after it. The cast is only
    // a view of the bytes; ToArray makes the copy that a caller may change.
    static T[] Read<T>(GpuBuffer buffer) where T : unmanaged {
        var read = buffer.ReadAsync();
        read.Finish();
        return MemoryMarshal.Cast<byte, T>(read.Result).ToArray();
    }

    [Fact]
    public void Every_kind_of_value_reaches_the_shader() {
        var program = Program("""
            uniform float _Float = 7;
            uniform vec3 _Vector;
            uniform int _Int;
            uniform bool _Bool;
            uniform vec2 _Pairs[3];
            uniform mat3 _Turn;
            uniform float _Floats[4];
            uniform colour _Colour;
            uniform mat4 _Matrix;
            uniform uvec2 _Whole = uvec2(3, 4);
            uniform Block { vec4 inBlock[2]; };
            buffer Result { float result[]; };
            #kernel Write 1
            void Write() {
                float all[] = float[](_Float, _Vector.z, _Int, _Bool ? 1 : 0, _Pairs[2].y, _Turn[1].z,
                    _Floats[3], _Colour.r, _Matrix[3].x, _Whole.y, inBlock[1].w);
                for (int i = 0; i < all.length(); i++) result[i] = all[i];
            }
            """);
        var result = new GpuBuffer(11, 4);
        var block = new GpuBuffer(600, 1);
        var matrix = Matrix4.Pose(new(5, 0, 0), System.Numerics.Quaternion.Identity, System.Numerics.Vector3.One);
        // Row 2 of column 1, which GLSL reads as _Turn[1].z. The 5 of the pose comes back as
        // _Matrix[3].x.
        matrix[2, 1] = 6;
        program.SetVector("_Vector", new(1, 2, 3, 4));
        // Values turn into the type that the shader declares: 2.9 arrives in the int as 2, and 5
        // in the bool as true.
        program.SetFloat("_Int", 2.9f);
        program.SetInt("_Bool", 5);
        program.SetVectors("_Pairs", [new(1, 1, 0, 0), new(2, 2, 0, 0), new(8, 9, 0, 0)]);
        program.SetMatrix("_Turn", matrix);
        program.SetFloats("_Floats", [1, 2, 3, 4]);
        program.SetFloats("_Floats", [0, 0]);               // the others stay
        program.SetColour("_Colour", new Colour(0.5f, 0, 0));
        program.SetMatrix("_Matrix", matrix);
        program.SetBuffer("Block", block, 256);
        program.SetBuffer("Result", result);
        // The block is bound from byte 256 on, so its data must go there too. The eighth float is
        // inBlock[1].w.
        CommandList.Now.Write(block, MemoryMarshal.AsBytes<float>([0, 0, 0, 0, 0, 0, 0, 11]).ToArray(), 256);
        CommandList.Now.Dispatch(program, program.FindKernel("Write"), 1);
        var read = Read<float>(result);
        // A colour reaches the shader as linear light, so 0.5 becomes about 0.214. It is checked
        // with a tolerance and then zeroed, so that the other ten can be compared exactly.
        Assert.Equal(0.2140f, read[7], 0.001f);
        read[7] = 0;
        Assert.Equal([7, 3, 2, 1, 9, 6, 4, 0, 5, 4, 11], read);
    }

    [Fact]
    public void Commands_keep_their_values_and_see_what_earlier_ones_wrote() {
        var program = Program("""
            uniform uint _Step;
            #keyword TWICE
            buffer Numbers { uint numbers[]; };
            #kernel Add 4 2
            void Add() {
                atomicAdd(numbers[0], _Step);
            #ifdef TWICE
                atomicAdd(numbers[0], _Step);
            #endif
            }
            """);
        Assert.Equal((0, -1, 4, 2, 1),
            (program.FindKernel("Add"), program.FindKernel("add"), program.GroupSize(0, 0), program.GroupSize(0, 1), program.GroupSize(0, 2)));
        var numbers = new GpuBuffer(8, 4);
        program.SetBuffer("Numbers", numbers);
        using var list = CommandList.Take("Sums");
        program.SetInt("_Step", 1);
        list.Dispatch(program, 0, 2);                       // 2 groups of 8
        program.SetInt("_Step", 100);
        program.SetKeyword("TWICE", true);
        list.Write<uint>(numbers, [1, 1, 1], 16);           // the groups of the next one
        list.Dispatch(program, 0, numbers, 16);
        list.Copy(numbers, 0, numbers, 4, 4);
        program.SetInt("_Step", 5000);
        list.Run();
        // First 2 groups x 8 x 1 = 16, then 1 group x 8 x 2 x 100 = 1600. The 5000 was set after
        // both were recorded and must not show. The copy puts the sum into the second number.
        Assert.Equal([1616u, 1616], Read<uint>(numbers)[..2]);
        // The buffer has 32 bytes, and 30 + 4 would reach beyond them.
        Assert.Throws<ArgumentException>(() => list.Copy(numbers, 0, numbers, 30, 4));
    }

    [Fact]
    public void More_constants_than_a_block_can_hold_work_too() {
        // 5000 vec4 are 80,000 bytes, more than the 65,536 that many drivers allow in a uniform
        // block. The shader reads the last one, which only arrives if nothing was cut off.
        var program = Program("""
            uniform vec4 _Many[5000];
            buffer Result { vec4 result; };
            #kernel Write 1
            void Write() { result = _Many[4999]; }
            """);
        var many = new System.Numerics.Vector4[5000];
        many[4999] = new(1, 2, 3, 4);
        var result = new GpuBuffer(1, 16);
        program.SetVectors("_Many", many);
        program.SetBuffer("Result", result);
        CommandList.Now.Dispatch(program, 0, 1);
        Assert.Equal([1f, 2, 3, 4], Read<float>(result));
    }
}
