/*
 * Keeps open files and maps in two concurrent tables, the files keyed by a running number and the
 * maps by their address. fsni_open and fsni_mmap fill the tables, the other calls look their
 * number up there, and closing or unmapping takes the entry out before releasing it. Names pass
 * through Locate, which picks a folder from the two roots. Errors end in one of the Fail methods,
 * whose per-thread record fsni_get_last_error reads, so ask on the thread that failed.
 */
using System.Collections.Concurrent;
using System.IO.MemoryMappedFiles;
using System.Text;
using Engine;
using Engine.Native;
using Microsoft.Win32.SafeHandles;

namespace Vexmoor;

/// <summary>
/// The file library below <see cref="FileStreamNI"/>: open files, memory blocks and read-only maps behind plain numbers.
/// Nothing in here throws. A failure is a 0 handle or address or a negative result, with its text kept for the thread that met it.
/// </summary>
internal static unsafe class NativeFiles {
    // Open modes: the first two bits say how, the third value is a flag beside them.
    internal const int Read = 0, ReadWrite = 1, Replace = 2, Secure = 0x10000;
    internal const int BadHandle = 9, BadArgument = 22, TooLarge = 27;

    static readonly ConcurrentDictionary<nint, OpenedFile> files = new();
    static readonly ConcurrentDictionary<nint, FileMap> maps = new();
    static long lastHandle;                             // never reused, so a stale handle cannot reach another file
    static (string Shipped, string Writable)? givenRoots;           // else the engine's folders, which each of its starts may change
    /// <summary>
    /// While this is set it wins over errorCode, so Fail(int) has to clear it.
    /// </summary>
    [ThreadStatic] static string? errorText;
    [ThreadStatic] static int errorCode;

    sealed class OpenedFile(SafeFileHandle handle) {
        public readonly SafeFileHandle Handle = handle;
        /// <summary>
        /// RandomAccess takes an explicit offset, so the place is kept here: fsni_read and
        /// fsni_write advance it, fsni_seek sets it.
        /// </summary>
        public long Position;
    }

    readonly record struct FileMap(MemoryMappedFile File, MemoryMappedViewAccessor View) {
        /// <summary>
        /// Pairs with AcquirePointer in fsni_mmap. Without it the handle would keep a reference and
        /// disposing the view would not unmap the bytes.
        /// </summary>
        public void Release() {
            View.SafeMemoryMappedViewHandle.ReleasePointer();
            View.Dispose();
            File.Dispose();
        }
    }

    public static int fsni_startup(string streamingAssetsPath, string persistentDataPath) {
        givenRoots = (streamingAssetsPath, persistentDataPath);
        return 0;
    }

    /// <summary>Relative names belong to the engine's folders again.</summary>
    public static void UseEngineFolders() => givenRoots = null;

    static string ShippedRoot => givenRoots is { } given ? given.Shipped : Root(Folders.Shipped);
    static string WritableRoot => givenRoots is { } given ? given.Writable : Root(Folders.Persistent);
    /// <summary>
    /// The closing slash also serves the prefix test in CheckInside: /data/ does not match
    /// /database/x, while /data would.
    /// </summary>
    static string Root(string folder) => folder.Length == 0 ? "" : folder + "/";     // the engine names none before its start

    public static void fsni_cleanup() {
        foreach (nint address in maps.Keys) fsni_munmap(address, 0);
        foreach (nint fp in files.Keys) fsni_close(fp);
        // Empty roots, unlike null, do not fall back to the engine's folders: relative names fail
        // until fsni_startup or UseEngineFolders is called.
        givenRoots = ("", "");
    }

    public static nint fsni_open(string fileName, int mode) {
        try {
            bool secure = (mode & Secure) != 0;
            // The flag must go before the switch, which knows only the plain modes: 0x10001
            // becomes secure plus 1, ReadWrite.
            mode &= ~Secure;
            string path = Locate(fileName, mode != Read);
            // Sharing deletion as well lets a file be renamed or removed on Windows while a handle
            // to it is open.
            const FileShare shared = FileShare.ReadWrite | FileShare.Delete;
            var handle = mode switch {
                Read => File.OpenHandle(path, FileMode.Open, FileAccess.Read, shared),
                ReadWrite => File.OpenHandle(path, FileMode.OpenOrCreate, FileAccess.ReadWrite, shared),
                Replace => File.OpenHandle(path, FileMode.Create, FileAccess.ReadWrite, shared),
                _ => throw new ArgumentException($"unknown open mode {mode}")
            };
            // A file written securely is for this user's eyes only.
            if (secure && mode != Read && !OperatingSystem.IsWindows())
                File.SetUnixFileMode(handle, UnixFileMode.UserRead | UnixFileMode.UserWrite);
            // The first handle is 1, which leaves 0 free to mean failure.
            nint fp = (nint)Interlocked.Increment(ref lastHandle);
            files[fp] = new OpenedFile(handle);
            return fp;
        } catch (Exception e) when (IsFileError(e)) { Fail(e); return 0; }
    }

    public static int fsni_close(nint fp) {
        // Removal decides who closes: of two calls with the same handle one disposes the file and
        // the other gets -9.
        if (!files.TryRemove(fp, out var file)) return Fail(BadHandle);
        file.Handle.Dispose();
        return 0;
    }

    public static int fsni_read(nint fp, byte[] buf, int len) {
        // As unsigned numbers, negative lengths become huge, -1 being 4294967295, so one
        // comparison rejects them along with those beyond the array.
        if ((uint)len > (uint)buf.Length) return Fail(BadArgument);
        fixed (byte* start = buf) return fsni_read(fp, (nint)start, len);
    }

    public static int fsni_read(nint fp, nint buf, int len) {
        if (len < 0) return Fail(BadArgument);
        if (!files.TryGetValue(fp, out var file)) return Fail(BadHandle);
        int done = fsni_pread(fp, buf, len, file.Position);
        // Moves by what was really read; at the end of the file (0) or after an error (negative)
        // the place stays.
        if (done > 0) file.Position += done;
        return done;
    }

    /// <summary>Reads from a place on, and leaves the handle where it stands: any thread may, beside others.</summary>
    public static int fsni_pread(nint fp, nint buf, int len, long position) {
        if (len < 0 || position < 0) return Fail(BadArgument);
        if (!files.TryGetValue(fp, out var file)) return Fail(BadHandle);
        try {
            int done = 0;
            while (done < len) {                        // the system may hand out a large range in pieces
                int count = RandomAccess.Read(file.Handle, new Span<byte>((byte*)buf + done, len - done), position + done);
                // Zero means the end of the file, so the result may be short: 50 bytes asked at
                // position 80 of a 100-byte file give 20.
                if (count == 0) break;
                done += count;
            }
            return done;
        } catch (Exception e) when (IsFileError(e)) { return Fail(e); }
    }

    public static int fsni_write(nint fp, byte[] buf, int len) {
        if ((uint)len > (uint)buf.Length) return Fail(BadArgument);
        if (!files.TryGetValue(fp, out var file)) return Fail(BadHandle);
        try {
            // Writes the whole span or throws, so len is the true count and the position moves
            // only after success.
            RandomAccess.Write(file.Handle, buf.AsSpan(0, len), file.Position);
            file.Position += len;
            return len;
        } catch (Exception e) when (IsFileError(e)) { return Fail(e); }
    }

    public static int fsni_seek(nint fp, int offset, int origin) {
        // Only offsets from the start are taken. They are not checked against the size; a read
        // beyond the end just returns 0.
        if (offset < 0 || origin != 0) return Fail(BadArgument);
        if (!files.TryGetValue(fp, out var file)) return Fail(BadHandle);
        file.Position = offset;
        return offset;
    }

    public static int fsni_getsize(nint fp) {
        if (!files.TryGetValue(fp, out var file)) return Fail(BadHandle);
        try {
            long size = RandomAccess.GetLength(file.Handle);
            // Sizes travel as int, so a file above 2147483647 bytes reports -27 instead of a
            // wrapped number.
            return size > int.MaxValue ? Fail(TooLarge) : (int)size;
        } catch (Exception e) when (IsFileError(e)) { return Fail(e); }
    }

    public static int fsni_remove(string path) {
        try {
            path = Locate(path, true);
            // File.Delete is silent about a missing file; this check turns that case into a
            // failure the caller can see.
            if (!File.Exists(path)) throw new FileNotFoundException("No such file", path);
            File.Delete(path);
            return 0;
        } catch (Exception e) when (IsFileError(e)) { return Fail(e); }
    }

    public static int fsni_rename(string oldName, string newName) {
        try {
            // Both names are located for writing, so a relative one never falls back to the
            // shipped folder.
            WholeFile.Replace(Locate(oldName, true), Locate(newName, true));
            return 0;
        } catch (Exception e) when (IsFileError(e)) { return Fail(e); }
    }

    public static bool fsni_exists(string path, int flags) {
        // Located as for reading, so a relative name may be found in either folder. A name that
        // Locate rejects counts as absent.
        try { return File.Exists(Locate(path, false)); } catch (Exception e) when (IsFileError(e)) { Fail(e); return false; }
    }

    public static nint fsni_alloc(int size) {
        if (size < 1) { Fail(BadArgument); return 0; }
        // The block is requested uncleared, so write it before reading it. Running out of memory
        // is caught here because IsFileError does not cover it.
        try { return (nint)NativeHeap.Allocate(size, clear: false); } catch (OutOfMemoryException e) { Fail(e); return 0; }
    }

    /// <summary>A block, or a map.</summary>
    public static void fsni_free(nint buf) {
        // The maps are asked first, because the address of a map must not reach the heap's Free.
        if (maps.TryRemove(buf, out var map)) map.Release(); else NativeHeap.Free((void*)buf);
    }

    public static nint fsni_mmap(nint fp, long offset, int size, int prot, int flags) {
        if (offset < 0 || size < 1 || prot != 1 || flags != 1) { Fail(BadArgument); return 0; }
        if (!files.TryGetValue(fp, out var file)) { Fail(BadHandle); return 0; }
        MemoryMappedFile? whole = null;
        MemoryMappedViewAccessor? view = null;
        try {
            // A map that reaches past the end would kill the process when it is read there.
            if (offset + size > RandomAccess.GetLength(file.Handle)) { Fail(BadArgument); return 0; }
            // Capacity 0 takes the file's own length. leaveOpen keeps the handle with its entry in
            // files, so releasing the map does not close the file.
            whole = MemoryMappedFile.CreateFromFile(file.Handle, null, 0, MemoryMappedFileAccess.Read, HandleInheritability.None, leaveOpen: true);
            view = whole.CreateViewAccessor(offset, size, MemoryMappedFileAccess.Read);
            byte* start = null;
            view.SafeMemoryMappedViewHandle.AcquirePointer(ref start);
            // A view begins on a system boundary at or before the offset. With boundaries every
            // 4096 bytes, offset 5000 gives a start at 4096 and a PointerOffset of 904.
            nint address = (nint)(start + view.PointerOffset);
            maps[address] = new FileMap(whole, view);
            return address;
        } catch (Exception e) when (IsFileError(e)) {
            view?.Dispose();
            whole?.Dispose();
            Fail(e);
            return 0;
        }
    }

    public static int fsni_munmap(nint address, int size) {
        if (!maps.TryRemove(address, out var map)) return Fail(BadArgument);
        map.Release();
        return 0;
    }

    /// <summary>0 and the text of this thread's last failure, or a code when there is no text.</summary>
    public static int fsni_get_last_error(nint outBuf, int outBufSize) {
        if (errorText == null) return errorCode;
        if (outBufSize < 1) return BadArgument;
        var target = new Span<byte>((void*)outBuf, outBufSize);
        // The last byte is held back for the closing zero. The encoder stops at a whole character,
        // so a text that is cut remains valid UTF-8.
        Encoding.UTF8.GetEncoder().Convert(errorText, target[..^1], true, out _, out int count, out _);
        target[count] = 0;
        return 0;
    }

    // A relative name means the writable folder, and for reading also what came with the program. No name climbs out of either.
    static string Locate(string name, bool write) {
        ArgumentException.ThrowIfNullOrEmpty(name);
        string shipped = ShippedRoot, writable = WritableRoot;
        if (Path.IsPathRooted(name)) {
            string path = Path.GetFullPath(name);
            // The resolved path is tested, not the name: /data/../x begins with the root /data/
            // but resolves to /x and is refused.
            if (name.StartsWith(writable, StringComparison.Ordinal)) CheckInside(path, writable, name);
            if (name.StartsWith(shipped, StringComparison.Ordinal)) CheckInside(path, shipped, name);
            return path;
        }
        string own = Inside(writable, name);
        // A file in the writable folder hides the shipped one of the same name. When reading finds
        // neither, the shipped path is returned and opening it fails.
        return write || shipped.Length == 0 || File.Exists(own) ? own : Inside(shipped, name);
    }

    static string Inside(string root, string name) {
        if (root.Length == 0) throw new ArgumentException($"no folder for the relative name {name}");
        // Resolves any .. parts first, so that CheckInside compares the final path.
        string path = Path.GetFullPath(name, Path.GetFullPath(root));
        CheckInside(path, root, name);
        return path;
    }

    static void CheckInside(string path, string root, string name) {
        if (root.Length > 0 && !path.StartsWith(Path.GetFullPath(root), StringComparison.Ordinal))
            throw new ArgumentException($"{name} leaves its folder");
    }

    /// <summary>
    /// ArgumentException is how Locate refuses a name; ObjectDisposedException can come from a
    /// handle that another thread closes during the call.
    /// </summary>
    static bool IsFileError(Exception e) =>
        e is IOException or UnauthorizedAccessException or ArgumentException or NotSupportedException or ObjectDisposedException;

    static int Fail(Exception e) {
        errorText = e.Message;
        return -1;
    }

    static int Fail(int code) {
        errorText = null;
        // Stores the code as it is and returns it negated: 22 is kept, -22 is returned.
        return -(errorCode = code);
    }
}
