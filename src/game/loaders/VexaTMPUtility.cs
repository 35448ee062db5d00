using Engine;
using Vexmoor.Base;

namespace Vexmoor;

/// <summary>Loads the file of all characters and hands it to the fonts.</summary>
public static class VexaTMPUtility {
    /// <summary>The last request. While the file is read in place, it stays open.</summary>
    public static IVexaResHandle? resHandle;

    public static void TryLoadCustomTMPDataInMMap() {
        Log.Info("[VexaTMPUtility] Attempting to load custom TMP data using memory-mapped file.");
        ResMgr.Instance.Init(new VexaResManagerImpl());
        resHandle = ResMgr.Instance.CreateAssetAsync(CustomTMPConst.DataShortName,
            static handle => OnCustomTMPDataLoaded(handle.GetMMapPtr()), EVexaResType.MMapFile);
    }

    public static void TryLoadCustomTMPDataInDataView() {
        Log.Info("[VexaTMPUtility] Attempting to load custom TMP data using VexaTMPUtility.");
        ResMgr.Instance.Init(new VexaResManagerImpl());
        resHandle = ResMgr.Instance.CreateUnmanagedDataViewAsync(CustomTMPConst.DataShortName, static view => {
            OnCustomTMPDataLoaded(view, true);
            resHandle?.Dispose();
        });
    }

    public static void OnCustomTMPDataLoaded(MMapPtr mmapPtr) {
        if (mmapPtr.mmapPtr != 0) {
            Log.Info("[VexaTMPUtility] Loaded custom TMP data using memory-mapped file pointer.");
            OnCustomTMPDataLoaded(new UnmanagedDataView(mmapPtr.mmapPtr, mmapPtr.size), false);
        } else {
            Log.Info("[VexaTMPUtility] Loaded custom TMP data using file handle pointer.");
            var view = FileStreamNI.ReadInPlace(mmapPtr.fileHandlePtr, mmapPtr.size);         // of ten thousands of characters, few are ever seen
            OnCustomTMPDataLoaded(view.IsNull() ? FileHandleBufferUtils.CreateUnmanagedDataView(mmapPtr.fileHandlePtr, mmapPtr.size) : view, true);
        }
    }

    /// <summary>The fonts take the data over, with the memory if it is to be released. On a fault it is released here, and the old data stay.</summary>
    public static void OnCustomTMPDataLoaded(UnmanagedDataView dataView, bool IsNeedReleaseDataViewOnDispose) {
        if (dataView.IsNull()) {
            Log.Error($"[VexaTMPUtility] Failed to load unmanaged data view for {CustomTMPConst.DataShortName}.");
            return;
        }
        bool taken = false;
        try {
            var reader = new CustomTMPReader(dataView, IsNeedReleaseDataViewOnDispose);
            taken = reader.IsValid;
            if (!taken) {
                Log.Error("[VexaTMPUtility] Failed to initialize CustomTMPReader with the provided data view.");
                return;
            }
            CustomFormatReaderManager.Instance.Init(reader);
            Log.Info("[VexaTMPUtility] Custom TMP data loaded and reader initialized successfully.");
        } finally { if (!taken && IsNeedReleaseDataViewOnDispose) FileStreamNI.Free(dataView.pointer); }
    }
}
