using System.Security.Cryptography;
using System.Text;
using Engine;

namespace Client.Net;

/// <summary>
/// Who plays here, for servers: a name that stays. Each game that runs on this machine takes the first page that no other one holds, so two at
/// a time are two players, and one that was killed is the same again.
/// </summary>
sealed class PlayerPage : IDisposable {
    const int Most = 100;

    readonly FileStream? file;

    public PlayerPage(string folder) {
        try {
            file = Take(folder);
            Name = new StreamReader(file).ReadToEnd();
            if (Name != "") return;
            Name = MakeName();
            file.Write(Encoding.ASCII.GetBytes(Name));
            file.Flush();
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            if (string.IsNullOrEmpty(Name)) Name = MakeName();
            Log.Error($"Servers won't know this player the next time: {e.Message}");
        }
    }

    public string Name { get; }

    // Others read it over her head. Long enough that no two of a full town share a figure.
    static string MakeName() => "Guest " + RandomNumberGenerator.GetHexString(8);

    static FileStream Take(string folder) {
        for (int number = 1; ; number++) {
            try {
                return new FileStream(Path.Combine(folder, $"player{number}"), FileMode.OpenOrCreate, FileAccess.ReadWrite, FileShare.None);
            } catch (IOException) when (number < Most) {
                // Somebody plays with this one.
            }
        }
    }

    public void Dispose() => file?.Dispose();
}
