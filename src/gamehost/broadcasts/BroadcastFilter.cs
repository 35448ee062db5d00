/*
 * Builds client filters as nested arrays and writes them as MessagePack. The factory methods make
 * single comparisons or join two filters under one operator, sharing the operands' arrays instead
 * of copying them. Serialization and the text form each walk the same tree recursively, so an
 * array inside an expression counts as a subexpression, not as a value.
 */
using System.Text;
using MessagePack;

namespace Kestrix.GameHost;

/// <summary>
/// Chooses clients by their filter values. An expression is an array with its operator in front: ["and", left, right], or
/// [name, "==", value]. It never changes, so one filter serves many broadcasts.
/// </summary>
public sealed class BroadcastFilter(object?[] conditions) {
    /// <summary>
    /// Indexed by the numeric value of BroadcastFilterOperator, so both must keep the same order:
    /// GTE is 3 and gives "&gt;=". EnumEnd is 6 and would throw.
    /// </summary>
    static readonly string[] _operatorStrings = ["==", "!=", ">", ">=", "<", "<="];

    readonly object?[] _conditions = conditions;
    string? text;

    public static BroadcastFilter PropertyEquals(string propertyName, object? value) => PropertyCompare(propertyName, BroadcastFilterOperator.EQ, value);

    public static BroadcastFilter PropertyCompare(string propertyName, BroadcastFilterOperator op, object? value) =>
        new([propertyName, _operatorStrings[(int)op], value]);

    public static BroadcastFilter And(BroadcastFilter left, BroadcastFilter right) => new(["and", left._conditions, right._conditions]);

    public static BroadcastFilter Or(BroadcastFilter left, BroadcastFilter right) => new(["or", left._conditions, right._conditions]);

    public void SerializeTo(ref MessagePackWriter writer) => Write(ref writer, _conditions);

    static void Write(ref MessagePackWriter writer, object?[] expression) {
        writer.WriteArrayHeader(expression.Length);
        foreach (object? element in expression) {
            // A nested array gets its own header; other elements, null too, go to the serializer
            // as object.
            if (element is object?[] inner) Write(ref writer, inner);
            else MessagePackSerializer.SerializeExt(typeof(object), ref writer, element);
        }
    }

    public override string ToString() => text ??= Append(new StringBuilder(), _conditions).ToString();

    /// <summary>
    /// Two joined comparisons come out as ["and", ["level", "&gt;=", 10], ["team", "==", null]].
    /// </summary>
    static StringBuilder Append(StringBuilder text, object?[] expression) {
        text.Append('[');
        for (int i = 0; i < expression.Length; i++) {
            if (i > 0) text.Append(", ");
            if (expression[i] is object?[] inner) Append(text, inner);
            else if (expression[i] is string word) text.Append('"').Append(word).Append('"');
            else text.Append(expression[i]?.ToString() ?? "null");
        }
        return text.Append(']');
    }
}
