/*
 * Turns schema text into a SchemaFile by recursive descent with one token of lookahead, then ties
 * type names to their declarations in a separate step. Next reads ahead into token, start and end;
 * Take, TryTake and Expect consume that token, and the parsing methods call each other along the
 * grammar. Resolve may run only when the imported files are parsed too. Whatever the grammar
 * doesn't allow throws a SchemaError that carries an offset into the text.
 */
using System;
using System.Collections.Generic;
using System.Globalization;
using System.Linq;
using System.Text.RegularExpressions;

namespace Kestrix.Generator;

sealed class SchemaError(string message, int position) : Exception(message) {
    public readonly int Position = position;
}

/// <summary>Reads the part of the proto2 language that the gate protocol uses and refuses the rest by name.</summary>
sealed class SchemaParser {
    /// <summary>
    /// Starts exactly where the last match ended, skips blanks and comments, then takes a string
    /// with its quotes, a word or number that may hold dots and a leading minus, or any single
    /// character. The token is optional, so the end of the text matches too and gives an empty one.
    /// </summary>
    static readonly Regex s_token = new(@"\G(?:\s+|//[^\n]*|/\*[\s\S]*?\*/)*(?<token>""[^""\n]*""|-?[\w.]+|[^\s])?", RegexOptions.Compiled);
    static readonly string[] s_plainTypes = ["bytes", "string", "int32", "int64", "uint32", "uint64", "bool"];

    readonly string text;
    readonly SchemaFile file;
    string token = "";
    /// <summary>
    /// Where the lookahead token begins, and below, where it ends and the next match starts.
    /// </summary>
    int start;
    int end;

    SchemaParser(string name, string text) {
        this.text = text;
        file = new SchemaFile(name);
        // Fills the lookahead, which the parsing methods expect to find.
        Next();
    }

    public static SchemaFile Parse(string name, string text) {
        var parser = new SchemaParser(name, text);
        while (parser.token != "") parser.ParseDeclaration();
        return parser.file;
    }

    void ParseDeclaration() {
        switch (Take()) {
            case "syntax": Expect("="); Expect("\"proto2\""); Expect(";"); break;
            case "package": file.Package = Take(); Expect(";"); break;
            case "import": file.Imports.Add(Take().Trim('"')); Expect(";"); break;
            case "option": Expect("cc_generic_services"); Expect("="); Expect("false"); Expect(";"); break;
            case "enum": file.Enums.Add(ParseEnum(null)); break;
            case "message": file.Messages.Add(ParseMessage(null)); break;
            case "service": file.Services.Add(ParseService()); break;
            case var other: throw Error($"'{other}' is not supported here");
        }
    }

    Message ParseMessage(Message? outer) {
        var message = new Message(Take(), outer);
        // A missing brace can't loop forever: at the end of the text ParseField calls Take, which
        // throws.
        for (Expect("{"); !TryTake("}");) {
            if (TryTake("enum")) message.Enums.Add(ParseEnum(message));
            else if (TryTake("message")) message.Nested.Add(ParseMessage(message));
            else message.Fields.Add(ParseField());
        }
        return message;
    }

    Field ParseField() {
        // Taken before the label is consumed, since the field of the same name moves on with each
        // token. Resolve reports its errors here.
        int start = this.start;
        string label = Take();
        if (label is not ("required" or "optional" or "repeated")) throw Error($"'{label}' is not a field label");
        string type = Take(), name = Take();
        Expect("=");
        int number = TakeNumber();
        string? defaultText = null;
        if (TryTake("[")) {
            Expect("default");
            Expect("=");
            // The quotes go, so a default of "5" and one of 5 are stored alike; the field's type
            // tells them apart.
            defaultText = Take().Trim('"');
            Expect("]");
        }
        Expect(";");
        return new Field(label, type, name, number, defaultText, start);
    }

    EnumType ParseEnum(Message? outer) {
        var type = new EnumType(Take(), outer);
        for (Expect("{"); !TryTake("}"); Expect(";")) {
            string name = Take();
            Expect("=");
            type.Values.Add(new KeyValuePair<string, int>(name, TakeNumber()));
        }
        return type;
    }

    Service ParseService() {
        var service = new Service(Take());
        for (Expect("{"); !TryTake("}"); Expect(";")) {
            int start = this.start;
            Expect("rpc");
            string name = Take();
            Expect("(");
            string input = Take();
            Expect(")");
            Expect("returns");
            Expect("(");
            service.Methods.Add(new Method(name, input, Take(), start));
            Expect(")");
        }
        return service;
    }

    /// <summary>Finds the declarations that the fields' type names mean: in the message itself, in the file, in its imports.</summary>
    public static void Resolve(SchemaFile file, IEnumerable<SchemaFile> all) {
        // The file itself comes first, so its own declaration wins over an imported one of the
        // same name. Only direct imports count, matched by file name.
        SchemaFile[] visible = [file, .. all.Where(other => file.Imports.Contains(other.Name))];
        foreach (Message message in file.Messages) ResolveMessage(message, visible);
        foreach (Method method in file.Services.SelectMany(service => service.Methods))
            foreach (string type in new[] { method.Input, method.Output })
                if (!visible.Any(seen => seen.Messages.Any(message => message.Name == type)))
                    throw new SchemaError($"{method.Name}: there is no message {type}", method.Position);
    }

    static void ResolveMessage(Message message, SchemaFile[] visible) {
        foreach (Field field in message.Fields.Where(field => !s_plainTypes.Contains(field.TypeName))) {
            // Nested declarations come first and so hide those of the same name at file level.
            field.Message = message.Nested.Concat(visible.SelectMany(file => file.Messages)).FirstOrDefault(type => type.Name == field.TypeName);
            field.Enum = message.Enums.Concat(visible.SelectMany(file => file.Enums)).FirstOrDefault(type => type.Name == field.TypeName);
            if (field.Message == null && field.Enum == null)
                throw new SchemaError($"{message.Path}.{field.Name}: there is no type {field.TypeName}", field.Position);
        }
        // Has to follow the loop above: until Message is set, the tag of a message field looks
        // like that of a number. Wire type 0 also covers bool and enum, so lists of those are
        // refused too.
        foreach (Field field in message.Fields.Where(field => field.IsRepeated && (field.Tag & 7) == 0))
            throw new SchemaError($"{message.Path}.{field.Name}: lists of numbers are not supported", field.Position);
        foreach (Message nested in message.Nested) ResolveMessage(nested, visible);
    }

    string Take() {
        if (this.token == "") throw Error("the file ends too early");
        string token = this.token;
        Next();
        return token;
    }

    /// <summary>
    /// Take is called only to consume the token once it has parsed, so on failure the error still
    /// points at it. A minus is allowed, hexadecimal is not.
    /// </summary>
    int TakeNumber() => int.TryParse(token, NumberStyles.AllowLeadingSign, CultureInfo.InvariantCulture, out int number) && Take() != ""
        ? number : throw Error($"'{token}' is not a number");

    bool TryTake(string token) {
        if (this.token != token) return false;
        Next();
        return true;
    }

    void Expect(string token) {
        if (!TryTake(token)) throw Error($"'{token}' expected, not '{this.token}'");
    }

    void Next() {
        Match match = s_token.Match(text, end);
        token = match.Groups["token"].Value;
        // At the end of the text the group has not matched and its index would be 0, so errors
        // there point behind the last character.
        start = token == "" ? text.Length : match.Groups["token"].Index;
        end = match.Index + match.Length;
    }

    SchemaError Error(string message) => new(message, start);
}
