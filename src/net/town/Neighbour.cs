using System.Numerics;
using Bay;

namespace Client.Net;

/// <summary>Somebody whom the player sees in the town. The server tells a place ten times a second; in between this one glides there.</summary>
public sealed class Neighbour {
    const float Haste = 7;

    readonly TownspersonOnClient person;
    Vector3 place;

    internal Neighbour(TownspersonOnClient person) {
        (this.person, place, Face) = (person, person.Position, person.Yaw);
        person.Waved += () => Waved?.Invoke();
    }

    /// <summary>It answers a greeting.</summary>
    public event Action? Waved;

    /// <summary>Which of the people it is: its looks and words.</summary>
    public string Who => person.Who ?? "";

    /// <summary>In metres a second.</summary>
    public float Speed => person.Speed;

    public float X => place.X;
    public float Y => place.Y;
    public float Z => place.Z;

    /// <summary>Where it looks, in degrees.</summary>
    public float Face { get; private set; }

    internal string Id => person.Id;

    internal void Glide(float seconds) {
        float part = 1 - MathF.Exp(-Haste * seconds);
        place = Vector3.Lerp(place, person.Position, part);
        Face += MathF.IEEERemainder(person.Yaw - Face, 360) * part;
    }
}
