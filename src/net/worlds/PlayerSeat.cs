using Engine;

namespace Client.Net;

/// <summary>
/// Which of the games that run on this machine at a time this one is: it takes the first seat that no other one holds. So two are two players, and one that
/// was killed is the same again.
/// </summary>
sealed class PlayerSeat : IDisposable {
    const int Most = 100;

    readonly FileStream? file;

    public PlayerSeat(string folder) {
        for (Number = 1; ; Number++) {
            try {
                file = new FileStream(Path.Combine(folder, $"player{Number}"), FileMode.OpenOrCreate, FileAccess.ReadWrite, FileShare.None);
                return;
            } catch (IOException) when (Number < Most) {
                // Somebody plays with this one.
            } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
                Log.Error($"Two games at a time would be the same player: {e.Message}");
                Number = 1;
                return;
            }
        }
    }

    /// <summary>From 1 on.</summary>
    public int Number { get; }

    /// <summary>What a secret or a setting of this machine is called for this seat.</summary>
    public string Of(string name) => Number == 1 ? name : $"{name}-{Number}";

    public void Dispose() => file?.Dispose();
}
