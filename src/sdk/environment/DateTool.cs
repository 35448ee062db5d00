using System.Globalization;
using NodaTime;
using NodaTime.Text;

namespace Zk;

/// <summary>The time now, as the platform's records write it.</summary>
public static class DateTool {
    static readonly LocalDateTimePattern shown = LocalDateTimePattern.CreateWithInvariantCulture("yyyy-MM-dd HH:mm:ss");
    static readonly OffsetPattern hours = OffsetPattern.CreateWithInvariantCulture("m");

    static DateTimeZone Zone => DateTimeZoneProviders.Tzdb.GetSystemDefault();
    static Offset Offset => Zone.GetUtcOffset(Now);
    static Instant Now => SystemClock.Instance.GetCurrentInstant();

    /// <summary>Milliseconds since 1970, in UTC.</summary>
    public static long CurrentMilliSeconds() => DateTimeOffset.UtcNow.ToUnixTimeMilliseconds();

    /// <summary>"2024-03-02 09:05:03", where the player is.</summary>
    public static string CurrentTimeString() => shown.Format(Now.InZone(Zone).LocalDateTime);

    /// <summary>"Europe/Berlin", also on systems that have names of their own for it.</summary>
    public static string TimeZoneName() => Zone.Id;

    /// <summary>Seconds that the player's clock is ahead of UTC.</summary>
    public static string TimeZoneOffset() => Offset.Seconds.ToString(CultureInfo.InvariantCulture);

    /// <summary>"+05:45".</summary>
    public static string TimeZoneOffsetString() => hours.Format(Offset);
}
