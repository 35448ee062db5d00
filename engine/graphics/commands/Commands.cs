namespace Engine.Graphics;

internal enum CommandKind { Target, Viewport, Camera, Clear, Draw, Blit, CopyAll, CopyPart, CopyBuffer, WriteBuffer, Dispatch }

/// <summary>Target, viewport, camera and clearing.</summary>
internal struct TargetCommand {
    public RenderTexture? Colour, Depth;
    public int Mip;
    public RectInt Viewport;
    public Matrix4 View, Projection;
    public Colour? ClearColour;
    public bool ClearDepth;
}

internal struct CopyCommand {
    public Texture Source, Target;
    public RectInt Part;
    public int X, Y, SourceMip, SourceLayer, TargetMip, TargetLayer;
}

/// <summary>A copy between buffers, or one out of the memory of the list.</summary>
internal struct BufferCommand {
    public GpuBuffer? Source;
    public GpuBuffer Target;
    public int Offset, TargetOffset, Bytes;
}

/// <summary>A draw or a dispatch.</summary>
internal struct DrawCommand {
    public ShaderProgram? Program;
    public int Values;                                  // a place among the value sets of the list
    public Mesh? Mesh;
    public int Part, Count;
    public RenderState State;
    public DrawMask Mask;
    public bool Mirrored;
    public InstanceData? Data;                          // of renderers and batches
    public int Places;                                  // of the instances, in the memory of the list; -1: the shader places them
    public bool IsListed;                               // there are only their numbers: the places lie with the data
    public bool IsLikeLast;                             // only mesh and places differ from the command before
    public GpuBuffer? Arguments;
    public int ArgumentsOffset;
    public RenderTexture? Target;                       // of a blit
    public (int X, int Y, int Z) Groups;
}

/// <summary>All values of a shader as they were when a command was recorded.</summary>
internal struct ValueSet {
    public ShaderFile File;
    public ulong Keywords;
    public uint Buffer;                                 // where the constants stay; 0: they are in the memory of the list
    public int Constants;                               // from there on
    public int Objects;                                 // textures, images and buffers, in the order of the file
    public UInt128 Zeros;                               // constants and textures, where that saves work
}

internal struct BoundObject { public object? Object; public int Offset, Bytes; }
