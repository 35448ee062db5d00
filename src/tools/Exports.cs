using Client.Scripts;

namespace Client.Tools;

/// <summary>What scripts see of the tools.</summary>
[Export(typeof(RodavadEzovCharacterPanelContent))]
static partial class Exports;
