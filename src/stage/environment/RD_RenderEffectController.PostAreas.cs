using System.Numerics;
using Engine;

namespace Client.Stage;

// A map has areas with looks of their own. Whoever enters one sees it come, from whatever was there at that moment.
public sealed partial class RD_RenderEffectController {
    /// <summary>Metres between two looks: whoever has come so far at once finds the look of that place there already.</summary>
    const float Ride = 100;

    /// <summary>Where nobody is, for areas while there is no player.</summary>
    public static readonly Vector3 invalidPosition = new(-1000000, 0, -1000000);

    /// <summary>Areas have looks of their own.</summary>
    [Stored] public bool enablePostArea;
    /// <summary>Seconds until the scene's own look is back.</summary>
    [Stored] public float transitionTime = 5;
    [Stored] public List<RD_PostProcessArea?>? m_kPostAreas;

    /// <summary>The area whose look is there, or comes.</summary>
    public RD_PostProcessArea? m_kCurPostArea;

    readonly List<RD_PostProcessArea> m_kActivePostAreas = [];
    readonly HashSet<int> m_kPostAreaActiveTriggers = [];
    PostProcessAreaData? m_kDefaultPostAreaData, m_kCurPostAreaData, m_kSrcPostAreaData, m_kDstPostAreaData;
    bool m_bIsSwitchingPostArea;
    double m_fPostAreaLerpBeginTime;
    Vector3 lastPlace = invalidPosition;                // of the player

    public void AddPostProcessArea(RD_PostProcessArea? area) {
        m_kPostAreas ??= [];
        if (area.Alive() && !m_kPostAreas.Contains(area)) m_kPostAreas.Add(area);
    }

    /// <summary>Areas with this number are there wherever the player is.</summary>
    public void SetPostAreaTrigger(int triggerIndex, bool active) {
        if (active) m_kPostAreaActiveTriggers.Add(triggerIndex); else m_kPostAreaActiveTriggers.Remove(triggerIndex);
    }

    void InitialiseAreas() {
        m_kDefaultPostAreaData = new() { m_kPostEffectMat = CopyOf(m_kPostEffectMat), m_kLutMat = CopyOf(m_kLutMat) };
        TakeOwnLook(m_kDefaultPostAreaData);
        m_kCurPostAreaData = NewData();
        m_kSrcPostAreaData = NewData();
        m_kDstPostAreaData = m_kDefaultPostAreaData;
        isRampStale = true;

        PostProcessAreaData NewData() {
            var data = new PostProcessAreaData { m_kPostEffectMat = CopyOf(m_kPostEffectMat), m_kLutMat = CopyOf(m_kLutMat) };
            data.CopyValue(m_kDefaultPostAreaData, false);
            return data;
        }
    }

    /// <summary>The next start is as the first: whoever stands in an area then enters it.</summary>
    void ForgetAreaData() {
        foreach (var data in new[] { m_kDefaultPostAreaData, m_kCurPostAreaData, m_kSrcPostAreaData }) {
            data?.m_kPostEffectMat.Destroy();
            data?.m_kLutMat.Destroy();
        }
        m_kDefaultPostAreaData = m_kCurPostAreaData = m_kSrcPostAreaData = m_kDstPostAreaData = null;
        m_kCurPostArea = null;
        m_bIsSwitchingPostArea = false;
        m_kActivePostAreas.Clear();
    }

    /// <summary>Or back: somebody has changed <see cref="enablePostArea"/> while the look is on.</summary>
    void SwitchToAreas() {
        if (enablePostArea && isGrey && m_kLutMat is { } own) SetSaturation(own, colourfulness);         // areas begin with its colours
        ForgetAreaData();
        TakeMaterials();
        SetBloomQuality((int)m_kCurQualityGradeType);
    }

    void TakeOwnLook(PostProcessAreaData data) {
        data.sceneColor = sceneColor;
        data.playerColor = playerColor;
        data.shadowColor = shadowColor;
        data.enableFog = enableFog;
        data.transitionTime = transitionTime;
        data.fogDensity = fogDensity;
        data.fogFalloff = fogFalloff;
        data.heightOffset = heightOffset;
        data.endDistance = endDistance;
        data.SetGradients(heightFogGradient, distanceFogGradient);
    }

    /// <summary>Scripts change the scene's own look while it runs: by the hour, by the weather.</summary>
    void FollowOwnLook() {
        if (m_kDefaultPostAreaData is not { } own) return;
        bool isSame = own.enableFog == enableFog
            && own.sceneColor == sceneColor && own.playerColor == playerColor && own.shadowColor == shadowColor
            && own.fogDensity == fogDensity && own.fogFalloff == fogFalloff && own.heightOffset == heightOffset && own.endDistance == endDistance
            && own.heightFogGradient == heightFogGradient && own.distanceFogGradient == distanceFogGradient;
        if (isSame) return;
        TakeOwnLook(own);
        if (m_kDstPostAreaData != own || m_bIsSwitchingPostArea) return;
        m_kCurPostAreaData!.CopyValue(own, false);
        LayGreyOver();
    }

    // One frame looks who is where, the next one sends what came of it.
    void UpdateAreas() {
        if (m_kCurPostAreaData is not { } now) return;
        if (Time.Frame % 2 == 0) { SwitchAreas(now); return; }
        if (!now.m_bIsDirty) return;
        now.m_bIsDirty = false;
        isRampStale = true;
        SendColours(now.shadowColor, now.sceneColor, now.playerColor);
        ChangePostEffectFog();
    }

    void SwitchAreas(PostProcessAreaData now) {
        var place = player.Alive() ? player.Position : invalidPosition;
        bool isRide = place != invalidPosition && lastPlace != invalidPosition && Vector3.Distance(place, lastPlace) > Ride;
        lastPlace = place;
        if (HaveAreasChanged(place)) {
            if (m_bIsSwitchingPostArea) now.InterruptSwitchAction(m_kSrcPostAreaData!, m_kDstPostAreaData!);
            m_kSrcPostAreaData!.CopyValue(now, true);
            if (isGrey && m_kSrcPostAreaData.m_kLutMat is { } colours) SetSaturation(colours, colourfulness);
            m_kCurPostArea = m_kActivePostAreas.Count > 0 ? m_kActivePostAreas[^1] : null;
            m_kDstPostAreaData = m_kCurPostArea?.data ?? m_kDefaultPostAreaData;
            if (m_kDstPostAreaData != m_kDefaultPostAreaData) m_kDstPostAreaData!.Around = m_kDefaultPostAreaData;
            (m_bIsSwitchingPostArea, m_fPostAreaLerpBeginTime) = (true, isRide ? double.NegativeInfinity : Time.Game);
        }
        if (!m_bIsSwitchingPostArea) return;
        float passed = (float)(Time.Game - m_fPostAreaLerpBeginTime), whole = m_kDstPostAreaData!.transitionTime;
        if (whole > 0 && passed <= whole) now.LerpValue(m_kSrcPostAreaData!, m_kDstPostAreaData, passed / whole);
        else {
            m_bIsSwitchingPostArea = false;
            now.CopyValue(m_kDstPostAreaData, false);
        }
        LayGreyOver();
    }

    bool HaveAreasChanged(Vector3 place) {
        bool changed = false;
        for (int i = m_kActivePostAreas.Count - 1; i >= 0; i--) {
            if (IsActive(m_kActivePostAreas[i], place)) continue;
            m_kActivePostAreas.RemoveAt(i);
            changed = true;
        }
        for (int i = 0; m_kPostAreas != null && i < m_kPostAreas.Count; i++) {
            if (m_kPostAreas[i] is not { } area || !area.Alive()) { m_kPostAreas.RemoveAt(i--); continue; }
            if (!IsActive(area, place) || m_kActivePostAreas.Contains(area)) continue;
            m_kActivePostAreas.Add(area);
            changed = true;
        }
        return changed;
    }

    bool IsActive(RD_PostProcessArea area, Vector3 place) => area.Alive() && (m_kPostAreaActiveTriggers.Contains(area.triggerIndex) || area.IsInArea(place));
}
