/*
 * Takes the calls by which scripts mark scenes, samples and settings for a performance monitor,
 * and lets them pass without effect. Answers are constants and nothing is kept between calls, so
 * their order doesn't matter and a Begin needs no End. Only the two methods for deep tracking
 * leave a trace, a line in the log.
 */
using System.Collections;
using Engine;
using Vexmoor.Base;

namespace Client.Sdk;

/// <summary>What scripts tell a service that watches the game's speed. This build has none, so nothing comes of it.</summary>
public sealed class GPMUtil : Singleton<GPMUtil> {
    public void SetEnv(string channel) { }
    public override bool Init() => true;
    /// <summary>
    /// Ends at the first step without yielding, so whoever runs it as a coroutine has nothing to
    /// wait for.
    /// </summary>
    public IEnumerator TryInit() { yield break; }
    public void InitCallBack(bool result) { }
    public void SetUser(string userId) { }
    public void SetNetworkLatency(uint networkLatency) { }
    public void SetQuality(int quality) { }
    public void BeginSceneLoad(string sceneName) { }
    public void EndSceneLoad(string sceneName) { }
    public void BeginIgnore() { }
    public void EndIgnore() { }
    public void SetThreshold(int thresholdID, int threshold) { }
    public void AddCustomEvent(string eventName, string eventType, string paramKey, string paramValue) { }
    public float GetSDKData(int type) => 0;
    public void BeginDeepTracking() => Log.Info("GPM DeppTrace Start");
    public void EndDeepTracking() => Log.Info("GPM DeppTrace End");
    public void SetScreenShotEnabled(bool enable, bool exTrigger) { }
    public void SetScreenShotRatio(float ratio, bool exTrigger) { }
    public void SetStackEnabled(bool enable) { }
    public void SetStackDepthLimit(int depth) { }
    public void PushSample(string name) { }
    public void PopSample(string name) { }
    public bool UseGpm() => false;
}
