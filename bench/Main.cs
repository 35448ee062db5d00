using System.Diagnostics;
using System.Reflection;
using Bench;

// bench            runs every figure
// bench engine     runs those whose name begins so
// bench places X   a figure may want to know more
const string driver = "GALLIUM_NOOP";
string wanted = args.FirstOrDefault() ?? "";
var all = Assembly.GetExecutingAssembly().GetTypes()
    .SelectMany(t => t.GetMethods(BindingFlags.Static | BindingFlags.Public))
    .Select(m => (Method: m, Bench: m.GetCustomAttribute<BenchAttribute>()!))
    .Where(m => m.Bench != null && m.Bench.Name.StartsWith(wanted, StringComparison.OrdinalIgnoreCase))
    .OrderBy(m => m.Bench.Name, StringComparer.Ordinal).ToList();
if (all.Count == 0) {
    Console.Error.WriteLine($"No figure begins with \"{wanted}\"");
    return 1;
}

// The driver reads once whether it shall draw, when the program begins: so each kind runs in a program of its own. Without drawing it has
// no thread of its own either: version 22.3 then takes too little memory for what that thread notes of an upload, and ends the program.
if (Environment.GetEnvironmentVariable(driver) is not { } isOff) {
    int result = 0;
    foreach (var kind in all.GroupBy(static m => m.Bench.NeedsPictures).OrderBy(static k => k.Key)) {
        var start = new ProcessStartInfo(Environment.ProcessPath!) {
            Environment = { [driver] = kind.Key ? "false" : "true", ["DOTNET_GCgen0size"] = "0x4000000" },
        };
        if (!kind.Key) start.Environment["GALLIUM_THREAD"] = "false";
        if (Path.GetFileNameWithoutExtension(start.FileName) == "dotnet") start.ArgumentList.Add(Assembly.GetExecutingAssembly().Location);
        foreach (string word in args) start.ArgumentList.Add(word);
        using var process = Process.Start(start)!;
        process.WaitForExit();
        result |= process.ExitCode;
    }
    return result;
}

int failed = 0;
BenchReport.Words = [.. args.Skip(1)];
BenchReport.Silence();
foreach (var (method, bench) in all.Where(m => m.Bench.NeedsPictures == (isOff != "true"))) {
    var report = new BenchReport();
    report.Title($"{bench.Name}: {bench.Shows}");
    try { method.Invoke(null, [report]); }
    catch (TargetInvocationException e) { failed++; Console.Error.WriteLine($"  failed: {e.InnerException}"); }
}
return failed == 0 ? 0 : 1;
