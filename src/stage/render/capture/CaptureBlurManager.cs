using System.Collections;
using Client.Base;
using Engine;
using Engine.Graphics;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Stage;

/// <summary>Gives panels a blurred still of the game to lie over.</summary>
public sealed class CaptureBlurManager : SingletonBehaviour<CaptureBlurManager> {
    const float TimeOut_Max = 0.3f;

    DualKawaseBlurPass? _blur;
    Action<RenderTexture?>? _OnRenderFinish;
    RenderTexture? renderTexture;                       // of the request that waits
    float _timeout;

    public void Init(Material? kBlurMaterial) {
        if (kBlurMaterial.Alive()) _blur = new(kBlurMaterial);
        else GS_Debug.LogError("[CaptureBlurManager] Init 失败: kBlurMaterial 为 null");
    }

    public void UnInit() {
        Finish(null);
        _blur = null;
    }

    /// <summary>
    /// The callback gets the picture a frame later, and gives it back by <see cref="ReleaseRT"/>; none when there is none.
    /// A request that still waits ends without one.
    /// </summary>
    public void DrawCurrentFrame(float blurSize, bool includeUI, Action<RenderTexture?>? callback) {
        var before = Release(null);
        if (_blur == null) {
            GS_Debug.LogError("[CaptureBlurManager] DrawCurrentFrame 失败: _material 为 null，请先调用 Init 方法");
            before.Answer(null);
            callback.Answer(null);
            return;
        }
        renderTexture = new(Math.Max(1, Screen.Width), Math.Max(1, Screen.Height)) { Name = "CameraTexture" };
        (_OnRenderFinish, _timeout) = (callback, TimeOut_Max);
        var wanted = CaptureScreenSettings.Instance;
        (wanted.targetTexture, wanted.enable, wanted.captureWithUI, wanted.captureSize) = (renderTexture, true, includeUI, blurSize);
        if (includeUI) StartRoutine(TakeWhole(renderTexture));
        before.Answer(null);                            // it may ask anew, and end this one in turn
    }

    /// <summary>Nobody waits for it any more.</summary>
    public void Cancel(Action<RenderTexture?> callback) { if (_OnRenderFinish == callback) { _OnRenderFinish = null; Finish(null); } }

    /// <summary>Takes a picture back.</summary>
    public void ReleaseRT(RenderTexture? picture) => picture?.DestroyNow();

    protected override void OnUpdate() {
        if (!renderTexture.Alive()) return;
        var wanted = CaptureScreenSettings.Instance;
        if (!wanted.enable) {
            _blur?.Render(renderTexture, wanted.captureSize);
            Finish(renderTexture);
        } else if (Gpu.DrawsFrames && (_timeout -= Math.Min(Time.Delta, TimeOut_Max / 3)) < 0) {         // however long a frame takes, some cameras draw before
            GS_Debug.LogError("CaptureScreenFeature Timeout after: {0} sec", TimeOut_Max);
            Finish(renderTexture);
        }
    }

    IEnumerator TakeWhole(RenderTexture picture) {
        yield return Wait.EndOfFrame;
        var wanted = CaptureScreenSettings.Instance;
        if (wanted.targetTexture != picture || !picture.Alive()) yield break;
        CommandList.Now.Blit(RenderTexture.Screen, picture);
        wanted.enable = false;
    }

    void Finish(RenderTexture? picture) => Calls.Answer(Release(picture), picture);

    // Nothing is under way any more. Gives who waits, and is still to be told.
    Action<RenderTexture?>? Release(RenderTexture? picture) {
        var (waiting, texture) = (_OnRenderFinish, renderTexture);
        (_OnRenderFinish, renderTexture) = (null, null);
        var wanted = CaptureScreenSettings.Instance;
        if (texture != null && wanted.targetTexture == texture) (wanted.enable, wanted.targetTexture) = (false, null);
        if (picture == null || waiting == null) texture?.DestroyNow();
        return waiting;
    }
}
