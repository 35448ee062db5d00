using System.Security.Cryptography;
using System.Text;
using Client.Base;
using Client.Net;
using Vexmoor;

namespace Client.Game;

// Paths, files and encrypted texts.
public static partial class UT_Utils {
    /// <summary>The path before its last dot; an empty text without one.</summary>
    public static string GetPathWithoutPostfix(string path) => path[..Math.Max(0, path.LastIndexOf('.'))];

    /// <summary>What follows the last dot.</summary>
    public static string GetPostfix(string path) {
        int dot = path.LastIndexOf('.');
        return dot < 0 ? "" : path[(dot + 1)..];
    }

    /// <summary>True when the text ends in Chinese.</summary>
    public static bool IsChinese(string text) => text is [.., >= '\u4e00' and <= '\u9fbb'] or [.., >= '\u4e00' and <= '\u9fbb', '\n'];

    /// <summary>Empties a folder, sub-folders only when asked to. The saved game and the client's log stay.</summary>
    public static void DeleteDirectory(string path, bool bDeleteDectory) {
        try {
            foreach (var entry in new DirectoryInfo(path).GetFileSystemInfos()) {
                if (entry is DirectoryInfo folder) {
                    if (bDeleteDectory) folder.Delete(true);
                } else if (entry.Name != "save.dat" && Path.GetFileNameWithoutExtension(entry.Name) != "ClientLog") entry.Delete();
            }
        } catch (Exception e) {
            GS_Debug.LogError($"Clear directory error:{e}");
        }
    }

    /// <summary>A question to the desktop's open-file dialog.</summary>
    public static OpenFileName CreateOpenFileName(string initialDir, string defExt, string filter) => new() {
        structSize = nint.Size == 8 ? 152 : 88,
        filter = filter,
        file = new string('\0', 256),
        maxFile = 256,
        fileTitle = new string('\0', 64),
        maxFileTitle = 64,
        initialDir = initialDir,
        title = "Open",
        defExt = defExt,
        flags = 0x80A08
    };

    /// <summary>AES in CBC mode; the key has 16, 24 or 32 bytes, the start value 16. Gives Base64.</summary>
    public static string Encrypt(string plainText, string key, string iv) {
        using var aes = Aes.Create();
        aes.Key = Encoding.UTF8.GetBytes(key);
        return Convert.ToBase64String(aes.EncryptCbc(Encoding.UTF8.GetBytes(plainText), Encoding.UTF8.GetBytes(iv)));
    }

    /// <summary>The opposite of <see cref="Encrypt"/>. What the program answers itself is plain behind its prefix.</summary>
    public static string Decrypt(string cipherText, string key, string iv) {
        if (RecoveryServerListAdapter.IsOwnResponse(cipherText)) return cipherText[RecoveryServerListAdapter.JsonPrefix.Length..];
        using var aes = Aes.Create();
        aes.Key = Encoding.UTF8.GetBytes(key);
        return Encoding.UTF8.GetString(aes.DecryptCbc(Convert.FromBase64String(cipherText), Encoding.UTF8.GetBytes(iv)));
    }
}
