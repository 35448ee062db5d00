namespace Client.Hud;

/// <summary>Hovers over the world, and isn't shown where it would lie over something nearer.</summary>
interface IGivesWay {
    /// <summary>How much should be seen of it: 1 all, 0 nothing.</summary>
    float Wanted { get; set; }
}
