using Kestrix.Common;
using Kestrix.Common.Entity;

[assembly: EntityDefinition]

namespace Gate;

/// <summary>An entity for the session in the terminal, where nobody sees it.</summary>
public class PracticeMarker(string? entityId) : ClientArenaEntity(entityId);
