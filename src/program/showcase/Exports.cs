using Client.Scripts;

namespace Client.Showcase;

/// <summary>What the scripts of showcases see besides all that a game's scripts do.</summary>
[Export(typeof(SightField), typeof(LevelPieces), typeof(WorldFlight), typeof(ProbeBalls), typeof(GameSound), typeof(GameAround))]
static partial class Exports;
