/*
 * Measures two kinds of question to space, each beside a loop that answers the same question
 * directly. Index looks for rectangles by place and tag, and Lines cuts boxes with a segment. In
 * both, the data is laid down twice, once in the structure and once in a plain array, and the
 * fixed seed makes it the same on every run.
 */
using System.Numerics;
using Client.Stage;
using Engine.Maths;
using Vexmoor.DovelLib;
using static Vexmoor.DovelLib.GeoUtility;

namespace Bench;

/// <summary>Questions to space beside a plain loop over everything.</summary>
public static class QueriesBench {
    const int Objects = 10000, Shapes = 1000;

    [Bench("queries", "a rectangle among 10,000 objects, a line through 1,000 boxes, beside a loop over all")]
    public static void Run(BenchReport report) {
        var random = new RandomSource(7);
        Index(report, random);
        Lines(report, random);
    }

    static void Index(BenchReport report, RandomSource random) {
        var index = new SceneObjectManager(default, 1000, 1000, 6);
        var all = new AABBRect[Objects];
        for (int i = 0; i < Objects; i++) {
            all[i] = new(random.Range(0f, 1000), random.Range(0f, 1000), 2, 2);
            // Eight tags by turns, of which the mask 3 asks for the first two: object 9 has tag 2
            // and is asked for, object 10 has tag 4 and isn't.
            index.Add(i, all[i], 1 << i % 8);
        }
        // Has room for every object from the start, so it doesn't grow while it is measured.
        var hits = new HashSet<IObjectData>(Objects);
        var view = new AABBRect(480, 480, 40, 40);
        int Ours() {
            hits.Clear();
            index.Overlap(view, 3, TagsFilter.Any, hits);
            return hits.Count;
        }
        report.Compare("a rectangle of 40 m among 10,000 objects", Ours, "a loop over all", () => {
            int found = 0;
            for (int i = 0; i < Objects; i++) if ((3 & 1 << i % 8) != 0 && all[i].AABBTest(view)) found++;
            return found;
        });
        report.Allocated("a rectangle", () => Ours());
    }

    static void Lines(BenchReport report, RandomSource random) {
        var ids = new int[Shapes];
        var boxes = new Bounds[Shapes];
        for (int i = 0; i < Shapes; i++) {
            boxes[i] = new(new(random.Range(0f, 100), 1, random.Range(0f, 100)), Vector3.One);
            // Not turned at all, so the loop over upright boxes below can answer the same
            // question.
            ids[i] = UT_ShapeManager.CreateBox(boxes[i].Centre, boxes[i].Size, Quaternion.Identity);
        }
        // The line stays within 0.2 of the height of the boxes' centres, so x and z decide what it
        // meets.
        Vector3 from = new(0, 1.2f, 3), to = new(100, 1.1f, 90);
        int Ours() {
            int points = 0;
            foreach (int id in ids) points += UT_ShapeManager.GetBoxSegmentIntersection(id, from, to, out _, out _);
            return points;
        }
        report.Compare("a line through 1,000 boxes that may be turned", Ours, "a loop over boxes that are not", () => {
            int points = 0;
            foreach (var box in boxes) points += UT_ShapeManager._getAABBSegmentIntersection(box.Min, box.Max, from, to, out _, out _);
            return points;
        });
        report.Allocated("a line", () => Ours());
        // The shapes are held by a static class and would otherwise outlast this bench; the ids
        // are dead after this.
        UT_ShapeManager.Clear();
    }
}
