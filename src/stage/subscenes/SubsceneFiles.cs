using Engine;
using Format;
using Vexmoor.Base;

namespace Vexmoor.CustomScene.Runtime;

/// <summary>Gets and opens the data files of a world. What is wrong with one stands in the log, with its name.</summary>
static class SubsceneFiles {
    /// <summary>The request while the file is on its way, else none: then the callback has run. It gets the null view when there is no such file.</summary>
    public static IVexaResHandle? Request(string name, Action<UnmanagedDataView> arrived) {
        bool ended = false;
        var handle = ResMgr.Instance.CreateUnmanagedDataViewAsync(name, End);
        if (handle == null) End(UnmanagedDataView.NullValue);
        if (!ended) return handle;
        handle?.Dispose();
        return null;

        void End(UnmanagedDataView view) {
            ended = true;
            arrived(view);
        }
    }

    /// <summary>A data file over borrowed bytes.</summary>
    public static DataFile? Open(UnmanagedDataView view, string name) {
        if (!view.IsNull()) return Read(name, () => DataFile.FromUnmanagedBuffer(view.pointer, view.length, false));
        Log.Warning($"{name} is missing");
        return null;
    }

    public static DataLayer? OpenLayer(DataFile? file, int index, string name) => file == null ? null : Read(name, () => file.GetDataLayer(index));

    static T? Read<T>(string name, Func<T> read) where T : class {
        try {
            return read();
        } catch (Exception e) when (e is FormatException or IndexOutOfRangeException) {
            Log.Error($"{name} is damaged, or of another kind: {e.Message}");
            return null;
        }
    }
}
