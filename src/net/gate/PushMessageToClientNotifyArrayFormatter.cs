/*
 * Writes a list as one outer array in which each message is an array of number and bytes, with nil
 * for a null list, and reads the same shape back. Reading goes by position, so the order of the
 * two parts must stay.
 */
using System.Buffers;
using MessagePack;
using MessagePack.Formatters;

namespace Client.Net;

/// <summary>Pushed messages as lists of number and bytes. Newer servers may add to them.</summary>
public sealed class PushMessageToClientNotifyArrayFormatter : IMessagePackFormatter<PushMessageToClientNotify[]?> {
    public void Serialize(ref MessagePackWriter writer, PushMessageToClientNotify[]? value, MessagePackSerializerOptions options) {
        if (value == null) {
            writer.WriteNil();
            return;
        }
        writer.WriteArrayHeader(value.Length);
        foreach (var message in value) {
            writer.WriteArrayHeader(2);
            writer.Write(message.MsgId);
            writer.Write(message.MsgData);
        }
    }

    public PushMessageToClientNotify[]? Deserialize(ref MessagePackReader reader, MessagePackSerializerOptions options) {
        if (reader.TryReadNil()) return null;
        options.Security.DepthStep(ref reader);
        var messages = new PushMessageToClientNotify[reader.ReadArrayHeader()];
        for (int i = 0; i < messages.Length; i++) {
            int parts = reader.ReadArrayHeader();
            // An entry of [7, bytes, x] gives MsgId 7 and its bytes and skips x, so that the
            // reader stands at the next entry; [7] alone leaves MsgData null.
            for (int part = 0; part < parts; part++) {
                if (part == 0) messages[i].MsgId = reader.ReadInt32();
                else if (part == 1) messages[i].MsgData = reader.ReadBytes()?.ToArray();
                else reader.Skip();
            }
        }
        reader.Depth--;
        return messages;
    }
}
