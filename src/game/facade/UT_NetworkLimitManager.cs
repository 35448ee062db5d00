/*
 * Adjusts the shared download limiter from its own count of received bytes. OnUpdate has to be
 * called regularly and starts Measure once the interval has passed; Measure publishes the speed in
 * JobDefine and then decides about the limit. previousBytes and previousTime mark where the last
 * measured span ended, and lastDeltaBytes is the size of the last one that reached the decision.
 */
using Client.Net;
using Engine;
using Vexmoor.Base;
using Vexmoor.Runtime.Resource.JobManagerSystem;
using ZkAsset;

namespace Client.Game;

/// <summary>
/// Measures once a second how fast content arrives. Raises the limit of the downloads while they come near it, and lowers
/// it when the answers of the game server take longer.
/// </summary>
public class UT_NetworkLimitManager : Singleton<UT_NetworkLimitManager> {
    const long initialLimitBps = 20971520, minLimitBps = 102400, maxLimitBps = 10485760, stepSize = 1024000;
    const float checkInterval = 1, upperThreshold = 0.8f, lowerThreshold = 0.5f, stepDownFactor = 0.7f, rttThresholdMs = 150;

    long previousBytes, lastDeltaBytes;
    float previousTime;

    static GlobalDownRateLimiter Limiter => GlobalDownRateLimiter.Instance;

    public UT_NetworkLimitManager() => Limiter.Init(initialLimitBps, 1);

    public void OnUpdate() {
        float now = (float)Time.Real;
        if (now - previousTime >= checkInterval) Measure(now - previousTime, now);
    }

    void Measure(float elapsed, float now) {
        long total = Limiter.GetTotalDownloadedBytes(), delta = total - previousBytes;
        if (delta <= 0) { (JobDefine.DownSpeed, JobDefine.Bandwidth) = (0, 0); return; }
        float speed = delta / elapsed;
        (JobDefine.DownSpeed, JobDefine.Bandwidth) = (speed / 1024, speed * 8 / 1048576);
        (previousBytes, previousTime) = (total, now);
        if (speed < minLimitBps) return;
        Limiter.GetRemainingDownloadBytes(out ulong remaining);
        // With 2000000 bytes last time and 600000 left, half of the former is more, so the tail of
        // a download leaves the limit alone.
        if (remaining != 0 && lastDeltaBytes > 0 && lastDeltaBytes * lowerThreshold > remaining) {
            Log.Info($" [Adaptive] Remaining download bytes {remaining} is less than 50% of last delta bytes {lastDeltaBytes}, waiting for more data.");
            return;
        }
        lastDeltaBytes = delta;
        float limit = Limiter.GetLimitBps();
        if (speed >= limit * upperThreshold) SetLimit(limit + stepSize);
        // Starts from the limit as read above, so slow answers override a raise: 5000000 becomes
        // 3500000, not 70% of 6024000.
        if (NW_VUVNetworkManager.Instance.m_iDownRtt > rttThresholdMs) SetLimit(limit * stepDownFactor);
    }

    static void SetLimit(float limit) => Limiter.SetLimitBps((ulong)Math.Clamp((long)limit, minLimitBps, maxLimitBps));
}
