/*
 * Stores files nearly as they are, after checking them by their kind. Scenes and templates first
 * get their states written by StateTexts, then whatever the caller adds, and the result is what is
 * checked and stored. Other assets are checked against their class, while plain texts only give
 * notes about odd endings or faults in tables. Checker gathers faults and references during the
 * visit, and its Finish must come last, because an object may be referred to before it appears in
 * the file.
 */
using Client.Base;
using Client.Scripts;
using Engine;
using Engine.Assets;
using Engine.Scenes;

namespace Builder;

/// <summary>Everything that bundles hold as it is. Objects, scenes and data assets are checked against the classes of the program.</summary>
sealed class TextImporter : IImporter {
    public int Version => 3;
    public bool Takes(string path) => true;

    public void Import(Source file) => Import(file, null);

    /// <summary>A scene may have more than its file says.</summary>
    public void Import(Source file, Func<byte[], byte[]>? more) {
        string called = AssetData.KindOf(file.Path, file.Bytes);
        var kind = called == nameof(Scene) ? typeof(Scene) : StoredType.FindClass(called, typeof(Asset))!;
        var checker = new Checker(file);
        if (kind == typeof(Scene) || kind == typeof(ObjectTemplate)) {
            byte[] written = StateTexts.Write(file, kind == typeof(Scene));
            if (more != null) written = more(written);
            // Compares the arrays, not their contents: the same array means nothing was rewritten
            // and the parsed node still fits. Otherwise the new bytes are parsed, so that the
            // check sees what is stored.
            var node = written == file.Bytes ? file.Node : ContentNode.Read(file.Path, written);
            // The plan is made first, as the argument, and reports to the checker meanwhile; only
            // then does Finish look at what was gathered.
            checker.Finish(kind == typeof(Scene) ? ObjectPlan.OfScene(node, checker) : ObjectPlan.OfTemplate(node, "", checker));
            file.Add(kind, written, compress: true);
            return;
        }
        if (kind != typeof(TextAsset)) {
            StoredRecord.Visit(StoredRecord.ClassOf(file.Node, kind), file.Node, checker, "type");
            checker.Finish(null);
        } else if (file.Path.EndsWith(".json", StringComparison.Ordinal)) CheckEnding(file);
        else if (TextTable.IsTable(file.Text)) {
            // A table can ask for another one by its name without ".txt"; it gets null if that
            // file isn't there.
            var table = new TextTable(file.Text, other => TextOf(file.Open(other + ".txt")));
            file.Notes.AddRange(table.Faults.Select(f => new Fault(file.Path, f.Line, f.Text)));
        }
        file.Add(kind, file.Bytes, compress: true);
    }

    static string? TextOf(byte[]? file) => file == null ? null : System.Text.Encoding.UTF8.GetString(file);

    // One that nobody knows makes a text of it, and what was to be there is missing.
    static void CheckEnding(Source file) {
        // "door.scen.json" gives the name "door.scen" and the ending ".scen". "notes.json" has no
        // second ending and passes without a note.
        string name = Path.GetFileNameWithoutExtension(file.Path), ending = Path.GetExtension(name);
        if (ending.Length > 1 && Spelling.Hint(ending[1..], ContentEndings.All) is var hint && hint.StartsWith(": write", StringComparison.Ordinal))
            file.Notes.Add(new(file.Path, 1, $"no content ends in \"{ending}.json\"{hint}"));
    }

    /// <summary>Notes every fault, and what the file refers to.</summary>
    sealed class Checker(Source file) : ContentVisitor {
        /// <summary>
        /// References to objects of this file, kept until all ids are known.
        /// </summary>
        readonly List<(ContentNode Node, Type Type)> inside = [];

        public override bool WantsFaults => true;
        public override void Fault(ContentException fault) => file.Faults.Add(new(fault.File, fault.Line, fault.Text));

        public override void Reference(ContentNode node, Type type) {
            // A place such as "#door" waits for Finish. A component or object named in another way
            // is a fault at once, and what remains is noted as a reference to an asset.
            if (node.IsPlace) inside.Add((node, type));
            else if (typeof(Component).IsAssignableFrom(type) || type == typeof(SceneObject))
                Fault(node.Fault($"expected an object of this file, such as \"#door\", with a {type.Name}"));
            else file.References.Add(new(node.Line, node.Text, type.Name));
        }

        /// <summary>Looks whether objects that are referred to are there.</summary>
        public void Finish(ObjectPlan? plan) {
            var ids = new Dictionary<string, ObjectPlan.Item>();
            // The module "ui.door" becomes a reference to "scripts/ui/door.lua"; an empty module,
            // or one that isn't text, gives none.
            foreach (var (type, node, _) in plan?.Items.SelectMany(static i => i.Components) ?? [])
                if (typeof(SceneScripts).IsAssignableFrom(type) && node.Get("module") is { IsText: true, Text.Length: > 0 } module)
                    file.References.Add(new(module.Line, $"scripts/{module.Text.Replace('.', '/')}.lua", Builder.Reference.Script));
            // The first object keeps the id; the second one gives the fault.
            foreach (var item in plan?.Items ?? [])
                if (item.Id != null && !ids.TryAdd(item.Id, item)) Fault(item.Node.Get("id")!.Fault($"two objects of this file have the id \"{item.Id}\""));
            foreach (var (node, type) in inside)
                if (!ids.TryGetValue(node.Text[1..], out var item)) Fault(node.Fault($"no object of this file has the id \"{node.Text[1..]}\""));
                else if (!type.IsAssignableFrom(typeof(SceneObject)) && !type.IsAssignableFrom(typeof(Transform))
                    && !Array.Exists(item.Components, c => type.IsAssignableFrom(c.Type)))
                    Fault(node.Fault($"\"{node.Text}\" has no {type.Name}"));
        }
    }
}
