using System.Numerics;
using Client.Base;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Stage;

// Who sees an effect, and in which colours. What belongs to it follows.
public sealed partial class RD_Gfx {
    bool usesDepth, usesColour;
    [Kept("they are counted")] bool readsDepth, readsColour;

    // ---- layers of the scene ----

    /// <summary>Shows it on a layer, or hides it.</summary>
    public void SetVisible(bool active, int defaultLayer) {
        Prepare();
        if (defaultLayer != UT_Layer.ID_HIDE) m_iDefaultLayer = defaultLayer;
        PutOn(active ? m_iDefaultLayer : UT_Layer.ID_HIDE);
        NeedPicture(active);
        foreach (var (attached, _) in Attached()) attached.SetVisible(active, defaultLayer);
    }

    public void ChangeVisible(bool active) => SetVisible(active, m_iDefaultLayer < 0 ? SceneObject.Layer : m_iDefaultLayer);

    /// <summary>Hidden ones take it when they are shown again.</summary>
    public void SetRenderLayer(int layer) {
        m_iDefaultLayer = layer;
        if (SceneObject.Layer == UT_Layer.ID_HIDE || SceneObject.Layer == UT_Layer.ID_PRERENDER) return;
        PutOn(layer);
        foreach (var (attached, _) in Attached()) attached.SetRenderLayer(layer);
    }

    /// <summary>Also for hidden ones, which are seen from now on.</summary>
    public void SetRenderLayer_ForUI(int layer) {
        m_iDefaultLayer = layer;
        PutOn(layer);
        foreach (var (attached, _) in Attached()) attached.SetRenderLayer_ForUI(layer);
    }

    public void ResetRenderLayer() {
        if (SceneObject.Layer != m_iDefaultLayer && SceneObject.Layer != UT_Layer.ID_HIDE) PutOn(m_iDefaultLayer);
        foreach (var (attached, _) in Attached()) attached.ResetRenderLayer();
    }

    // Below 0: as it is.
    void PutOn(int layer) {
        if (layer < 0) return;
        SceneObject.Layer = layer;
        foreach (var part in m_kGfxLayers) if (part.Alive()) part.SceneObject.Layer = layer;
        if (pictures != null) foreach (var picture in pictures) if (picture.Alive()) picture.SceneObject.Layer = layer;
    }

    void FindPictures() {
        pictures = [];
        foreach (var layer in m_kGfxLayers) {
            if (!layer.Alive()) continue;
            pictures.AddRange(layer.SceneObject.GetAllBelow<Renderer>(true));
            if (layer is RD_GfxLayer_GPUSkinning { m_kMeshRendererList: { } figures }) foreach (var figure in figures) if (figure.Alive()) pictures.Add(figure);
        }
    }

    // Only while one is seen that lies on what is drawn already, ends softly at it or bends it, pictures are kept for it.
    void NeedPicture(bool isSeen) {
        isSeen &= EnabledInTree;
        bool depth = isSeen && (IsDecal || usesDepth), colour = isSeen && usesColour;
        if (depth != readsDepth) RenderPipeline.DepthReaders += depth ? 1 : -1;
        if (colour != readsColour) RenderPipeline.ColourReaders += colour ? 1 : -1;
        (readsDepth, readsColour) = (depth, colour);
    }

    void FindOutWhatItReads() {
        foreach (var layer in m_kGfxLayers) {
            if (!layer.Alive() || layer.RenderComp?.Material is not { } material || !material.Alive()) continue;
            usesDepth |= RD_RenderUtils.Instance.LocalUseDepth(material);
            usesColour |= RD_RenderUtils.Instance.LocalUseColor(material);
        }
    }

    // ---- parts that are on or off ----

    /// <summary>Shows only the layers that are meant for friends (2), enemies (1) or the player herself (3).</summary>
    public void SetGroup(int iGroup, int level = 1) {
        foreach (var layer in m_kGfxLayers) {
            if (!layer.Alive()) continue;
            layer.SetVisible(layer.m_eGfxShowgroup switch {
                GfxShowgroup.Enemy or GfxShowgroup.MySelf => iGroup == (int)layer.m_eGfxShowgroup,
                GfxShowgroup.Friend => iGroup != (int)GfxShowgroup.Enemy,
                _ => true
            });
        }
    }

    /// <summary>Switches what goes at once when the effect ends in two steps.</summary>
    public void ActiveNormalLayer(bool state) {
        foreach (var node in m_kUndelayLayers) {
            if (node.Alive()) node.SceneObject.Active = state;
            else Log.Error($"特效资源配置的Layer为空，资源名为：{Name}", this);
        }
    }

    /// <summary>Switches an optional node, or all up to it.</summary>
    public void SetDynamicActiveNode(int index, bool state, bool bFirstToIndex = false) {
        if ((uint)index >= (uint)m_kDynamicActiveNodeList.Count) return;
        for (int i = bFirstToIndex ? 0 : index; i <= index; i++) if (m_kDynamicActiveNodeList[i].Alive()) m_kDynamicActiveNodeList[i].Active = state;
    }

    public void SetAllDynamicActiveNode(bool state) => SetDynamicActiveNode(m_kDynamicActiveNodeList.Count - 1, state, true);

    public void HideGPUSkinningRender(int iStartIdx, int iEndIdx) {
        foreach (var layer in m_kGfxLayers)
            if (layer is RD_GfxLayer_GPUSkinning skins && layer.Alive()) skins.HideRenderer(iStartIdx, iEndIdx);
    }

    // ---- colours and shapes ----

    public void ChangeColor(Colour color) {
        foreach (var layer in m_kGfxLayers) if (layer.Alive()) layer.ChangeColor(color);
        foreach (var (attached, _) in Attached()) attached.ChangeColor(color);
    }

    public void SetPartColor(Colour color) => ChangeColor(color);

    /// <summary>One of the sets of colours that its maker has chosen.</summary>
    public void ChangeColorPreset(int colorIdx) {
        m_iCurColorPreset = colorIdx;
        foreach (var layer in m_kGfxLayers) {
            if (!layer.Alive()) continue;
            if (layer is RD_GfxLayer_Particle particles) particles.ChangeColor(colorIdx);
            else if (layer is RD_GfxLayer_Particle_Baked baked) baked.ChangeColor(colorIdx);
        }
    }

    /// <summary>Sets a value of its particles' shaders, by <see cref="ShaderKey"/>, between the two that their maker allows.</summary>
    public void SetParticleShaderParam(int iShaderKey, float fRate) {
        foreach (var layer in m_kGfxLayers) {
            if (!layer.Alive()) continue;
            if (layer is RD_GfxLayer_Particle particles) particles.SetShaderParam((ShaderKey)iShaderKey, fRate);
            else if (layer is RD_GfxLayer_Ext_Indicator mark && (ShaderKey)iShaderKey == ShaderKey.SectorAngle) mark.SetOpening(fRate * 360);
        }
    }

    /// <summary>How far a fan is open.</summary>
    public void ChangeAngle(float fAngle, bool bChangeEndGfx = true) {
        if (bChangeEndGfx) m_fEndGfxAngle = fAngle;
        foreach (var layer in m_kGfxLayers) if (layer.Alive()) layer.ChangeAngle(fAngle, m_bSpecicalMapping);
    }

    /// <summary>The shape of effects that are a piece of a ring.</summary>
    public void SetFanRing(float outerRadius, float innerRadius, float angle) {
        foreach (var layer in m_kGfxLayers) if (layer.Alive()) layer.SetFanRing(outerRadius, innerRadius, angle);
    }

    /// <summary>How fast its layers move. Its lifetime stays; see <see cref="SetSimulateSpeed"/>.</summary>
    public void SetSpeed(float fSpeed) { foreach (var layer in m_kGfxLayers) if (layer.Alive()) layer.SetSimulationSpeed(fSpeed); }

    public void OpenStreamEffect(string texturePath, float intensity, float x, float y, Colour color) { }

    public void OpenStreamEffect(int iTextureId, float intensity, float x, float y, Colour color) { }

    /// <summary>A copy of the renderer's material for this effect alone: that of the layer which draws with it, if one does.</summary>
    internal Material? OwnMaterialOf(Renderer? renderer) {
        foreach (var layer in m_kGfxLayers) if (layer.Alive() && layer.RenderComp == renderer && layer.Changed() is { } shared) return shared;
        return renderer?.OwnMaterial();
    }

    // ---- leaning with its owner ----

    /// <summary>Leans as a unit does; a number below 1 ends that.</summary>
    public void EnableShearMatrix(long ownerUuid) {
        m_lOwnerUuid = ownerUuid;
        bool leans = RD_Utils.GetUnitInfo(ownerUuid).bEnableShear;
        foreach (var layer in m_kGfxLayers) if (layer.Alive()) layer.EnableShearMatrix(leans);
        foreach (var (attached, _) in Attached()) attached.EnableShearMatrix(ownerUuid);
    }

    /// <summary>Switched off, it forgets its owner.</summary>
    public void EnableShearMatrix(bool enable) => EnableShearMatrix(enable && m_lOwnerUuid >= 1 ? m_lOwnerUuid : -1);

    public void ApplyShearMatrix(Matrix4 matrix) { foreach (var layer in m_kGfxLayers) if (layer.Alive()) layer.ApplyShearMatrix(matrix); }

    // ---- lines ----

    /// <summary>Draws its lines between two places. With an update they follow.</summary>
    public void SetLineData(Transform? sourceTran, Vector3 sourceOffset, Transform? targetTran, Vector3 targetOffset, Vector3 targetPos, bool bUpdate = false) {
        foreach (var layer in m_kGfxLayers)
            if (layer is RD_GfxLayer_Line line && layer.Alive()) line.SetLineData(sourceTran, sourceOffset, targetTran, targetOffset, targetPos, bUpdate);
    }

    public void ChangeSourceData(Transform? sourceTran, Vector3 sourceOffset) {
        foreach (var layer in m_kGfxLayers) if (layer is RD_GfxLayer_Line line && layer.Alive()) line.ChangeSourceData(sourceTran, sourceOffset);
    }

    public void ChangeTargetData(Transform? targetTran, Vector3 targetOffset) {
        foreach (var layer in m_kGfxLayers) if (layer is RD_GfxLayer_Line line && layer.Alive()) line.ChangeTargetData(targetTran, targetOffset);
    }

    /// <summary>Lines are arcs from now on: where the highest point lies along the way, and how high it is, as parts of the length.</summary>
    public void SetArcLineData(float fMiddlePer, float fSidePer) {
        foreach (var layer in m_kGfxLayers) if (layer is RD_GfxLayer_Line line && layer.Alive()) line.SetArcLineData(fMiddlePer, fSidePer);
    }

    public void ClearLineData() { foreach (var layer in m_kGfxLayers) if (layer is RD_GfxLayer_Line line && layer.Alive()) line.ClearLineData(); }

    /// <summary>The ends of its first line.</summary>
    public void GetLineStartEndHelper(ref Vector3 start, ref Vector3 end) {
        foreach (var layer in m_kGfxLayers) {
            if (layer is not RD_GfxLayer_Line line || !layer.Alive()) continue;
            line.GetLineStartEnd(ref start, ref end);
            return;
        }
    }

    public void SetLineStartEndHelper(Vector3 start, Vector3 end) {
        foreach (var layer in m_kGfxLayers) if (layer is RD_GfxLayer_Line line && layer.Alive()) line.SetLineWithStartEnd(start, end);
    }
}
