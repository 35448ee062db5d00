/*
 * Reports on the streaming world as text, numbers and drawn shapes, without loading or unloading
 * anything. The reports walk the world's layer array, which is null before the layers are made and
 * after disposal, so it is read as empty then and the counts come out as 0. LateUpdate ends with
 * the debug log line, which takes its sector counts from CollectSectorStats. The only state kept
 * here is the counter that thins out that line.
 */
using System.Globalization;
using System.Numerics;
using System.Text;
using Engine;
using Engine.Graphics;

namespace Client.Stage;

// What the world tells those who work on it.
public sealed partial class StreamingWorld {
    const int LateUpdateDebugLogInterval = 15;

    int _lateUpdateDebugCounter;

    /// <summary>One line about all of it.</summary>
    public string DiagSummary() {
        // A failure while counting becomes part of the text, so whoever asks for the line still
        // gets one.
        try {
            int loaders = 0, loaded = 0, failed = 0, empty = 0;
            foreach (var layer in _levelStreamingLayers ?? []) layer?.DiagCount(ref loaders, ref loaded, ref failed, ref empty);
            // This is the length of the array, with the places of layers that the level lacks;
            // "null" means that no layers were made yet or that they are gone.
            string layers = _levelStreamingLayers?.Length.ToString(CultureInfo.InvariantCulture) ?? "null";
            return $"state={worldState} layers={layers} loaders={loaders} slots(loaded/failed/empty)={loaded}/{failed}/{empty}";
        } catch (Exception e) {
            return "summary-failed " + e.GetType().Name;
        }
    }

    /// <summary>How many sectors are whole, wanted, on their way, and known at all.</summary>
    public (int Loaded, int InRange, int Loading, int Total) CollectSectorStats {
        get {
            int loaded = 0, inRange = 0, loading = 0, total = 0;
            foreach (var layer in _levelStreamingLayers ?? []) {
                if (layer == null) continue;
                foreach (var loader in layer.SectorLoaders.Values) {
                    total++;
                    if (loader.InRange) inRange++;
                    if (loader.IsLoaded) loaded++;
                    else if (loader.InRange) loading++;
                }
            }
            return (loaded, inRange, loading, total);
        }
    }

    void TryLogLateUpdateDebugInfo() {
        // The counter comes last in the condition, so it moves only while debug logging is on:
        // calls 15, 30 and so on get through.
        if (!StreamingLog.Enable || StreamingLog.MinLogLevel != LogLevel.Debug || ++_lateUpdateDebugCounter % LateUpdateDebugLogInterval != 0) return;
        var facade = WorldStreamFacade.Instance;
        var (loaded, inRange, loading, total) = CollectSectorStats;
        var text = new StringBuilder(512);
        text.Append($"[WorldDebug] scene={(LevelStreaming.Alive() ? SceneName : "unknown")} quality={QualityManager.Quality}");
        text.Append($" viewDirty={_viewDirty} facadeViews={facade.NumViews} worldViews={_views.Count}");
        text.Append($" cameraPos={(Camera.Main is { } camera ? Place(camera.Transform.Position) : "null")}");
        for (int i = 0; i < _views.Count; i++) {
            text.Append($" | View[{i}](main={_views[i].IsMainView} pos={Place(_views[i].GetViewPosition())}");
            // Only the range of layer 0 is written, and a view without layers has none to ask for.
            if (_views[i].NumLayers > 0) text.Append(CultureInfo.InvariantCulture, $" range={_views[i].GetLayerViewRange(0):F1}");
            text.Append(')');
        }
        text.Append($" | sectors loaded={loaded}/{total} inRange={inRange} loading={loading}");
        if (SubsceneManager is { } subscenes) text.Append($" subscenes={subscenes.Subscenes.Count} subsceneState={subscenes.LoadingState}");
        text.Append($" isActiveWorld={facade.World == this}");
        StreamingLog.Log(text.ToString(), LogLevel.Debug);

        static string Place(Vector3 at) => string.Create(CultureInfo.InvariantCulture, $"({at.X:F1}, {at.Y:F1}, {at.Z:F1})");
    }

    /// <summary>Draws the boxes of the sectors, those that are there more clearly, and how far views reach.</summary>
    public void OnDrawGizmos(bool showLevelBounds, bool showActiveBounds, bool showViews) {
        // The flag for active bounds has an effect only together with the one for level bounds.
        if (showLevelBounds) {
            foreach (var layer in _levelStreamingLayers ?? []) layer?.OnDrawGizmos(showActiveBounds);
            SubsceneManager?.DrawGizmos();
        }
        if (showViews) DrawViews();
    }

    public void DrawViews() { foreach (var view in _views) DrawView(view); }

    public static void DrawView(StreamingWorldView view) {
        // Stops at the shorter of the two, so layers beyond the last debug colour are not drawn.
        for (int i = 0; i < Math.Min(view.NumLayers, LevelStreamingDebugUtilities.DebugColors.Length); i++)
            DebugDraw.Sphere(view.GetViewPosition(), view.GetLayerViewRange(i), LevelStreamingDebugUtilities.DebugColors[i] with { A = 0.5f });
    }
}
