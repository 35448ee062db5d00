/*
 * Runs FileStreamNI against real files in a FileWorld; xUnit builds the class anew for each test,
 * so folders and logged complaints do not carry over. Data that was read comes back as a view on
 * unmanaged memory, and Take copies its bytes out before giving the memory back. Calling
 * world.Take empties the complaints, so where it stands decides which steps a message is blamed
 * on.
 */
using System.Text;
using Vexmoor;
using Vexmoor.Base;

namespace Base.Tests;

public sealed class FileStreamNITests : IDisposable {
    readonly FileWorld world = new();

    public void Dispose() => world.Dispose();

    [Fact]
    public void Reads_whole_files_and_ranges_or_nothing() {
        // Because 7 is odd, the bytes repeat only after 256 places, so a range read from a
        // slightly wrong offset would not compare equal.
        byte[] content = [.. Enumerable.Range(0, 100_000).Select(i => (byte)(i * 7))];
        string path = world.Write("data", content);
        Assert.Equal(content, Take(FileStreamNI.ReadFileData(path)));
        Assert.Equal(content, Take(FileStreamNI.OpenPersistentFileWithRW(path)));
        Assert.Equal(content[99_000..], Take(FileStreamNI.ReadFileData(path, 99_000, 1000)));
        Assert.Empty(world.Take());

        // The range 99,000 + 1000 ended exactly at byte 100,000; this one would end one byte
        // behind it and yields nothing rather than a shorter view. Like the empty file it does so
        // silently, whereas asking for zero bytes is logged.
        Assert.True(FileStreamNI.ReadFileData(path, 99_001, 1000).IsNull());
        Assert.True(FileStreamNI.ReadFileData(world.Write("empty", [])).IsNull());
        Assert.Empty(world.Take());
        Assert.True(FileStreamNI.ReadFileData(path, 0, 0).IsNull());
        Assert.Equal("[FSNI] Alloc failed: invalid size 0", Assert.Single(world.Take()));
        Assert.True(FileStreamNI.ReadFileData(path + "x").IsNull());
        string complaint = Assert.Single(world.Take());
        Assert.StartsWith("-----> [FSNI] OpenFile fsni_open Err ", complaint);
        Assert.EndsWith($" path: {path}x", complaint);
    }

    [Fact]
    public unsafe void MapsWholeFiles() {
        string path = world.Write("data", "in place"u8.ToArray());
        // With true the file is mapped; with false only the handle and size are filled in and
        // mmapPtr stays 0.
        var map = FileStreamNI.ApplyMMapPtr(path, true);
        var open = FileStreamNI.ApplyMMapPtr(path, false);
        File.Delete(path);                              // what is open stays readable
        Assert.Equal("in place", FileStreamNI.PtrToUTF8String(map.mmapPtr, map.size));
        Assert.Equal((nint)0, open.mmapPtr);
        byte[] buffer = new byte[10];
        // Ten bytes are asked for but the file holds eight, so the count returned is what was
        // read.
        Assert.Equal(8, FileStreamNI.ReadFile(open.fileHandlePtr, buffer, 10));
        // ReadFile has already read to the end, yet ReadInPlace still gives the content from its
        // start. Its view outlives the handle, which is released before the text is compared, and
        // needs a FreeFileData of its own.
        var inPlace = FileStreamNI.ReadInPlace(open.fileHandlePtr, open.size);
        FileStreamNI.ReleaseMMapPtr(map);
        FileStreamNI.ReleaseMMapPtr(open);
        Assert.Equal(OperatingSystem.IsWindows() ? "" : "in place", FileStreamNI.PtrToUTF8String(inPlace.pointer, inPlace.length));
        FileStreamNI.FreeFileData(ref inPlace);
        // The handle is closed by now: this gives a null view and, like releasing MMapPtr.Zero,
        // logs nothing.
        Assert.True(FileStreamNI.ReadInPlace(open.fileHandlePtr, open.size).IsNull());
        FileStreamNI.ReleaseMMapPtr(MMapPtr.Zero);
        Assert.Empty(world.Take());

        FileStreamNI.ReleaseMMapPtr(open);              // given back twice
        // Only the sign is compared, so any negative result counts as the failure.
        Assert.Equal(-1, Math.Sign(FileStreamNI.ReadFile(open.fileHandlePtr, buffer, 1)));
        Assert.All(world.Take(), text => Assert.Contains("Error code: 9", text));
        Assert.Equal(MMapPtr.Zero, FileStreamNI.ApplyMMapPtr(path, true));
        Assert.Equal(MMapPtr.Zero, FileStreamNI.ApplyMMapPtr(world.Write("empty", []), true));
    }

    [Fact]
    public void Writes_blocks_into_place() {
        string path = world.Writable + "/blocks";
        // The blocks come out of order and overlap: "4567" at 4, "0123" at 0, then "xy" over
        // places 2 and 3, giving "01xy4567". This works only if opening with mode 1 keeps what
        // earlier rounds wrote.
        foreach (var (place, text) in new[] { (4, "4567"), (0, "0123"), (2, "xy") }) {
            nint file = FileStreamNI.OpenFile(path, 1);
            Assert.Equal(place, FileStreamNI.SeekTo(file, place, 0));
            Assert.Equal(text.Length, FileStreamNI.WriteFile(file, Encoding.ASCII.GetBytes(text), text.Length));
            Assert.Equal(0, FileStreamNI.CloseFile(file));
        }
        Assert.Equal("01xy4567", File.ReadAllText(path));
        Assert.Equal(0, FileStreamNI.Rename(path, path + "2"));
        Assert.Equal((false, true), (FileStreamNI.Exists(path), FileStreamNI.Exists(path + "2")));
        Assert.Equal(0, FileStreamNI.RemoveFile(path + "2"));
        Assert.Empty(world.Take());
        Assert.NotEqual(0, FileStreamNI.RemoveFile(path + "2"));
        Assert.NotEqual(0, FileStreamNI.Rename(path, path + "2"));
        Assert.Equal(2, world.Take().Length);
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Writing_replaces_the_whole_content(bool secure) {
        // The old content is longer than the new, so bytes left over behind the new text would
        // show up in the comparison.
        string path = world.Write("settings", new byte[1000]);
        FileStreamNI.WriteDataToFile(path, "kürzer", secure);
        Assert.Equal("kürzer", File.ReadAllText(path));
        // The cast picks the byte array overload; writing no bytes must leave an empty file and
        // not the old one.
        FileStreamNI.WriteDataToFile(path, (byte[])[], secure);
        Assert.Equal(0, new FileInfo(path).Length);
        Assert.Empty(world.Take());
        // The pattern also matches a "settings.writing" left behind, so a single hit means that no
        // temporary file remains.
        Assert.Single(Directory.GetFiles(world.Writable, "settings*"));
    }

    [Fact]
    public void Full_disk_keeps_the_old_content() {
        if (!File.Exists("/dev/full")) return;          // only Linux has a disk that is always full
        string path = world.Write("settings", "old"u8.ToArray());
        // The new content goes to this name first, and the link leads that write to a device that
        // refuses it. The write fails before anything takes the place of the old file, and the
        // link itself is removed.
        File.CreateSymbolicLink(path + ".writing", "/dev/full");
        FileStreamNI.WriteDataToFile(path, "new");
        Assert.Equal("old", File.ReadAllText(path));
        Assert.Contains($"-----> [FSNI] write[safe]: {path} failed!", world.Take());
        Assert.False(File.Exists(path + ".writing"));
    }

    [Fact]
    public void Names_stay_in_their_folder() {
        File.WriteAllText(world.Shipped + "/both", "shipped");
        File.WriteAllText(world.Shipped + "/one", "shipped");
        // "both" exists in the two folders and the writable one wins; "one" exists only as shipped
        // and is found there.
        world.Write("both", "own"u8.ToArray());
        string outside = Path.GetDirectoryName(world.Writable)! + "/outside";
        File.WriteAllText(outside, "outside");
        Assert.Equal("own", Encoding.UTF8.GetString(Take(FileStreamNI.ReadFileData("both"))));
        Assert.Equal("shipped", Encoding.UTF8.GetString(Take(FileStreamNI.ReadFileData("one"))));
        Assert.Empty(world.Take());

        // These names climb out with "..", from a relative name, through a subfolder and from full
        // paths into either folder.
        foreach (string name in new[] { "../outside", "a/../../outside", world.Writable + "/../outside", world.Shipped + "/../outside" }) {
            Assert.Equal(0, FileStreamNI.OpenFile(name, 0));
            Assert.Equal(0, FileStreamNI.OpenFile(name, 1));
            Assert.False(FileStreamNI.Exists(name));
            Assert.NotEqual(0, FileStreamNI.RemoveFile(name));
            Assert.NotEqual(0, FileStreamNI.Rename("both", name));
            // Returns nothing to check, so the unchanged text of the outside file is the proof,
            // read after the loop.
            FileStreamNI.WriteDataToFile(name, "changed");
        }
        Assert.Equal("outside", File.ReadAllText(outside));
        // A full path without ".." may still be read, even though it lies outside both folders.
        Assert.Equal("outside", Encoding.UTF8.GetString(Take(FileStreamNI.ReadFileData(outside))));
    }

    [Fact]
    public void Error_texts_end_with_a_whole_character() {
        // The character takes three bytes in UTF-8, so the name alone is 240 bytes, and a cut at a
        // fixed byte count may fall inside a character. Half a character would decode to U+FFFD.
        Assert.Equal(0, FileStreamNI.GetFileIntPtr(world.Writable + "/" + new string('图', 80)));
        string text = FileStreamNI.GetLastError();
        Assert.EndsWith("图", text);
        Assert.DoesNotContain('\uFFFD', text);
        // A buffer filled to its last byte, with no zero to end the text, comes out whole.
        Assert.Equal(new string('a', 256), FileStreamNI.TextOf(Encoding.ASCII.GetBytes(new string('a', 256))));
    }

    [Fact]
    public void Folders_are_created_or_refused() {
        Assert.True(FileUtils.CreateDirectory(world.Writable + "/a/b"));
        Assert.True(FileUtils.CreateDirectory(world.Writable + "/a/b"));
        // The parent is a file, so no folder can be made below it and the result is false.
        Assert.False(FileUtils.CreateDirectory(world.Write("file", []) + "/below"));
    }

    /// <summary>
    /// The bytes must be copied before the view is freed. Freeing clears the caller's view through
    /// the ref, which makes the second call harmless.
    /// </summary>
    static unsafe byte[] Take(UnmanagedDataView view) {
        byte[] bytes = new ReadOnlySpan<byte>((void*)view.pointer, view.length).ToArray();
        FileStreamNI.FreeFileData(ref view);
        Assert.Equal(((nint)0, 0), (view.pointer, view.length));
        FileStreamNI.FreeFileData(ref view);
        return bytes;
    }
}
