/*
 * Passes each change to how the figure looks, such as its layer, colour, outline or a flowing
 * texture, on to what it wears. The usual path of an override is the base class first, then
 * m_kPartVisibleList, whose parts are animators themselves, then ForWorn for the plain renderers.
 * What depends on the type of a part, such as visibility, goes through ForAll instead, which hands
 * the type to the callback. Both lists still hold parts that are being replaced, so old and new
 * clothes change together. Streams are also remembered, so that JoinIn can give them to parts put
 * on later.
 */
using Client.Base;
using Engine;
using Engine.Maths;

namespace Client.Stage;

// Whatever is done to the look of the figure is done to all that it wears.
public sealed partial class RD_Visible_UniversalAnimator {
    // Without the body, which has had it already.
    void ForWorn<T>(T with, Action<RD_Renderer, T> renderers) {
        // Starts at 1 because the body stands at 0 and gets its share from the base call. The
        // value travels through the parameter, as a static lambda can't capture anything and so
        // costs no closure on each call.
        for (int i = 1; i < m_kPartRenderList.Count; i++)
            if (m_kPartRenderList[i].Alive()) renderers(m_kPartRenderList[i], with);
    }

    // Its model parts, and the effects that it wears beside them, maybe of the same type.
    void ForAll<T>(T with, Action<RoleModelPartType, IDisplayPart, T> parts) {
        foreach (var (type, part) in m_kPartRenderers) if (part.Alive()) parts(type, part, with);
        foreach (var (type, part) in m_kPartVisibles) if (part.Alive()) parts(type, part, with);
        // Outwear has taken these out of the two dictionaries above, so nobody is reached twice.
        foreach (var (type, old) in outworn) parts(type, old.Part, with);
        // Reading OwnGfxs first drops the effects that are lost, so one that serves somebody else
        // by now isn't changed from here.
        foreach (var (type, worn) in OwnGfxs) parts(type, worn.Gfx, with);
    }

    void SetGfxLayer(int layer) { foreach (var (gfx, _) in OwnGfxs.Values) gfx.SetRenderLayer(layer); }

    public override void ChangeVisible(bool active) {
        base.ChangeVisible(active);
        // A part gets IsPartShown, not the plain argument: with Hair in hiddenParts and
        // m_bFadeTargetState false, showing the figure leaves the hair hidden.
        ForAll(this, static (type, part, role) => part.ChangeVisible(role.IsPartShown(type)));
    }

    // ---- layers ----

    public override void SetDefaultRenderLayer(int layer) {
        // Worn effects aren't told here. They are handed GetDefaultLayer() when they are put on
        // and again in ResetRenderLayer.
        base.SetDefaultRenderLayer(layer);
        foreach (var part in m_kPartVisibleList) part.SetDefaultRenderLayer(layer);
        ForWorn(layer, static (part, layer) => part.SetDefaultRenderLayer(layer));
    }

    public override void SetRenderLayer_ForUI(int layer) {
        base.SetRenderLayer_ForUI(layer);
        foreach (var part in m_kPartVisibleList) part.SetRenderLayer_ForUI(layer);
        ForWorn(layer, static (part, layer) => part.SetRenderLayer_ForUI(layer));
        foreach (var (gfx, _) in OwnGfxs.Values) gfx.SetRenderLayer_ForUI(layer);
    }

    public override void SetRenderLayer(int layer) {
        base.SetRenderLayer(layer);
        foreach (var part in m_kPartVisibleList) part.SetRenderLayer(layer);
        ForWorn(layer, static (part, layer) => part.SetRenderLayer(layer));
        SetGfxLayer(layer);
    }

    public override void ResetRenderLayer() {
        base.ResetRenderLayer();
        foreach (var part in m_kPartVisibleList) part.ResetRenderLayer();
        // ForWorn wants a value even where the callback needs none; the 0 is ignored.
        ForWorn(0, static (part, _) => part.ResetRenderLayer());
        SetGfxLayer(GetDefaultLayer());
    }

    // ---- colours, outlines, rims ----

    public override void SetRenderColor(float r, float g, float b, float a) {
        base.SetRenderColor(r, g, b, a);
        // The parts don't get the four numbers as they came, but ColourOf their type, so a running
        // fade still counts. With m_TempColor.A at 0.8 and m_fCurAlpha at 0.5, a fading part is
        // given 0.4.
        ShowColours();
    }

    public override void SetGlitterColor(float r, float g, float b, float a) {
        base.SetGlitterColor(r, g, b, a);
        foreach (var part in m_kPartVisibleList) part.SetGlitterColor(r, g, b, a);
        ForWorn(new Colour(r, g, b, a), static (part, colour) => part.SetGlitterColor(colour));
    }

    public override void OpenOutLine(float r, float g, float b, float r2, float g2, float b2, float width1, float width2, float alpha1, float alpha2) {
        base.OpenOutLine(r, g, b, r2, g2, b2, width1, width2, alpha1, alpha2);
        foreach (var part in m_kPartVisibleList) part.OpenOutLine(r, g, b, r2, g2, b2, width1, width2, alpha1, alpha2);
        ForWorn((r, g, b, r2, g2, b2, width1, width2, alpha1, alpha2), static (part, o) =>
            part.ActiveHighlightOutLine(true, o.r, o.g, o.b, o.r2, o.g2, o.b2, o.width1, o.width2, o.alpha1, o.alpha2));
    }

    public override void CloseOutLine() {
        base.CloseOutLine();
        foreach (var part in m_kPartVisibleList) part.CloseOutLine();
        ForWorn(0, static (part, _) => part.ActiveHighlightOutLine(false));
    }

    public override void OpenPermanentRedOutLine() {
        base.OpenPermanentRedOutLine();
        foreach (var part in m_kPartVisibleList) part.OpenPermanentRedOutLine();
        // A renderer is told an outline layer, not a colour: red is ID_FACTION2OUTLINE, and blue,
        // in the next method, ID_FACTION1OUTLINE.
        ForWorn(0, static (part, _) => part.ActivePermanentOutLine(true, UT_Layer.ID_FACTION2OUTLINE));
    }

    public override void OpenPermanentBlueOutLine() {
        base.OpenPermanentBlueOutLine();
        foreach (var part in m_kPartVisibleList) part.OpenPermanentBlueOutLine();
        ForWorn(0, static (part, _) => part.ActivePermanentOutLine(true, UT_Layer.ID_FACTION1OUTLINE));
    }

    public override void ClosePermanentOutLine() {
        base.ClosePermanentOutLine();
        foreach (var part in m_kPartVisibleList) part.ClosePermanentOutLine();
        ForWorn(0, static (part, _) => part.ActivePermanentOutLine(false, 0));
    }

    public override void _ApplyFresnel(int iId, FresnelFunctionType eType) {
        base._ApplyFresnel(iId, eType);
        foreach (var part in m_kPartVisibleList) part._ApplyFresnel(iId, eType);
        // A part put on while the rim is open gets it from JoinIn, which reads the id and type
        // kept on the figure.
        ForWorn((iId, eType), static (part, rim) => part.ApplyFresnel(rim.iId, (int)rim.eType));
    }

    public override void _CancleFresnel() {
        base._CancleFresnel();
        foreach (var part in m_kPartVisibleList) part._CancleFresnel();
        ForWorn(0, static (part, _) => part.CancleFresnel());
    }

    // ---- what materials do ----

    // What flows over which parts, for those that come later.
    readonly record struct Stream(int Parts, string Texture, float Intensity, float X, float Y, Colour Colour);
    /// <summary>
    /// Kept in the order of opening. JoinIn replays them in that order, so on a new part too the
    /// latest is applied last.
    /// </summary>
    readonly List<Stream> streams = [];

    /// <summary>
    /// Calls neither the base nor ForWorn, but walks the whole render list further down, so that
    /// the body at index 0 is done in the same loop as the clothes.
    /// </summary>
    internal override void _refreshDissolve(float time = 1, string texture = "", float r = 1, float g = 1, float b = 1) {
        foreach (var part in m_kPartVisibleList) {
            Dissolve(part.Renderer, texture, r, g, b);
            if (!m_bDissolveOpen) part.RefreshDissolveStrength(0);          // a mount's shadow stands for both
        }
        foreach (var part in m_kPartRenderList) Dissolve(part, texture, r, g, b);
    }

    public override void RefreshDissolveStrength(float m_fStrength) {
        base.RefreshDissolveStrength(m_fStrength);
        foreach (var part in m_kPartVisibleList) part.RefreshDissolveStrength(m_fStrength);
        ForWorn(m_fStrength, static (part, strength) => part.SetDissolveStrength(strength));
    }

    public override void SetOpenLDepth(float m_fDepth) {
        base.SetOpenLDepth(m_fDepth);
        foreach (var part in m_kPartVisibleList) part.SetOpenLDepth(m_fDepth);
        ForWorn(m_fDepth, static (part, depth) => part.SetOpenLDepth(depth));
    }

    public override void SetBeFrozen(bool active) {
        base.SetBeFrozen(active);
        foreach (var part in m_kPartVisibleList) part.SetBeFrozen(active);
        ForWorn(active, static (part, active) => part.SetBeFrozen(active));
    }

    public override void StartFlash(float fDuration) {
        base.StartFlash(fDuration);
        foreach (var part in m_kPartVisibleList) part.StartFlash(fDuration);
        // A renderer only gets a state, 1 here and 0 in StopFlash. The duration goes to the base
        // and to the part animators.
        ForWorn(0, static (part, _) => part.SetFlashState(1));
    }

    public override void StopFlash() {
        base.StopFlash();
        foreach (var part in m_kPartVisibleList) part.StopFlash();
        ForWorn(0, static (part, _) => part.SetFlashState(0));
    }

    public override void OpenStreamEffect(string texturePath, float intensity, float x, float y, Colour color, int iPartMask = -1) {
        // Forgets a stream when the new mask covers all its parts. Old 0110 under new 1110 leaves
        // no bit and goes; old 0011 under new 0110 leaves 0001 and stays for that part. A mask of
        // -1 covers everything, so the list is emptied.
        streams.RemoveAll(old => (old.Parts & ~iPartMask) == 0);
        streams.Add(new(iPartMask, texturePath, intensity, x, y, color));
        // With a narrower mask the base isn't called, since only the parts whose bit is set may
        // get the stream. ForAll is used because ForWorn doesn't know the types.
        if (iPartMask != -1) {
            ForAll((iPartMask, texturePath, intensity, x, y, color), static (type, part, s) => {
                if (Has(s.iPartMask, type)) part.OpenStreamEffect(s.texturePath, s.intensity, s.x, s.y, s.color);
            });
            return;
        }
        base.OpenStreamEffect(texturePath, intensity, x, y, color);
        foreach (var part in m_kPartVisibleList) part.OpenStreamEffect(texturePath, intensity, x, y, color);
        ForWorn((texturePath, intensity, x, y, color), static (part, s) => part.OpenStreamEffect(s.texturePath, s.intensity, s.x, s.y, s.color));
    }

    public override void OpenStreamEffect(int iTextureId, float intensity, float x, float y, Colour color, int iPartMask = -1) =>
        OpenStreamEffect(RD_Utils.NameOf(RD_Utils.m_kTextureIndexMappingName, iTextureId), intensity, x, y, color, iPartMask);

    public override void CloseStreamEffect() {
        // Without this, JoinIn would open the closed streams again on the next part put on.
        streams.Clear();
        base.CloseStreamEffect();
        foreach (var part in m_kPartVisibleList) part.CloseStreamEffect();
        ForWorn(0, static (part, _) => part.CloseStreamEffect());
    }

    public override void SetStoneEffect(bool active, int iTextureId = -1, Colour kStoneBrightnessColor = default, Colour kStoneShadowskColor = default) {
        base.SetStoneEffect(active, iTextureId, kStoneBrightnessColor, kStoneShadowskColor);
        foreach (var part in m_kPartVisibleList) part.SetStoneEffect(active, iTextureId, kStoneBrightnessColor, kStoneShadowskColor);
        ForWorn((active, iTextureId, kStoneBrightnessColor, kStoneShadowskColor), static (part, s) =>
            part.SetStoneEffect(s.active, s.iTextureId, s.kStoneBrightnessColor, s.kStoneShadowskColor));
    }

    public override void SetFireColor(bool bActive, int iMaterialIndex = 0, Colour kFireColor = default) {
        base.SetFireColor(bActive, iMaterialIndex, kFireColor);
        foreach (var part in m_kPartVisibleList) part.SetFireColor(bActive, iMaterialIndex, kFireColor);
    }

    public override void SetWolfPartEnable(int iActive) {
        base.SetWolfPartEnable(iActive);
        ForWorn(iActive, static (part, active) => part.SetWolfPartEnable(active));
    }

    /// <summary>
    /// Index 0 is included, so the body gets this without a base call. Part animators are left out,
    /// and PutOn sets their renderers to not dark.
    /// </summary>
    public override void SetDarkEffect(bool active) { foreach (var part in m_kPartRenderList) part.SetDark(active); }
    public override void SetDirectionControlEffect(bool invert) { foreach (var part in m_kPartRenderList) part.SetDirectionControl(invert); }

    public override void GetAllRenders(List<RD_Renderer> renders) {
        base.GetAllRenders(renders);
        // Adds to the caller's list without emptying it. An animator without a renderer is passed
        // over, and the next loop skips the body at index 0.
        foreach (var part in m_kPartVisibleList) if (part.Renderer is { } body) renders.Add(body);
        for (int i = 1; i < m_kPartRenderList.Count; i++) renders.Add(m_kPartRenderList[i]);
    }

    /// <summary>
    /// Shifts the bit of the type to the lowest place and tests it. For mask 0101 the value 2 gives
    /// 1, so true, and the value 1 gives 10, whose lowest bit is 0, so false. A mask of -1 has each
    /// bit set. C# uses only the low five bits of the shift, so type values must stay below 32.
    /// </summary>
    static bool Has(int mask, RoleModelPartType type) => (mask >> (int)type & 1) != 0;
}
