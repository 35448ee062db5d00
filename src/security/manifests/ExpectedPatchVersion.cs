namespace Tq5.Security;

/// <summary>The version that a patch layer must have. The patch is -1 when nobody could read it, and then no layer fits.</summary>
public sealed record ExpectedPatchVersion(uint Engine, uint Game, long Patch, string Version);
