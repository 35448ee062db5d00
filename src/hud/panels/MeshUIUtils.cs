using System.Numerics;
using Client.Content;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Client.Scripts;

namespace HUDUber;

/// <summary>Panels over moving things, for scripts: each has a number, and so has each node in it. What isn't there is left alone.</summary>
public static class MeshUIUtils {
    /// <summary>None until the first start.</summary>
    public static MeshUIManager? MeshUIManagerInst { get; private set; }

    static SceneObject? hidden;                         // what hovers over the world, while scripts hide it

    static MeshUIManager? Running => MeshUIManagerInst.Alive() ? MeshUIManagerInst : null;
    static Graphic? Node(int id, int node) => Running?.GetNode(id, node);

    static void Touch(int id, bool hasChanged) { if (hasChanged && Running?.GetPanel(id) is { } panel) panel.m_bDirty = true; }

    // ---- start and end ----

    /// <summary>Loads what panels need. The callback gets the numbers of a panel and of the image in it that was tapped.</summary>
    public static void InitMeshuiMgr(Action<int, int>? clickFun) {
        MeshUIManagerInst = MeshUIManager.Instance;
        MeshUIManagerInst.Init();
        MeshUIManagerInst.DispatchClickFun = clickFun;
    }

    public static void UnInitMeshuiMgr() {
        Running?.UnInit();
        if (Running != null) MeshUINodePool.Instance.Uninit();
    }

    internal static void ForgetScripts() {
        UnInitMeshuiMgr();
        Running?.ForgetScripts();
        if (hidden.Alive()) hidden.Active = true;
        hidden = null;
    }

    /// <summary>Panels can be added.</summary>
    public static bool IsReady() => Running is { IsRunning: true } manager && manager.IsReady();

    // ---- panels ----

    /// <summary>A new panel over something, by the number of its template; -1 when there can't be one now.</summary>
    public static int AddMeshUI(Transform? root, int prefabIndex) => Running?.AddMeshUI(root, prefabIndex) ?? -1;
    public static void RemoveMeshUI(int id) => Running?.RemoveMeshUI(id);
    public static void SetPanelRoot(int id, Transform? root) => Running?.SetPanelRoot(id, root);

    /// <summary>Higher ones are drawn first, below the others.</summary>
    public static void SetPanelPriority(int id, int priority) {
        if (Running?.GetPanel(id) is not { } panel) return;
        panel.m_iPriority = priority;
        panel.RefreshPriority();
    }

    public static void Fade(int id, float start, float end, float time) => Running?.GetPanel(id)?.StartFade(start, end, time);
    public static void SetPanelTransparency(int id, float value) => Running?.GetPanel(id)?.SetPanelTransparency(value);

    // ---- nodes ----

    public static void SetText(int id, int node, string? text) => Touch(id, Node(id, node)?.SetText(text) ?? false);
    public static void SetTextById(int id, int node, long textKey) => SetText(id, node, LanguageMain.Get(textKey));
    public static void SetColor(int id, int node, float r, float g, float b, float a) => Node(id, node)?.SetColor(new(r, g, b, a));
    public static void SetColorNogc(int id, int node, float r, float g, float b, float a) => SetColor(id, node, r, g, b, a);
    public static void SetFontSize(int id, int node, int size) => Touch(id, Node(id, node)?.SetFontSize(size) ?? false);
    public static void ChangeLayout(int id, int node, int type) => Touch(id, Node(id, node)?.ChangeLayout(type) ?? false);
    public static void SetActive(int id, int node, bool active) => Touch(id, Node(id, node)?.SetActive(active) ?? false);
    public static void SetRectXY(int id, int node, float x, float y) => Touch(id, Node(id, node)?.SetRectXY(x, y) ?? false);
    public static void SetRectWH(int id, int node, int width, int height) => Touch(id, Node(id, node)?.SetRectWH(width, height) ?? false);
    public static Vector2 GetRectWH(int id, int node) => Node(id, node)?.m_kRect.Size ?? default;
    public static void SetAnchor(int id, int node, float x, float y) => Touch(id, Node(id, node)?.SetAnchor(new(x, y)) ?? false);
    public static void SetPivot(int id, int node, float x, float y) => Touch(id, Node(id, node)?.SetPivot(new(x, y)) ?? false);

    /// <summary>A hidden node keeps its room.</summary>
    public static void SetContentShowState(int id, int node, bool isShown) => Node(id, node)?.SetContentShowState(isShown);

    /// <summary>Shows a loaded sprite.</summary>
    public static void SetImage(int id, int node, long resId) {
        if (Node(id, node) is not { } image || NewResourceManager.Instance.GetHandle(resId) is not { } handle) return;
        if (handle.GetAsset<Sprite>() is { } sprite) image.SetImage(sprite, sprite.Name);
        else Log.Error($" Failed Get Texture2D  ResId {resId}");
    }

    /// <summary>
    /// A bit for each node, from the panel itself on; the 65th node has the first bit again.
    /// Without the first one the others stay as they are.
    /// </summary>
    public static void SetActiveMask(int id, ulong mask) {
        if (Running?.GetPanel(id) is not { } panel) return;
        for (int i = 0; i < panel.m_kNodeList.Count; i++) {
            bool active = (mask >> (i % 64) & 1) != 0;
            Touch(id, panel.m_kNodeList[i].SetActive(active));
            if (i == 0 && !active) return;
        }
    }

    /// <summary>Plays an animation on an image.</summary>
    public static void PlayAnim(int id, int node, string name) => Node(id, node)?.PlayMeshUIAnim(name);
    public static void StopAnim(int id, int node, bool force) => Node(id, node)?.StopMeshUIAnim(force);

    // ---- all of them ----

    /// <summary>All that hovers over the world.</summary>
    public static void SetMeshCanvasRectVisible(bool isVisible) {
        if (Client.Stage.LC_WorldManager.Instance.m_kUIHUDRect is not { } canvas) return;
        canvas.SceneObject.Active = isVisible;
        hidden = isVisible ? null : canvas.SceneObject;
    }
    public static void SetScene3DMode(bool is3D) => Running?.SetScene3DMode(is3D);
    public static void SetHud3DDistConfig(float scaleMin, float scaleMax, float maxDisplayDist) =>
        Running?.SetHud3DDistConfig(scaleMin, scaleMax, maxDisplayDist);
    public static Hud3DDistanceConfig GetHud3DDistConfig() => Running?.GetHud3DDistConfig() ?? default;
}
