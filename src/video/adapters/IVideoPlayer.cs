using Engine.Scenes;

namespace Vexmoor.Base;

/// <summary>What the film manager asks of a player. Without a film nothing happens, and answers are false or 0.</summary>
public interface IVideoPlayer {
    /// <summary>An element of the interface shows the film.</summary>
    void SetDisplayTarget(Transform? targetDisplayTransform);
    /// <summary>A mesh shows the film.</summary>
    void SetDisplayTargetToMesh(Transform? targetDisplayTransform);
    void OpenMedia(string path, bool autoPlay, bool loop, PlayerPathType pathType);
    /// <summary>The second one comes at the end, and when the film can't be shown.</summary>
    void SetEventCallbacks(Action? onStarted, Action? onFinished);
    void Play();
    void Pause();
    void Resume();
    void Stop();
    void Seek(double seconds);
    void SetPlaybackRate(float fSpeed);
    bool IsPlaying();
    bool IsPaused();
    /// <summary>In seconds.</summary>
    double GetDuration();
    void CloseMedia();
}
