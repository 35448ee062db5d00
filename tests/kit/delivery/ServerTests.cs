using System.Net;
using Delivery;

namespace Kit.Tests;

/// <summary>What an operator meets on the first day, and on the day when the disk is full.</summary>
public sealed class ServerTests {
    [Fact]
    public void A_place_that_cannot_be_had_is_told_with_its_port() {
        using var first = new DeliveryServer(Path.GetTempPath());
        int port = new Uri(first.Address).Port;
        foreach (IPAddress place in new[] { IPAddress.Loopback, IPAddress.Parse("192.0.2.1") })          // taken, and another machine's
            Assert.StartsWith($"Port {port} cannot be used: ", Assert.Throws<IOException>(() => new DeliveryServer(Path.GetTempPath(), port, place).Dispose()).Message);
    }

    [Fact]
    public void A_log_that_takes_nothing_for_a_while_says_so_later() {
        var disk = new Disk();
        var log = new ServerLog(disk);
        log.WriteLine("one");
        disk.IsFull = true;
        log.WriteLine("two");
        log.WriteLine("three");
        disk.IsFull = false;
        log.WriteLine("four");
        log.WriteLine("five");
        Assert.Equal(["one", "(2 lines are missing here, since nothing could be written)", "four", "five"], disk.ToString().Split(disk.NewLine, StringSplitOptions.RemoveEmptyEntries));
    }

    sealed class Disk : StringWriter {
        public bool IsFull;

        public override void WriteLine(string? value) {
            if (IsFull) throw new IOException("No space left on device");
            base.WriteLine(value);
        }
    }
}
