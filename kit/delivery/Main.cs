using System.Globalization;
using Delivery;

const string help = """
    delivery VFS [--port 8123] [--folder FOLDER] [--fault KIND]

      VFS        the folder "VFS" of built content, whose files are offered
      --port     where the server listens on this machine
      --folder   where the packages are written, "VFS.delivery" without it
      --fault    every answer goes wrong: NotFound, ShortBody, WholeFile, Silence, SilentBody, WrongBytes, WrongRange or Endless

    A client fetches from here what it misses when the file "Tq5BuildSetting.json" beside its content says
    { "content_server": "http://127.0.0.1:8123" }
    To have a package come later, delete its files there, and take its number out of VFS/builtinDynamic.txt.
    """;

int port = 8123;
string? vfs = null, folder = null;
var fault = DeliveryFault.None;
for (int i = 0; i < args.Length; i++)
    if (args[i] == "--port" && i + 1 < args.Length && int.TryParse(args[i + 1], NumberStyles.None, CultureInfo.InvariantCulture, out port)) i++;
    else if (args[i] == "--folder" && i + 1 < args.Length) folder = args[++i];
    else if (args[i] == "--fault" && i + 1 < args.Length && Enum.TryParse(args[i + 1], ignoreCase: true, out fault)) i++;
    else if (vfs == null && !args[i].StartsWith('-')) vfs = args[i];
    else vfs = "";
if (!Directory.Exists(vfs)) {
    Console.Error.WriteLine(string.IsNullOrEmpty(vfs) ? help : $"There is no folder {vfs}");
    return 2;
}

folder ??= Path.TrimEndingDirectorySeparator(vfs) + ".delivery";
var content = new DeliveryFolder(folder);
content.AddGame(vfs);
content.Write();
using var server = new DeliveryServer(folder, port);
server.Served += Console.WriteLine;
if (fault != DeliveryFault.None) server.Misbehave(fault);
Console.WriteLine($"{server.Address} serves {folder}; Ctrl+C ends it");
var end = new ManualResetEventSlim();
Console.CancelKeyPress += (_, e) => { e.Cancel = true; end.Set(); };
end.Wait();
return 0;
