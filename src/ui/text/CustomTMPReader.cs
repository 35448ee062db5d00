/*
 * Looks up glyphs by font layer and character code in a block of unmanaged memory, without loading
 * them first. The constructor opens the data and keeps its root, CoreManifest; each question then
 * reads through that root, so the memory must outlive the reader's use. TryGetCharacter builds on
 * TryGetCharacterUnionData and copies the numbers into the caller's glyph. Damage found on the way
 * or a Dispose of owned memory clears the root.
 */
using Engine;
using Engine.UI;
using Format;
using Vexmoor.Base;

namespace Vexmoor;

/// <summary>Reads characters out of a glyph data file in place. Throws for anything but such a file.</summary>
public sealed class CustomTMPReader : ICustomFormatReaderImpl {
    /// <summary>
    /// Kept for Dispose, which has to give back this very block.
    /// </summary>
    UnmanagedDataView _dataView;

    public CustomTMPReader(UnmanagedDataView dataView, bool isNeedReleaseDataViewOnDispose) {
        _dataView = dataView;
        IsNeedReleaseDataViewOnDispose = isNeedReleaseDataViewOnDispose;
        using var file = DataFile.FromUnmanagedBuffer(dataView.pointer, dataView.length, false);
        using var layer = file.GetDataLayer(0);         // not kept: the file holds no texts
        CoreManifest = layer.GetRootObject<CustomTMP_CoreManifest>();
    }

    public CustomTMP_CoreManifest CoreManifest { get; private set; }

    /// <summary>The memory is the reader's own.</summary>
    public bool IsNeedReleaseDataViewOnDispose { get; private set; }

    public bool IsValid => CoreManifest.IsValid;

    public bool IsExistValidCharacterInfo(int dataLayer, uint unicode) => TryGetCharacterUnionData(dataLayer, unicode, out _);

    public bool TryGetCharacterUnionData(int dataLayer, uint unicode, out CustomTMP_TMPCharacterUnionData character) {
        character = default;
        try {
            var fonts = CoreManifest.fontAssets;
            // The casts turn a negative layer into a huge number, so one comparison covers both
            // ends.
            return (uint)dataLayer < (uint)fonts.Count && fonts[dataLayer].glyphTable.TryGetValue(unicode, out character);
        } catch (IndexOutOfRangeException e) { return GiveUp(e); }
    }

    public bool TryGetCharacter(int dataLayer, uint unicode, Glyph glyph) {
        if (!TryGetCharacterUnionData(dataLayer, unicode, out var character)) return false;
        // Guarded again, since these members may also be read from the damaged memory. On false
        // the glyph may be half filled and must not be used.
        try {
            var stored = character.glyphData;
            var metrics = stored.metrics;
            var area = stored.glyphRect;
            glyph.Index = (int)stored.index;
            // The character and its glyph each have a scale, and both apply: 2 and 0.5 give 1.
            glyph.Scale = character.characterData.scale * stored.scale;
            (glyph.Width, glyph.Height) = (metrics.width, metrics.height);
            (glyph.BearingX, glyph.BearingY, glyph.Advance) = (metrics.horizontalBearingX, metrics.horizontalBearingY, metrics.horizontalAdvance);
            glyph.Area = new(area.x, area.y, area.width, area.height);
            return true;
        } catch (IndexOutOfRangeException e) { return GiveUp(e); }
    }

    // Labels ask again every frame.
    bool GiveUp(Exception fault) {
        Log.Error($"The file of characters that were drawn beforehand is damaged, and read no more: {fault.Message}");
        // Dropping the root keeps later questions from running into the same damage and logging it
        // each time.
        CoreManifest = default;
        return false;
    }

    /// <summary>Gives back the memory, if it is the reader's own. Afterwards it knows no character.</summary>
    public void Dispose() {
        if (!IsNeedReleaseDataViewOnDispose) return;
        // Cleared before the release, so that nothing is left pointing into freed memory.
        CoreManifest = default;
        FileHandleBufferUtils.ReleaseUnmanagedDataView(ref _dataView);
        // Makes a second Dispose do nothing. One can come when the manager is disposed and then
        // given another reader.
        IsNeedReleaseDataViewOnDispose = false;
    }
}
