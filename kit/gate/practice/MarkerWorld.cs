using System.Numerics;
using Kestrix.Protocol;

namespace Gate;

/// <summary>
/// Entities that walk in circles around every avatar. From time to time the oldest one leaves and a new one comes.
/// </summary>
sealed class MarkerWorld(string type, int count) {
    static readonly TimeSpan step = TimeSpan.FromMilliseconds(50);
    static readonly TimeSpan life = TimeSpan.FromSeconds(2);

    /// <summary>Class of the client that shows the entities.</summary>
    public string Type => type;

    public void Show(Session session) {
        var markers = new Queue<int>();
        int next = 0;
        for (int i = 0; i < count; i++) Come(0);
        Step(0);

        void Step(int number) => session.After(step, () => {
            if (number % (life / step) == life / step - 1) {
                session.Call("DelegateDestroyEntity", Id(session, markers.Dequeue()));
                Come(number);
            }
            foreach (int marker in markers) {
                (Vector3 position, float yaw) = Place(marker, number + 1);
                session.Send("propertySync2Client", new PropertySyncClientMessage {
                    Ownerid = ByteString.CopyFromUtf8(Id(session, marker)),
                    Propertyid = 0,
                    Optype = 8, // a system message
                    Name = ByteString.CopyFrom(EntityImages.MoveTo(position, yaw)),
                });
            }
            Step(number + 1);
        });

        void Come(int number) {
            markers.Enqueue(next);
            (Vector3 position, float yaw) = Place(next, number);
            session.Send("createClientEntity", new ClientEntityInfo {
                Type = ByteString.CopyFromUtf8(type),
                EntityId = ByteString.CopyFromUtf8(Id(session, next++)),
                Info = ByteString.CopyFrom(EntityImages.At(position, yaw)),
            });
        }
    }

    static string Id(Session session, int marker) => LoginTickets.IdOf($"{session.Name} {marker}", "marker");

    /// <summary>All go round at one speed and never meet. One place stays free: the next one comes there.</summary>
    (Vector3 Position, float Yaw) Place(int marker, int number) {
        float radius = 4 + marker % 3 * 0.5f;
        float angle = marker % (count + 1) * MathF.Tau / (count + 1) + number * 0.012f;
        return (new Vector3(radius * MathF.Sin(angle), 0, radius * MathF.Cos(angle)), angle * 180 / MathF.PI + 90);
    }
}
