using System.Text;
using System.Text.Json;
using Engine;
using Engine.Net;

namespace Client.Net;

/// <summary>
/// Lets a player into a world on another machine: the ticket of the account that she has signed in with, or else that of a guest, which
/// the web services beside the world give to each installation.
/// </summary>
sealed record WorldTicket(string Account, string Name, string Text) {
    const int PatienceSeconds = 8;

    /// <summary>Who has signed in, set by whoever signs players in; none for nobody.</summary>
    public static Func<WorldTicket?> SignedIn { get; set; } = static () => null;

    /// <summary>What tells this installation from others, set in the same place.</summary>
    public static Func<string> Installation { get; set; } = static () => "";

    /// <summary>Somebody may have signed in, as the same place tells.</summary>
    public static event Action? Changed;

    public static void Change() => Changed.Tell();

    /// <summary>An account is gone for good, as the same place tells.</summary>
    public static event Action<string>? Closed;

    public static void Close(string account) => Closed.Tell(account);

    /// <summary>Tells one on the main thread, or none when nobody answers. The gate is host:port.</summary>
    public static void Ask(string gate, Action<WorldTicket?> told) {
        if (SignedIn() is { } known) told(known);
        else PracticeOrigins.UseSoon(PracticeOrigins.Beside(gate), PracticeOrigins.GateKey, isThere => {
            if (!isThere) told(null);
            else if (SignedIn() is { } late) told(late);            // accounts were away when the game began
            else AskAsGuest(told);
        });
    }

    static void AskAsGuest(Action<WorldTicket?> told) {
        var request = new WebRequest(DeploymentOrigins.Web[0] + "/sdk/login", "POST") {
            Body = Encoding.ASCII.GetBytes($"channel_id=3&identity={Uri.EscapeDataString(WorldServer.Seat.Of(Installation()))}"),
            TimeoutSeconds = PatienceSeconds
        };
        request.SetHeader("Content-Type", "application/x-www-form-urlencoded");
        request.Completed += () => told(Read(request));
        request.Send();
    }

    static WorldTicket? Read(WebRequest answer) {
        try {
            if (!answer.Succeeded) throw new FormatException(answer.Error);
            using var text = Json.Parse(answer.Text!);
            var data = text.RootElement.GetProperty("data");
            return new(data.GetProperty("account_id").GetString()!, data.GetProperty("account_name").GetString()!, data.GetProperty("token").GetString()!);
        } catch (Exception e) when (e is FormatException or JsonException or KeyNotFoundException or InvalidOperationException) {
            Log.Warning($"Guests get no ticket: {e.Message}");
            return null;
        }
    }
}
