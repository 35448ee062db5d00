/*
 * Reads the log's options from a JSON file and builds the LoggerPipeline from them. Initialize
 * keeps the level and makes the pipeline the logger behind Log; the pipeline, EngineLogger and
 * Log.InfoText read the level from here. At process exit the pipeline is disposed, which gives
 * waiting lines a chance to be written.
 */
using System.Text.Json;
using System.Text.Json.Serialization;

namespace Kestrix.Logging;

/// <summary>Holds the framework's log level and builds what the log writes to.</summary>
public sealed class LogManager {
    /// <summary>
    /// Enum values may be given by name, such as "warning" or "briselConsole".
    /// </summary>
    static readonly JsonSerializerOptions json = new() {
        ReadCommentHandling = JsonCommentHandling.Skip,
        AllowTrailingCommas = true,
        Converters = { new JsonStringEnumConverter(JsonNamingPolicy.CamelCase) }
    };

    LoggerPipeline? _loggerFactory;
    LogLevel _logLevel;

    public static LogManager Instance { get; } = new();

    LogManager() => AppDomain.CurrentDomain.ProcessExit += (_, _) => _loggerFactory?.Dispose();

    public LogLevel LogLevel => _logLevel;

    /// <summary>Reads log type, level and directory from a JSON file; no path gives the defaults.</summary>
    public static LogManagerInitOptions ParseLogConfig(string? configFilePath) {
        var options = new LogManagerInitOptions();
        if (string.IsNullOrEmpty(configFilePath)) return options;

        string path = Path.GetFullPath(configFilePath);
        // Outside the try, so a missing file throws to the caller, while malformed JSON is logged
        // and leaves the defaults.
        string text = File.ReadAllText(path);
        try {
            // Null comes from a file that holds just the JSON word null.
            if (JsonSerializer.Deserialize<ConfigFile>(text, json) is not { } config) {
                Log.Error("parse log config file failed");
                return options;
            }
            options.LogType = config.LogType ?? options.LogType;
            options.LogLevel = config.LogLevel ?? options.LogLevel;
            // A relative directory counts from the config file's folder: "logs" in /app/log.json
            // gives /app/logs.
            if (!string.IsNullOrEmpty(config.LogDir)) options.LogDir = Path.GetFullPath(config.LogDir, Path.GetDirectoryName(path)!);
        } catch (JsonException e) {
            Log.Exception(e, "parse log config file failed: ");
        }
        return options;
    }

    /// <summary>Called once, before other threads log.</summary>
    public void Initialize(LogManagerInitOptions opts) {
        _logLevel = opts.LogLevel;
        LoggerPipeline? previous = _loggerFactory;
        _loggerFactory = new LoggerPipeline(this, opts);
        // The new pipeline takes over before the old one is disposed, since a disposed structured
        // output drops what it is given.
        Log.SetLogger(_loggerFactory);
        previous?.Dispose();
        Log.Info($"use log type: {opts.LogType}, log level: {opts.LogLevel}, log Dir: {opts.LogDir}");
    }

    internal static CustomBriselFormatter CreateCustomBriselFormatter() => new();

    sealed record ConfigFile(LogType? LogType, LogLevel? LogLevel, string? LogDir);
}
