using Client.Scripts;

namespace Client.Tools;

/// <summary>What scripts see of the tools in every game.</summary>
[Export(typeof(RodavadEzovCharacterPanelContent))]
static partial class Exports;
