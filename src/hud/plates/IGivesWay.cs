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
}
