/*
 * Shows that a folder lock has one holder at a time: the second call still waits after 300 ms and
 * returns once the first is disposed.
 */
using Builder;

namespace Kit.Tests;

public sealed class FolderLockTests {
    [Fact]
    public void Who_comes_second_waits_until_the_first_is_done() {
        var folder = Directory.CreateTempSubdirectory("turn");
        var first = FolderLock.WaitFor(folder.FullName);
        var second = Task.Run(() => FolderLock.WaitFor(folder.FullName));
        Assert.False(second.Wait(300));
        first.Dispose();
        second.Ends();
        second.Result.Dispose();
        folder.Delete(true);
    }
}
