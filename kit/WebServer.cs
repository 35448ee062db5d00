using System.Net;
using System.Net.Security;
using System.Net.Sockets;
using System.Security.Cryptography.X509Certificates;
using Microsoft.AspNetCore.Builder;
using Microsoft.AspNetCore.Connections;
using Microsoft.AspNetCore.Hosting;
using Microsoft.AspNetCore.Http;
using Microsoft.AspNetCore.Server.Kestrel.Core;
using Microsoft.AspNetCore.Server.Kestrel.Https;
using Microsoft.Extensions.DependencyInjection;
using Microsoft.Extensions.Hosting;
using Microsoft.Extensions.Logging;

namespace Kit;

/// <summary>The web side of the servers here: Kestrel with nothing around it, and limits for what strangers send.</summary>
sealed class WebServer : IDisposable {
    /// <summary>At once, from everywhere.</summary>
    public const int MostConnections = 2000;

    const int HeadLimit = 32 << 10, BodyLimit = 1 << 20, BufferLimit = 32 << 10;

    static readonly TimeSpan headTime = TimeSpan.FromSeconds(10), idleTime = TimeSpan.FromSeconds(30);

    readonly Crowd<ConnectionContext> lines = new(MostConnections);
    readonly Rounds beginnings = new();
    readonly WebApplication app;
    int ended;

    /// <summary>With port 0 it takes one that is free. With a certificate it speaks over TLS only.</summary>
    public WebServer(IPAddress address, int port, RequestDelegate answer, X509Certificate2? certificate = null) {
        var builder = WebApplication.CreateEmptyBuilder(new());
        builder.Logging.ClearProviders();
        builder.Services.AddSingleton<IHostLifetime, OwnersLifetime>();
        builder.WebHost.UseSockets(static sockets => {
            sockets.MaxReadBufferSize = sockets.MaxWriteBufferSize = BufferLimit;
            sockets.Backlog = 2 * MostConnections;      // whoever finds it full asks again after a second
        });
        builder.WebHost.UseKestrelCore().UseKestrelHttpsConfiguration().ConfigureKestrel(options => {
            options.Limits.MaxRequestLineSize = options.Limits.MaxRequestHeadersTotalSize = HeadLimit;
            options.Limits.MaxRequestBodySize = BodyLimit;
            // For each connection: of what nobody has read yet, and of what the other side doesn't take.
            options.Limits.MaxRequestBufferSize = options.Limits.MaxResponseBufferSize = BufferLimit;
            options.Limits.RequestHeadersTimeout = headTime;
            options.Limits.KeepAliveTimeout = idleTime;
            options.Listen(address, port, place => {
                place.Protocols = HttpProtocols.Http1;  // one request at a time: a line of the newer kind has a hundred
                place.Use(next => line => Stay(line, next));
                if (certificate != null) place.UseHttps(Handshake(certificate));
            });
        });
        app = builder.Build();
        app.Run(answer);
        try {
            Task.Run(() => app.StartAsync()).GetAwaiter().GetResult();     // on a thread that nobody waits on
        } catch (Exception e) when (e is IOException or SocketException) {
            throw new IOException($"Port {port} cannot be used: {e.GetBaseException().Message}", e);
        }
        Address = app.Urls.First();
    }

    /// <summary>Each hello costs a signature, as long as a hundred requests take, and whoever begins can leave at once: so they have their turns.</summary>
    TlsHandshakeCallbackOptions Handshake(X509Certificate2 certificate) {
        var shown = new SslServerAuthenticationOptions { ServerCertificateContext = SslStreamCertificateContext.Create(certificate, null, offline: true) };
        return new() {
            OnConnection = async hello => {
                await beginnings.Turn(((IPEndPoint)hello.Connection.RemoteEndPoint!).Address).ConfigureAwait(false);
                hello.Connection.ConnectionClosed.ThrowIfCancellationRequested();           // else those who have left keep the next ones waiting
                return shown;
            }
        };
    }

    async Task Stay(ConnectionContext line, ConnectionDelegate next) {
        IPAddress from = ((IPEndPoint)line.RemoteEndPoint!).Address;
        ConnectionContext? gone;
        lock (lines) gone = lines.Add(line, from);
        gone?.Abort();
        try {
            await beginnings.Turn(from);                // a thousand lines that begin together keep all threads busy for half a second
            await next(line);
        } finally {
            lock (lines) lines.Remove(line, from);
        }
    }

    /// <summary>Whom a server hears: "local" is this machine alone, "any" is everybody, and there are the machine's own addresses.</summary>
    public static IPAddress Listeners(string text) => text switch {
        "local" => IPAddress.Loopback,
        "any" => Socket.OSSupportsIPv6 ? IPAddress.IPv6Any : IPAddress.Any,
        _ => IPAddress.TryParse(text, out IPAddress? address) ? address
            : throw new FormatException($"'{text}' is no address. Write local, any or one like 192.168.0.7."),
    };

    /// <summary>As people write it: a socket that hears both kinds of addresses shows older ones as newer ones.</summary>
    public static IPAddress Plain(IPAddress address) => address.IsIPv4MappedToIPv6 ? address.MapToIPv4() : address;

    /// <summary>Whom that address hears, for the operator.</summary>
    public static string ReachOf(IPAddress address) => IPAddress.IsLoopback(address) ? "for this machine only"
        : address.Equals(IPAddress.IPv6Any) || address.Equals(IPAddress.Any) ? "for everybody" : $"at {address}";

    /// <summary>With its scheme and port.</summary>
    public string Address { get; }

    /// <summary>Ends at once, also for those who are being answered.</summary>
    public void Dispose() {
        if (Interlocked.Exchange(ref ended, 1) != 0) return;
        Task.Run(async () => {
            await app.StopAsync(new CancellationToken(true));
            await app.DisposeAsync();
        }).Wait();
    }

    // The program says when it ends. The usual lifetime would take its signals: one that comes while it starts would end the web side alone.
    sealed class OwnersLifetime : IHostLifetime {
        public Task WaitForStartAsync(CancellationToken cancellationToken) => Task.CompletedTask;
        public Task StopAsync(CancellationToken cancellationToken) => Task.CompletedTask;
    }
}
