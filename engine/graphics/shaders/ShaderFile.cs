using System.Text.RegularExpressions;
using Silk.NET.OpenGL;

namespace Engine.Graphics;

/// <summary>A shader file or compute program after reading: its values and its text in pieces, ready to become GLSL.</summary>
internal sealed partial class ShaderFile {
    /// <summary>First binding numbers for what files declare; the lower ones belong to the engine.</summary>
    public const int FirstTexture = 8, FirstBuffer = 3, FirstConstantBuffer = 4;

    /// <summary>Keywords that every shader knows without a line: the engine sets them.</summary>
    public static readonly string[] EngineKeywords = [
        "SKINNED",
        "engine_CLIPPED",
        "engine_LISTED",
        "engine_VALUES",
        "LIGHTMAP",
        "engine_ONEBONE",
        "engine_PROBES",
    ];

    /// <summary>
    /// The bits of the others: the draw has a clip area, its places lie with its data, its data have instance values,
    /// its light lies in a lightmap, and light from probes.
    /// </summary>
    public const ulong Clipped = 2, Listed = 4, HasValues = 8, Lightmapped = 16, HasProbes = 64;

    public string Name = "";
    public string Path = "";
    public bool Writes;                                 // into images or buffers, so later commands must wait
    public int Queue = 2000;
    public readonly List<string> Files = [];            // a number in a #line of the GLSL text is a place in this list
    public readonly List<string> Keywords = [.. EngineKeywords];
    public readonly List<ShaderValue> Values = [];
    public readonly List<ShaderPass> Passes = [];
    /// <summary>Of the looks that materials have given it.</summary>
    public readonly List<Look.Form> Forms = [];
    /// <summary>Memory of looks that have ended, for the next ones: a sky that changes all the time needs new ones all the time.</summary>
    public readonly Stack<(byte[] Constants, BoundObject[] Objects)> LeftByLooks = [];
    public readonly List<ShaderKernel> Kernels = [];
    public EngineText Engine = null!;                   // what every shader can use
    public string Common = "";                          // what stands before the first pass
    public string Extensions = "";                      // must come first in GLSL
    public int ConstantBytes, InstanceCount;

    /// <summary>Those of the values that are bound one by one: textures, images and buffers.</summary>
    public ShaderValue[] BoundValues => bound ??= [.. Values.Where(static v => v.Use >= ValueUse.Texture)];
    ShaderValue[]? bound;

    /// <summary>The buffers that draws read as textures, by binding.</summary>
    public Dictionary<int, SizedInternalFormat> Texels =>
        texels ??= BufferTexels.FormatsIn(Engine.Whole + Common + string.Concat(Passes.Select(static p => p.Common + p.Vertex + p.Fragment)));
    Dictionary<int, SizedInternalFormat>? texels;

    /// <summary>Its constants that are no arrays.</summary>
    public ShaderValue[] SingleConstants => single ??= [.. Values.Where(static v => v is { Use: ValueUse.Constant, Length: 0, Numbers.Columns: 1 })];
    ShaderValue[]? single;

    /// <summary>A bit for each tag of its passes. Two tags may have the same one, so a pass with the tag needn't be there.</summary>
    public ulong TagBits {
        get {
            if (tagBits == 0) foreach (var pass in Passes) tagBits |= BitOf(pass.Tag);
            return tagBits;
        }
    }
    ulong tagBits;

    /// <summary>The bit of a tag.</summary>
    public static ulong BitOf(string tag) {
        int hash = 0;
        foreach (char c in tag) hash = hash * 31 + c;
        return 1ul << (hash & 63);
    }

    /// <summary>It has a pass for shadows.</summary>
    public bool CastsShadows => casts ??= Passes.Exists(static p => p.Tag == "Shadow");
    bool? casts;

    /// <summary>Its shadow is that of the mesh as it stands: then the shader "Shadow" draws it, together with all others like that.</summary>
    public bool CastsPlainly => castsPlainly ??= Passes.FindAll(static p => p.Tag == "Shadow") is [{ IsPlain: true }] && !OtherPlace.IsMatch(Common);
    bool? castsPlainly;

    // What bends in the wind may do so wherever the words of a plain pass stand.
    [GeneratedRegex(@"#\s*define\s+(toWorld|toClip|vertexPosition|gl_Position)\b")]
    private static partial Regex OtherPlace { get; }

    public bool IsError => Name == "Error";

    public ShaderValue? Find(int id) {
        if (placed != Values.Count) PlaceValues();
        int place = places[id & places.Length - 1];
        if (place == 0) return null;
        for (int i = place - 1; i < placed; i++) if (Values[i].Id == id) return Values[i];
        return null;
    }

    // By the last bits of their numbers: where the first of those values stands, counted from 1. Most names that are asked for belong to others.
    readonly byte[] places = new byte[256];
    int placed;

    void PlaceValues() {
        Array.Clear(places);
        placed = Values.Count;
        for (int i = placed - 1; i >= 0; i--) places[Values[i].Id & places.Length - 1] = (byte)Math.Min(i + 1, 255);
    }

    /// <summary>Things that are drawn together may differ in this value: nothing but the shader's text reads it.</summary>
    public bool IsFree(int id) {
        if (Find(id) is not { MayDiffer: true }) return false;
        if (stateNames == null) {
            stateNames = [];
            foreach (var pass in Passes) pass.State.AddNames(stateNames);
        }
        return !stateNames.Contains(id);
    }
    List<int>? stateNames;

    /// <summary>The bits of the keywords that are on for every shader.</summary>
    public ulong GlobalKeywords {
        get {
            var global = (GlobalValues)ShaderValues.Global;
            if (globalVersion != global.KeywordVersion) (globalKeywords, globalVersion) = (KeywordBits(global.KeywordList), global.KeywordVersion);
            return globalKeywords;
        }
    }
    ulong globalKeywords;
    long globalVersion = -1;

    /// <summary>Those that one of its passes is drawn with: a thing on its own casts its shadow without stored light.</summary>
    public ulong KeywordsOf(int pass, ulong keywords) =>
        (keywords & Listed) == 0 && pass < Passes.Count && Passes[pass].Tag == "Shadow" ? keywords & ~Lightmapped : keywords;

    /// <summary>The bits of those keywords that this shader knows.</summary>
    public ulong KeywordBits(List<string> keywords) {
        ulong bits = 0;
        foreach (var k in keywords) if (Keywords.IndexOf(k) is >= 0 and var at) bits |= 1ul << at;
        return bits;
    }
}

internal sealed class ShaderPass {
    public string Name = "", Tag = "";
    public string Common = "";                          // stands before its first stage and belongs to both
    public string? Vertex, Fragment;
    public bool OwnsResult;                             // declares its result itself, so there is no "pixel"
    public PassState State = new();

    /// <summary>It draws the mesh as it stands, into the depth alone.</summary>
    public bool IsPlain => Fragment == null && Vertex != null
        && Bare(Common).Length == 0 && Bare(Vertex) == "voidmain(){gl_Position=toClip(toWorld(vertexPosition));}"
        && State is { Cull: null, DepthTest: null, DepthWrite: null };

    // Without blanks, and lines that only tell where the text comes from.
    static string Bare(string text) => string.Concat(text.Split('\n')
        .Where(static l => !l.StartsWith("#line ", StringComparison.Ordinal))
        .SelectMany(static l => l)
        .Where(static c => !char.IsWhiteSpace(c)));
}

internal sealed record ShaderKernel(string Name, int X, int Y, int Z);
