using System.Reflection;
using Bench;

// bench            runs every figure
// bench engine     runs those whose name begins so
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
int failed = 0;
foreach (var (method, bench) in all) {
    Console.WriteLine($"{bench.Name}: {bench.Shows}");
    try { method.Invoke(null, [new BenchReport()]); }
    catch (TargetInvocationException e) { failed++; Console.Error.WriteLine($"  failed: {e.InnerException}"); }
}
return failed == 0 ? 0 : 1;
