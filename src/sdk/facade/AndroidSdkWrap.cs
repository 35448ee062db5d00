using Client.Base;
using Engine;

namespace Client.Sdk;

/// <summary>The platform of a phone. Without its library no file work begins here, which is told at once.</summary>
public sealed class AndroidSdkWrap : QorvSDKProxy {
    public const string Camera = "android.permission.CAMERA", Microphone = "android.permission.RECORD_AUDIO",
        FineLocation = "android.permission.ACCESS_FINE_LOCATION",
        CoarseLocation = "android.permission.ACCESS_COARSE_LOCATION",
        ExternalStorageRead = "android.permission.READ_EXTERNAL_STORAGE",
        ExternalStorageWrite = "android.permission.WRITE_EXTERNAL_STORAGE";

    public override void InitNativeSDK() => Log.Info("[AndroidSdkWrap] Recovery build skips proprietary activity");

    /// <summary>The engine records no sound.</summary>
    public override bool ReqRecordAudioPermission() => false;

    public override void ReqStartDownFile(string url, string savePath, string hash, Action<float, float>? progressCallback, Action<bool>? callback) {
        base.ReqStartDownFile(url, savePath, hash, progressCallback, callback);
        callback.Answer(false);
    }

    public override void VerifyZipFile(string path, string hash, Action<bool>? callback) {
        base.VerifyZipFile(path, hash, callback);
        callback.Answer(false);
    }

    public override void ReqUnzipFile(string savePath, string zipPath, Action<bool>? callback) {
        base.ReqUnzipFile(savePath, zipPath, callback);
        callback.Answer(false);
    }

    /// <summary>A desktop asks for none of these, but the microphone can't be had.</summary>
    public bool CheckPermission(string permission) {
        bool isGranted = permission != Microphone;
        Log.Info(isGranted ? "[AndroidSdkWrap] Permission granted" : "[AndroidSdkWrap] Permission not granted");
        return isGranted;
    }
}
