using Engine.Scenes;

namespace Client.UI;

/// <summary>One of the events of a control. Listeners can also stand in its template.</summary>
public sealed class ClickEventClass : UIEvent;
