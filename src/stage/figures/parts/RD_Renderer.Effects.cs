/*
 * Writes the looks of a part into its materials and remembers in fields what has to outlast them.
 * Stream, stone and dissolving share the texture _StreamEffectTex, so the latter two look whether
 * it is taken before they load. When the materials are replaced, TakeLook copies the first of the
 * old ones, and GiveLook puts that copy and the remembered fields onto the new ones; TakeStateOf
 * does much the same from the body to a part that comes later. Tick drives the blinking of heads.
 */
using System.Numerics;
using Client.Base;
using Engine;
using Engine.Graphics;
using Engine.Maths;

namespace Client.Stage;

// What its materials can do: fade, freeze, turn to stone, dissolve, blink, lean.
public sealed partial class RD_Renderer {
    const string zWriteOn = "_ZWRITE_ON", dissolveOn = "_DISSOLVE_ON", gpuSkinOn = "GPUSKIN_ON";
    const float outlined = 32, plain = 31;

    static readonly ValueName
        baseMap = "_BaseMap", sequence = "_Sequence", alpha = "_Alpha", zWrite = "_ZWrite", stencil = "_StencilParam",
        baseColour = "_BaseColor", glitterColour = "_GlitterColor", glitterToggle = "_GlitterToggle",
        openLDepth = "_OpenLDepth", beFrozen = "_BeFrozen", openGhost = "_OpenGhost", isBlackRole = "_isBlackRole",
        useShear = "_Use_Shear", shearMatrix = "_ShearMatrix", shearMatrixInverse = "_ShearMatrixInverseTranspose",
        dissolve = "_Dissolve", dissolveColour = "_DissolveColor", dissolveStrength = "_DissolveStrength",
        streamTexture = "_StreamEffectTex", streamX = "_uvStreamEffectSpeedX", streamY = "_uvStreamEffectSpeedY",
        streamColour = "_StreamEffectColor", streamIntensity = "_StreamEffectIntensity",
        isStone = "_isStone", stoneBright = "_StoneBrightnessColor", stoneShadow = "_StoneShadowskColor",
        directionControl = "_DirectionControl",
        shadowRotation = "_ShadowRotationMatrix";

    static readonly Vector4 m_kNormalSequence = new(2, 2, 0, 0), m_kWinkSequence = new(2, 2, 1, 0);
    const float m_fWinkTime = 0.1f, ShortestWinkInterval = 3, LongestWinkInterval = 5;

    /// <summary>
    /// The direction a material had before it was first turned, so that turning back, or turning
    /// twice, starts from the same value.
    /// </summary>
    readonly Dictionary<Material, Vector4> m_kInitialDirectionControlValues = [];
    [Kept("closed when it is given back")]
    readonly EffectTextures m_iStreamEffectAsyncIds = new(), stoneAsyncIds = new(), dissolveAsyncIds = new();
    RD_Fresnel? m_kFresnelComp;
    bool m_bShaderZWrite, _bHasSetShearMatrix, _bIsSetFrozen, m_bWinking, m_bDissolveActive, _bIsOpenStoneEffect;
    (string Texture, float Intensity, float X, float Y, Colour Colour)? stream;
    float m_fWinkElapsedInterval, m_fWinkElapsedTime;

    EffectTextures[] AllEffectTextures => [m_iStreamEffectAsyncIds, stoneAsyncIds, dissolveAsyncIds];

    /// <summary>The last one; setting it changes no material.</summary>
    public float Alpha { get; set; }

    // ---- colours ----

    public void SetAlpha(float value) {
        // Depth writing waits for the first alpha above 0: the flag is cleared then, so later
        // calls leave the keyword alone. With alpha 0 it goes on waiting.
        if (value > 0 && m_bShaderZWrite) {
            m_bShaderZWrite = false;
            SetZWrite(true);
        }
        foreach (var material in m_kMaterials) material.SetFloat(alpha, value);
        Alpha = value;
    }

    public void SetZWrite(bool on) {
        foreach (var material in m_kMaterials) {
            material.SetInt(zWrite, on ? 1 : 0);
            material.SetKeyword(zWriteOn, on);
        }
    }

    public void SetColor(Colour colour) {
        foreach (var material in m_kMaterials) material.SetColour(baseColour, colour);
        // The alpha of the colour also replaces the remembered Alpha, as SetAlpha sets both.
        SetAlpha(colour.A);
    }

    public void SetPartColor(Colour colour) => SetColor(colour);

    public void SetGlitterColor(Colour colour) { foreach (var material in m_kMaterials) material.SetColour(glitterColour, colour); }
    public void SetDark(bool on) => Switch(isBlackRole, on);
    public void SetFlashState(int state) { foreach (var material in m_kMaterials) if (material.Has(glitterToggle)) material.SetInt(glitterToggle, state); }

    /// <summary>Its own, in place of that for all figures.</summary>
    public void SetOpenLDepth(float depth) {
        // Remembered for new materials and for parts that come later, which get it through
        // TakeEffects.
        m_fOpenLDepth = depth;
        foreach (var material in m_kMaterials) material.SetFloat(openLDepth, depth);
    }
    float? m_fOpenLDepth;                               // none until somebody sets it

    public void SetBeFrozen(bool on) {
        if (on == _bIsSetFrozen) return;
        _bIsSetFrozen = on;
        Switch(beFrozen, on);
    }

    /// <summary>
    /// Where the figure stands. Shaders read it where others have their place in a lightmap, and parts that jobs bend have
    /// that of their bones.
    /// </summary>
    public void SetRootPos(Vector3 position) { if (DOTSAnimator == null && GetRenderer() is { } shown) shown.LightmapScaleOffset = new(position, 1); }

    /// <summary>The wolf on the saddle of a mount, which is its second material.</summary>
    public void SetWolfPartEnable(int value) {
        // Writes to the one material only, and leaves Alpha as it is. Mounts with a single
        // material are passed over.
        if (Is(RoleModelPartType.Mount) && m_kMaterials.Count >= 2) m_kMaterials[1].SetFloat(alpha, value >= 1 ? 1 : 0);
    }

    public void SetFireColor(bool on, int material, Colour colour) {
        // As an unsigned number -1 becomes 4294967295, so one comparison refuses negative places
        // and those past the end.
        if (!Is(RoleModelPartType.Mount) || (uint)material >= (uint)m_kMaterials.Count) return;
        SetRim(m_kMaterials[material], RimOf(m_kMaterials[material]) with { On = on ? 1 : 0, Colour = on ? colour : Colour.White });
    }

    /// <summary>Turns the light of some shaders round, or back.</summary>
    public void SetDirectionControl(bool invert) {
        foreach (var material in m_kMaterials) {
            bool canTurn = material.Shader.Name
                is "Qorvane/3DCharacter/Fur" or "Qorvane/3DCharacter/ShowBase" or "Qorvane/3DCharacter/ShowBaseTransparent";
            if (!canTurn) continue;
            if (!m_kInitialDirectionControlValues.TryGetValue(material, out var first))
                m_kInitialDirectionControlValues.Add(material, first = material.GetVector(directionControl));
            // With a first value of (1, 2, 3, 4) inverting gives (-1, -2, -3, 4). It is worked out
            // from the first value, not from what the material has now, so inverting twice doesn't
            // turn it back.
            material.SetVector(directionControl, invert ? new(-first.X, -first.Y, -first.Z, first.W) : first);
        }
    }

    void Switch(ValueName name, bool on) { foreach (var material in m_kMaterials) material.SetInt(name, on ? 1 : 0); }

    // ---- rims and outlines ----

    /// <summary>None while no cutscene has them.</summary>
    LentRims? lentRims;

    /// <summary>
    /// Whoever borrows while they are lent already gets the same object, which is why TakeRimsBack
    /// forgets it only when TakeBack says so.
    /// </summary>
    internal LentRims LendRims() {
        lentRims ??= new();
        lentRims.Lend(m_kMaterials);
        return lentRims;
    }

    internal void TakeRimsBack(LentRims lent) { if (lent == lentRims && lent.TakeBack()) lentRims = null; }      // else it serves somebody else by now

    internal Rim RimOf(Material material) => lentRims?.Has(material) == true ? lentRims[material] : Rim.Of(material);

    /// <summary>
    /// A lent material has its rim kept in lentRims, where RimOf reads it too; a change written
    /// straight to the material would pass the loan by.
    /// </summary>
    internal void SetRim(Material material, Rim rim) { if (lentRims?.Has(material) == true) lentRims[material] = rim; else rim.Give(material); }

    public void ApplyFresnel(int group, int type) => (m_kFresnelComp ??= RD_Fresnel.Acquire(this)).ApplyFresnel(group, type);

    public void CancleFresnel() => m_kFresnelComp?.CancleFresnel();

    internal bool IsHighlighted { get; private set; }

    /// <summary>Outlines it; how these look is said once for all of a layer.</summary>
    public void ActiveHighlightOutLine(
        bool on, float r = 1, float g = 1, float b = 1, float r2 = 1, float g2 = 1, float b2 = 1,
        float width1 = 1, float width2 = 1, float alpha1 = 1, float alpha2 = 1) {
        // The order matters: Register counts the renderer on the layer it has at that moment, so
        // TakeOwnLayer comes before it. When the highlight ends, the renderer leaves the registry
        // first, and a change of layer is no longer counted.
        IsHighlighted = on;
        if (!on) OutlineRendererRegistry.Instance.Unregister(GetRenderer());
        TakeOwnLayer();
        if (on) OutlineRendererRegistry.Instance.Register(this, GetRenderer());
        // After a highlight ends, a part with a side stays at 32; only without one does it go back
        // to 31.
        foreach (var material in m_kMaterials) material.SetFloat(stencil, on || sideLayer >= 0 ? outlined : plain);
    }

    /// <summary>The outline of a side in a fight. It is there again when one that <see cref="ActiveHighlightOutLine"/> drew is closed.</summary>
    public void ActivePermanentOutLine(bool on, int outlineLayer) {
        sideLayer = on ? outlineLayer : -1;
        TakeOwnLayer();
        if (on) foreach (var material in m_kMaterials) material.SetFloat(stencil, outlined);
    }
    /// <summary>
    /// -1 while it belongs to no side; 0 and above count as a layer.
    /// </summary>
    int sideLayer = -1;

    public bool TryGetOutlineGpuSkinInfo(out bool hasGpuSkin) {
        // The first material speaks for the part. Without materials the answer is false, and the
        // registry goes on to the next owner.
        hasGpuSkin = m_kMaterials.Count > 0 && m_kMaterials[0].HasKeyword(gpuSkinOn);
        return m_kMaterials.Count > 0;
    }

    // ---- stream, stone, dissolving ----

    public void OpenStreamEffect(string texturePath, float intensity, float x, float y, Colour color) {
        foreach (var material in m_kMaterials) {
            // Only materials that have the texture load it; an empty path loads none, while
            // speeds, colour and intensity are set all the same.
            if (texturePath.Length > 0 && material.Has(streamTexture)) m_iStreamEffectAsyncIds.Load(texturePath, material);
            material.SetFloat(streamX, x);
            material.SetFloat(streamY, y);
            material.SetColour(streamColour, color);
            material.SetFloat(streamIntensity, intensity);
        }
        stream = (texturePath, intensity, x, y, color);
    }

    public void OpenStreamEffect(int iTextureId, float intensity, float x, float y, Colour color) =>
        OpenStreamEffect(TextureName(iTextureId), intensity, x, y, color);

    public void CloseStreamEffect() {
        if (stream == null) return;
        stream = null;
        foreach (var material in m_kMaterials) material.SetFloat(streamIntensity, 0);
        m_iStreamEffectAsyncIds.Close();
    }

    public void SetStoneEffect(bool on, int iTextureId, Colour brightness, Colour shadow) {
        // A second call with the same state does nothing, even with other colours: to change them
        // it has to be switched off first.
        if (on == _bIsOpenStoneEffect) return;
        _bIsOpenStoneEffect = on;
        stoneAsyncIds.Close();
        // A stream that has loads keeps the shared texture; stone then sets its colours but brings
        // no texture.
        string texture = on && !m_iStreamEffectAsyncIds.IsOpen ? TextureName(iTextureId) : "";
        foreach (var material in m_kMaterials) {
            material.SetInt(isStone, on ? 1 : 0);
            material.SetColour(stoneBright, brightness);
            material.SetColour(stoneShadow, shadow);
            if (texture.Length > 0 && material.Has(streamTexture)) stoneAsyncIds.Load(texture, material);
        }
    }

    /// <summary>Always begins: <see cref="CloseDissolve"/> ends it.</summary>
    public void ActiveDissolve(bool on, string texturePath, float r, float g, float b) {
        m_bDissolveActive = true;
        foreach (var material in m_kMaterials) {
            SetDissolve(material, new(r, g, b), true);
            // Takes the shared texture only where nothing is in it at this moment, so one that is
            // already shown stays.
            if (texturePath.Length > 0 && material.Has(streamTexture) && material.GetTexture(streamTexture) == null)
                dissolveAsyncIds.Load(texturePath, material);
        }
    }

    public void CloseDissolve() {
        m_bDissolveActive = false;
        foreach (var material in m_kMaterials) SetDissolve(material, Colour.White, false);
        dissolveAsyncIds.Close();
    }

    static void SetDissolve(Material material, Colour colour, bool on) {
        material.SetColour(dissolveColour, colour);
        material.SetKeyword(dissolveOn, on);
        material.SetFloat(dissolve, on ? 1 : 0);
    }

    /// <summary>0 whole, 1 gone.</summary>
    public void SetDissolveStrength(float value) { foreach (var material in m_kMaterials) material.SetFloat(dissolveStrength, m_bDissolveActive ? value : 0); }

    static string TextureName(int id) => RD_Utils.NameOf(RD_Utils.m_kTextureIndexMappingName, id);

    // ---- eyes ----

    void OpenEyes() {
        (m_bWinking, m_fWinkElapsedInterval) = (false, NextWink());
        ShowEyes(m_kNormalSequence);
    }

    /// <summary>
    /// Drawn anew whenever the eyes open: a random 0.5 gives 3 + 0.5 * 2 = 4.
    /// </summary>
    static float NextWink() => ShortestWinkInterval + Random.Shared.NextSingle() * (LongestWinkInterval - ShortestWinkInterval);

    /// <summary>Heads blink; with the time since their last tick.</summary>
    public void Tick(float deltaTime) {
        if (!Is(RoleModelPartType.Head)) return;
        // Two countdowns take turns, and a tick changes the eyes at most once. With ticks of 0.04
        // a blink of 0.1 runs down to 0.06, 0.02 and -0.02, so the third tick opens them.
        if (m_bWinking) {
            if ((m_fWinkElapsedTime -= deltaTime) >= 0) return;
            OpenEyes();
        } else if ((m_fWinkElapsedInterval -= deltaTime) < 0) {
            (m_bWinking, m_fWinkElapsedTime) = (true, m_fWinkTime);
            ShowEyes(m_kWinkSequence);
        }
    }

    void ShowEyes(Vector4 picture) { foreach (var material in m_kMaterials) material.SetVector(sequence, picture); }

    // ---- leaning ----

    public void EnableShearMatrix(bool on) {
        // Until leaning was on once, switching it off touches no material. The flag stays set from
        // then on, so later switching off gets through.
        if (!on && !_bHasSetShearMatrix) return;
        _bHasSetShearMatrix |= on;
        foreach (var material in m_kMaterials) material.SetFloat(useShear, on ? 1 : 0);
    }

    public void ApplyShearMatrix(Matrix4 matrix, Matrix4 inverseTranspose) {
        foreach (var material in m_kMaterials) {
            material.SetMatrix(shearMatrix, matrix);
            material.SetMatrix(shearMatrixInverse, inverseTranspose);
        }
    }

    public bool TryGetOutlineShearInfo(out int uses, out Matrix4 matrix) {
        (uses, matrix) = (0, Matrix4.Identity);
        // False only without materials: the outline pass then asks the next owner. A material
        // without these values still gives true, with 0 and the identity.
        if (m_kMaterials.Count == 0) return false;
        if (m_kMaterials[0].Has(useShear)) uses = m_kMaterials[0].GetInt(useShear);
        if (m_kMaterials[0].Has(shearMatrix)) matrix = m_kMaterials[0].GetMatrix(shearMatrix);
        return true;
    }

    /// <summary>Shadows are cast as if it stood upright below what carries it.</summary>
    public void ApplyRotateMatrix(Quaternion rotation, Vector3 position, Vector3 scale) {
        // The carrier's turn is left out of the place but kept in the matrix: at position (10, 0,
        // 5) with scale 2, a local position of (0, 1, 0) lands at (10, 2, 5) however the carrier
        // is turned.
        var place = Matrix4.Pose(position, Quaternion.Identity, scale).Point(Transform.LocalPosition);
        SetShadowMatrix(Matrix4.Pose(place, rotation * Transform.LocalRotation, Transform.WorldScale));
    }

    public void ApplyRotateMatrix(Matrix4 parent, Matrix4 grandparent) =>
        SetShadowMatrix(grandparent * Matrix4.Pose(Transform.LocalPosition, Transform.LocalRotation, Transform.LocalScale));

    void SetShadowMatrix(Matrix4 matrix) { foreach (var material in m_kMaterials) material.SetMatrix(shadowRotation, matrix); }

    // ---- before it goes, and when its materials change ----

    /// <summary>Ends what flows over it; before it is given back.</summary>
    public void Release() {
        CloseStreamEffect();
        SetStoneEffect(false, -1, default, default);
        SetFireColor(false, 0, default);
    }

    /// <summary>A part that comes later is as the rest of the figure has become.</summary>
    internal void TakeStateOf(RD_Renderer body) {
        // Outlines need nothing from the body's materials, so they are taken over before the
        // return for a body that has none.
        if (body.sideLayer >= 0) ActivePermanentOutLine(true, body.sideLayer);
        if (body.IsHighlighted) ActiveHighlightOutLine(true);
        if (body.m_kMaterials.Count == 0) return;
        var look = body.m_kMaterials[0];
        // The body has these colours in no field, so they are read from its first material; the
        // flag decides whether they count.
        if (body._bIsOpenStoneEffect) SetStoneEffect(true, -1, look.GetColour(stoneBright), look.GetColour(stoneShadow));
        SetBeFrozen(body._bIsSetFrozen);
        TakeEffects(look, body.m_fOpenLDepth, body.m_bDissolveActive);
    }

    void TakeEffects(Material look, float? ownDepth, bool dissolves) {
        SetDark(look.GetInt(isBlackRole) != 0);
        SetFlashState(look.GetInt(glitterToggle));
        SetGlitterColor(look.GetColour(glitterColour));
        if (ownDepth is { } depth) SetOpenLDepth(depth);
        if (!dissolves) return;
        var edge = look.GetColour(dissolveColour);
        ActiveDissolve(true, "", edge.R, edge.G, edge.B);
        // Has to follow ActiveDissolve: while none is active SetDissolveStrength writes 0,
        // whatever it is given.
        SetDissolveStrength(look.GetFloat(dissolveStrength));
    }

    Material? TakeLook() {
        if (m_kMaterials.Count == 0) return null;
        // A copy, because the materials themselves are destroyed before GiveLook reads it.
        // GiveLook destroys the copy when it is done.
        var look = m_kMaterials[0].Copy();
        if (Rim.IsFor(look)) RimOf(m_kMaterials[0]).Give(look);         // not that of a cutscene
        return look;
    }

    void GiveLook(Material? look) {
        if (look == null) return;
        foreach (var material in m_kMaterials) {
            foreach (var name in (ReadOnlySpan<ValueName>)[baseColour, stoneBright, stoneShadow])
                if (look.Has(name)) material.SetColour(name, look.GetColour(name));
            if (look.Has(shearMatrix)) material.SetMatrix(shearMatrix, look.GetMatrix(shearMatrix));
            if (look.Has(shearMatrixInverse)) material.SetMatrix(shearMatrixInverse, look.GetMatrix(shearMatrixInverse));
            // From the property, not from the look: Alpha may have been set without touching a
            // material.
            material.SetFloat(alpha, Alpha);
            material.SetFloat(useShear, look.GetFloat(useShear));
            material.SetInt(beFrozen, _bIsSetFrozen ? 1 : 0);
            material.SetInt(isStone, _bIsOpenStoneEffect ? 1 : 0);
        }
        TakeEffects(look, m_fOpenLDepth, m_bDissolveActive);
        foreach (var material in m_kMaterials) {
            if (IsHighlighted || sideLayer >= 0) material.SetFloat(stencil, outlined);
            if (Rim.IsFor(look) && Rim.IsFor(material)) Rim.Of(look).Give(material);
        }
        lentRims?.Take(m_kMaterials);
        if (stream is { } s) {
            // The old loads belong to the materials that were replaced. Only the textures are
            // closed here, not the stream itself, so the field still says what is open.
            m_iStreamEffectAsyncIds.Close();
            OpenStreamEffect(s.Texture, s.Intensity, s.X, s.Y, s.Colour);
        }
        // If the flag is still set, depth writing stays off and goes on waiting for SetAlpha; if
        // SetAlpha has used it up, the new materials write depth at once.
        if (m_bUseShaderZWrite) SetZWrite(!m_bShaderZWrite);
        look.DestroyNow();
    }
}
