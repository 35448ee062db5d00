using System.Numerics;
using Bay;
using Engine;

namespace Client.Bay;

/// <summary>
/// Somebody whom the player sees in the town. The server tells a place ten times a second; "bay/person.lua" does the interpolation, so that nobody
/// jerks.
/// </summary>
public sealed class Neighbour {
    const float Haste = 7;

    readonly TownspersonOnClient person;
    string? look, called;
    float speed;
    Vector3 place;

    internal Neighbour(TownspersonOnClient person) {
        (this.person, look, called, Face) = (person, person.Look, person.Called, person.Yaw);
        person.Waved += Wave;
    }

    void Wave() => Waved.Tell();

    /// <summary>Somebody else shows it from now on.</summary>
    internal void Forget() => person.Waved -= Wave;

    /// <summary>It answers a greeting.</summary>
    public event Action? Waved;

    /// <summary>It has put on something else, or calls itself something else: who comes for the first time does so a moment later.</summary>
    public event Action? Dressed;

    /// <summary>Which of the people it is: its looks and words. "hero" is another player.</summary>
    public string Who => person.Who ?? "";

    /// <summary>Which of several of a kind it is, from 1: always the same one, however often they come and go.</summary>
    public int Which => person.Which;

    /// <summary>By which name the town knows a player, which nobody else has; empty for others. That of a guest is a long number.</summary>
    public string Name => person.Title ?? "";

    /// <summary>What a player calls herself, as her scripts have told it in <see cref="TownWorld.Called"/>; until then, and without it, her name.</summary>
    public string Called => person.Called is { Length: > 0 } given ? given : Name;

    /// <summary>What a player wears, as the scripts of its game have told it.</summary>
    public string Look => person.Look ?? "";

    /// <summary>In metres a second.</summary>
    public float Speed => person.Speed;

    // Where it was last seen; whoever shows it leads it there.
    public float X => person.Position.X;
    public float Y => person.Position.Y;
    public float Z => person.Position.Z;

    /// <summary>Where it looks, in degrees.</summary>
    public float Face { get; private set; }

    /// <summary>Another number as soon as it is elsewhere, looks elsewhere or has another speed.</summary>
    public int Changes { get; private set; }

    internal string Id => person.Id;

    internal void Glide(float seconds) {
        float before = Face;
        Face += MathF.IEEERemainder(person.Yaw - Face, 360) * (1 - MathF.Exp(-Haste * seconds));
        if ((Speed, person.Position) != (speed, place) || Face != before) (speed, place, Changes) = (Speed, person.Position, Changes + 1);
        if (look == person.Look && called == person.Called) return;
        (look, called) = (person.Look, person.Called);
        Dressed.Tell();
    }
}
