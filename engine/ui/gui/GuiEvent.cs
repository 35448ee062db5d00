using Engine.Inputs;

namespace Engine.UI;

/// <summary>What an input pass is about.</summary>
enum GuiEventKind { None, Down, Up, Move, Wheel, Key }

/// <summary>Something that the mouse or the keyboard did. Pixels from the upper left.</summary>
record struct GuiEvent(GuiEventKind Kind, Vector2 Position, int Button = 0, Vector2 Wheel = default, Stroke Stroke = default);

/// <summary>A control or window of one component: over it a press belongs to nobody else.</summary>
readonly record struct GuiSpot(Rect Place, int Owner, int Window);
