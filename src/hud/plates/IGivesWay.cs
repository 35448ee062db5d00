using System.Numerics;
using Engine;

namespace Client.Hud;

/// <summary>Hovers over the world, and isn't shown behind what is solid, nor where it would lie over something nearer.</summary>
interface IGivesWay {
    /// <summary>How much should be seen of it: 1 all, 0 nothing.</summary>
    float Wanted { get; set; }
    /// <summary>How much is seen of it now.</summary>
    float Shown { get; }
    /// <summary>Seconds that there must still be room for it before it comes back.</summary>
    float Rest { get; set; }
    /// <summary>Something solid stands between it and the eye.</summary>
    bool IsBehindWall { get; set; }
    /// <summary>How it goes over the canvas.</summary>
    CanvasWay Way { get; set; }
}

/// <summary>Where something was on the canvas in a frame, and how many units it went in a second.</summary>
record struct CanvasWay(Vector2 Place, Vector2 Speed, int Frame) {
    const float Trust = 15;                              // a single frame may tremble: each counts so much in a second

    /// <summary>It is there in this frame. Who wasn't seen in the one before has come from nowhere.</summary>
    public readonly CanvasWay To(Vector2 place, float delta) {
        if (Frame == Time.Frame) return this;
        if (Frame != Time.Frame - 1 || delta <= 0) return new(place, default, Time.Frame);
        return new(place, Vector2.Lerp(Speed, (place - Place) / delta, Math.Min(1, delta * Trust)), Time.Frame);
    }
}
