/*
 * Keeps a copy of what is bound and set in one OpenGL connection, and passes a call on when the
 * wanted value differs from the copy. The Use methods compare, remember and then set, so OpenGL
 * calls that bypass them make the copy wrong until the matching Forget method is called. SetOnce
 * puts a connection into the state that the fields start from. UseState turns a render state and a
 * mask into culling, depth, blend and stencil settings, and OpenMasks opens the write masks for a
 * clear and makes the next UseState set them again.
 */
using Silk.NET.OpenGL;

namespace Engine.Graphics;

/// <summary>What is set in a connection to OpenGL at the moment, so that nothing is set twice.</summary>
internal unsafe class GlState {
    /// <summary>
    /// Units and bindings index the arrays directly, so a unit of 64 or a binding of 32 throws.
    /// </summary>
    const int MaxTextures = 64, MaxBuffers = 32;

    public GL Gl { get; private protected init; } = null!;

    uint vertexArray;
    RenderState state;
    /// <summary>
    /// While stateKnown is false, state and mask say nothing about OpenGL. The other two are
    /// compared on their own, whatever stateKnown says.
    /// </summary>
    bool stateKnown, mirrored, clipped;
    DrawMask mask;
    (int X, int Y, int Width, int Height) viewport;
    /// <summary>
    /// 0 is a unit without a texture, ~0u one whose content is unknown.
    /// </summary>
    readonly uint[] textures = new uint[MaxTextures];
    readonly (uint Buffer, int Offset, int Bytes)[] constants = new (uint, int, int)[MaxBuffers], storage = new (uint, int, int)[MaxBuffers];
    EvenFilters? filters;

    public void UseVertices(uint id) { if (vertexArray != id) Gl.BindVertexArray(vertexArray = id); }

    /// <summary>
    /// isNew sets the rectangle even when the numbers are the same as before.
    /// </summary>
    public void UseViewport(int x, int y, int width, int height, bool isNew = false) {
        if (!isNew && viewport == (x, y, width, height)) return;
        viewport = (x, y, width, height);
        Gl.Viewport(x, y, (uint)width, (uint)height);
        Gl.Scissor(x, y, (uint)width, (uint)height);
    }

    /// <summary>Of which kind the texture is, in each unit that has one.</summary>
    public (int Unit, TextureKind Kind)[] Textures =>
        [.. textures.Index().Where(static t => t.Item is not (0 or ~0u)).Select(t => (t.Index, TextureKind.Of(Gl, t.Index, t.Item)))];

    /// <summary>Differs with the render state.</summary>
    public int StateKind => HashCode.Combine(state, state.DepthWrite, state.HideColour, mask.Step, mask.Hidden, clipped);

    public void UseTexture(int unit, uint texture) {
        if (textures[unit] != texture) Gl.BindTextureUnit((uint)unit, textures[unit] = texture);
    }

    /// <summary>False when they were bound already.</summary>
    public bool UseConstants(int binding, uint buffer, int offset, int bytes) {
        if (constants[binding] == (buffer, offset, bytes)) return false;
        constants[binding] = (buffer, offset, bytes);
        Gl.BindBufferRange(BufferTargetARB.UniformBuffer, (uint)binding, buffer, offset, (nuint)bytes);
        return true;
    }

    public void UseStorage(int binding, uint buffer, int offset, int bytes) {
        if (storage[binding] == (buffer, offset, bytes)) return;
        storage[binding] = (buffer, offset, bytes);
        // 0 bytes stands for the whole buffer, as a range of no length is an error in OpenGL. The
        // offset is not used then.
        if (bytes == 0) Gl.BindBufferBase(BufferTargetARB.ShaderStorageBuffer, (uint)binding, buffer);
        else Gl.BindBufferRange(BufferTargetARB.ShaderStorageBuffer, (uint)binding, buffer, offset, (nuint)bytes);
    }

    /// <summary>Before another program draws, without a graphics card.</summary>
    private protected void EvenFilters() {
        // Reset gets the field by reference and may change it, so UseVertices binds the former
        // array again only if the two differ.
        uint before = vertexArray;
        (filters ??= new(Gl)).Reset(ref vertexArray);
        UseVertices(before);
    }

    /// <summary>OpenGL gives a number out again after its object is gone, so what is remembered under it must go too.</summary>
    public void ForgetTexture(uint id) { for (int i = 0; i < MaxTextures; i++) if (textures[i] == id) textures[i] = 0; }
    /// <summary>
    /// 0 is right here, since OpenGL itself falls back to 0 when the bound vertex array is deleted.
    /// </summary>
    public void ForgetVertices(uint id) { if (vertexArray == id) vertexArray = 0; }
    public virtual void ForgetBuffer(uint id) {
        for (int i = 0; i < MaxBuffers; i++) {
            // Only the id is compared, so the entry goes whichever range of the buffer was bound.
            if (constants[i].Buffer == id) constants[i] = default;
            if (storage[i].Buffer == id) storage[i] = default;
        }
    }

    /// <summary>After somebody else has used OpenGL: everything is set again when it is next needed.</summary>
    public virtual void ForgetState() {
        (vertexArray, viewport, stateKnown) = (~0u, default, false);
        // No id in use equals ~0u, so the next UseTexture binds in any case, even when it wants 0.
        Array.Fill(textures, ~0u);
        Array.Clear(constants);
        Array.Clear(storage);
    }

    // ---- the render state ----

    static readonly DepthFunction[] tests = [DepthFunction.Always, DepthFunction.Never, DepthFunction.Less, DepthFunction.Equal, DepthFunction.Lequal,
        DepthFunction.Greater, DepthFunction.Notequal, DepthFunction.Gequal, DepthFunction.Always];
    // Depth falls from 1 to 0 with the distance, so "less" finds the greater value.
    static readonly DepthFunction[] depthTests = [DepthFunction.Always, DepthFunction.Never, DepthFunction.Greater, DepthFunction.Equal, DepthFunction.Gequal,
        DepthFunction.Less, DepthFunction.Notequal, DepthFunction.Lequal, DepthFunction.Always];
    static readonly StencilOp[] steps = [StencilOp.Keep, StencilOp.Zero, StencilOp.Replace, StencilOp.Invert, StencilOp.IncrWrap, StencilOp.DecrWrap];
    static readonly BlendingFactor[] factors = [
        BlendingFactor.Zero,
        BlendingFactor.One,
        BlendingFactor.DstColor,
        BlendingFactor.SrcColor,
        BlendingFactor.OneMinusDstColor,
        BlendingFactor.SrcAlpha,
        BlendingFactor.OneMinusSrcColor,
        BlendingFactor.DstAlpha,
        BlendingFactor.OneMinusDstAlpha,
        BlendingFactor.SrcAlphaSaturate,
        BlendingFactor.OneMinusSrcAlpha,
    ];

    /// <summary>
    /// Winding and clipping are compared separately, before the early return. Everything after it
    /// is set as a whole as soon as one part differs, so a new setting that depends on more than
    /// these values must join the comparison.
    /// </summary>
    public void UseState(in RenderState next, in DrawMask nextMask, bool isMirrored) {
        // Mirroring turns the winding of each triangle round, so the front face must turn with it
        // or culling would take the wrong side.
        if (mirrored != isMirrored) Gl.FrontFace((mirrored = isMirrored) ? FrontFaceDirection.Ccw : FrontFaceDirection.CW);
        // Only whether there is a clip counts here, not what it contains.
        if (clipped != (nextMask.Clip != null)) {
            clipped = !clipped;
            for (int i = 0; i < 4; i++) Switch(EnableCap.ClipDistance0 + i, clipped);
        }
        if (stateKnown && next.Equals(state) && mask.Step == nextMask.Step && mask.Level == nextMask.Level && mask.Hidden == nextMask.Hidden) return;
        (state, mask, stateKnown) = (next, nextMask, true);

        Switch(EnableCap.CullFace, next.Cull != 0);
        if (next.Cull != 0) Gl.CullFace(next.Cull == 1 ? TriangleFace.Front : TriangleFace.Back);
        // A hidden mask writes neither colour nor depth, but its stencil step below still takes
        // place.
        bool colour = !next.HideColour && !nextMask.Hidden;
        Gl.ColorMask(colour, colour, colour, colour);
        // OpenGL writes no depth while the test is off. So a state with test 0 or 8 that writes
        // depth still enables it, with a function that lets everything pass.
        Switch(EnableCap.DepthTest, next.DepthTest is not (0 or 8) || next.DepthWrite);
        Gl.DepthFunc(At(depthTests, next.DepthTest));
        Gl.DepthMask(next.DepthWrite && !nextMask.Hidden);
        // Factors 1 and 0 are One and Zero, which simply replace the target, so blending can be
        // off.
        bool blend = next.BlendSource != 1 || next.BlendTarget != 0;
        Switch(EnableCap.Blend, blend);
        if (blend) {
            // What lies over something opaque leaves it opaque.
            var (source, target) = (At(factors, next.BlendSource), At(factors, next.BlendTarget));
            // With alpha 0.5 over an opaque target and OneMinusSrcAlpha, this gives 0.5 × 1 + 1 ×
            // 0.5 = 1. SrcAlpha for both would leave 0.75.
            Gl.BlendFuncSeparate(source, target, source == BlendingFactor.SrcAlpha ? BlendingFactor.One : source, target);
        }

        // A mask takes the stencil for itself: the render state's own test and step are ignored
        // meanwhile.
        bool masked = nextMask.Step != MaskStep.None;
        Switch(EnableCap.StencilTest, masked || next.StencilTest != 0);
        if (masked) {
            Gl.StencilFunc(StencilFunction.Equal, nextMask.Level, 0xFF);
            // Raise at level 1 turns 1 into 2 where the shape is drawn, so what is then drawn at
            // level 2 shows only inside both shapes. Lower at level 2 brings it back to 1.
            var step = nextMask.Step switch { MaskStep.Raise => StencilOp.Incr, MaskStep.Lower => StencilOp.Decr, _ => StencilOp.Keep };
            Gl.StencilOp(StencilOp.Keep, StencilOp.Keep, step);
        } else if (next.StencilTest != 0) {
            // The cast holds because OpenGL uses the same constants for depth and stencil
            // comparisons.
            Gl.StencilFunc((StencilFunction)At(tests, next.StencilTest), next.StencilReference, 0xFF);
            Gl.StencilOp(StencilOp.Keep, StencilOp.Keep, At(steps, next.StencilStep));
        }
    }

    /// <summary>Clears need the masks open.</summary>
    public void OpenMasks() {
        if (stateKnown && !state.HideColour && !mask.Hidden && state.DepthWrite) return;
        Gl.ColorMask(true, true, true, true);
        Gl.DepthMask(true);
        // The masks no longer match the remembered state, so the next UseState must not return
        // early.
        stateKnown = false;
    }

    void Switch(EnableCap what, bool on) { if (on) Gl.Enable(what); else Gl.Disable(what); }

    /// <summary>
    /// The cast makes a negative index huge, so one comparison catches both ends. Anything outside
    /// gets entry 0: blend factor 11 becomes Zero, depth test 9 becomes Always.
    /// </summary>
    static T At<T>(T[] all, int index) => all[(uint)index < (uint)all.Length ? index : 0];

    /// <summary>
    /// Clockwise matches mirrored being false at the start; UseState would otherwise skip a call
    /// that is needed.
    /// </summary>
    private protected void SetOnce() {
        Gl.FrontFace(FrontFaceDirection.CW);
        Gl.ClipControl(ClipControlOrigin.LowerLeft, ClipControlDepth.ZeroToOne);       // for the depth that CameraConstants makes
        Gl.Enable(EnableCap.FramebufferSrgb);
        Gl.Enable(EnableCap.TextureCubeMapSeamless);
        Gl.Enable(EnableCap.ScissorTest);               // with the viewport, so that a clear stays inside it
        // Rows are packed without gaps: three RGB pixels of a byte per channel take 9 bytes, where
        // the default alignment of 4 expects 12.
        Gl.PixelStore(PixelStoreParameter.UnpackAlignment, 1);
        Gl.PixelStore(PixelStoreParameter.PackAlignment, 1);
        // These constants are what a shader reads from an attribute without an array. The loop
        // comes first, so that the particular values below are not overwritten by its zeros.
        for (uint i = 0; i < Mesh.Kinds; i++) Gl.VertexAttrib4(i, 0f, 0f, 0f, 0f);
        for (uint i = 1; i < 4; i++) Gl.VertexAttrib4(Mesh.InstanceLocation + i, 1f, 0f, 0f, 0f);       // the place of what has none
        Gl.VertexAttribI4(Mesh.InstanceLocation, 0u, 0u, 0u, 0u);
        Gl.VertexAttribI4(Mesh.BonesLocation, 0u, 0u, 0u, 0u);
        Gl.VertexAttrib4((uint)VertexData.Colour, 1f, 1f, 1f, 1f);      // what a mesh without colours reads
    }
}
