using Client;
using Engine;
using Vexmoor;
using Engine.Scenes;

namespace Client.Game;

/// <summary>Receives texts that are sent to the game from outside. None of them is run: each is only logged as refused.</summary>
public class LuaRemoteCommand : Component {
    public void OnCommandReceived(string command) => GS_Debug.LogError((object)("LuaRemoteCommand：明文调用LuaDoString已被禁止：" + command));
}

/// <summary>Tells which script files of a folder were saved, for taking them into use while somebody works on them.</summary>
public class DirectoryWatcher {
    static readonly List<FileSystemWatcher> all = [];   // they go on without whoever made them

    public DirectoryWatcher(string dirPath, FileSystemEventHandler handler) {
        if (!Directory.Exists(dirPath)) return;
        var watcher = new FileSystemWatcher(dirPath, "*.lua") {
            IncludeSubdirectories = true, NotifyFilter = NotifyFilters.LastWrite, InternalBufferSize = 10240
        };
        watcher.Changed += handler;
        watcher.EnableRaisingEvents = true;
        all.Add(watcher);
    }
}
