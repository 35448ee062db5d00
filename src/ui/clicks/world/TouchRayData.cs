using Engine.Collisions;
using Game.Collider;

namespace Client.UI;

/// <summary>What a point of the screen means in the world: a unit, or the ground.</summary>
public readonly record struct TouchRayData(MyTouchType touchType, CastHit RayHit, CP_ColliderBase? HitComponent);
