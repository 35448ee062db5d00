/*
 * Logs an account in with a form post and hands back the ticket found in the JSON answer. Both
 * public methods lead to one coroutine, which Answered drives through RegionalBootstrap.WrapLogin.
 * The field logins keeps a second login from starting while one is open. The coroutine and
 * Answered's finally both report through Complete, where End decides whether the caller hears of
 * it.
 */
using System.Collections;
using System.Text;
using System.Text.Json;
using Client.Base;
using Engine;
using Engine.Net;

namespace Client.Net;

// The ticket that lets an account into the game.
public sealed partial class HttpNetworkManager {
    public const int RecoveryAccountChannelId = 15;
    const int LoginTimeout = 15;

    readonly Attempts logins = new();

    /// <summary>Calls back with whether it worked, and the ticket. While one request runs, others are ignored.</summary>
    public void RequestRecoveryOfficialSdkTicket(string? account, string? password, Action<bool, string?>? callback) =>
        RequestRecoveryOfficialSdkTicketWithCode(account, password, (isOk, ticket, _) => callback.Tell(isOk, ticket));

    /// <summary>Calls back with whether it worked, the ticket and the server's code. While one request runs, others are ignored.</summary>
    public void RequestRecoveryOfficialSdkTicketWithCode(string? account, string? password, Action<bool, string?, long>? callback) {
        if (logins.IsOpen) return;
        // A blank account is turned down, but a password of spaces counts and is sent. No attempt
        // has begun yet, so there is none to end here.
        if (string.IsNullOrWhiteSpace(account) || string.IsNullOrEmpty(password)) {
            Calls.Answer(() => callback.Tell(false, null, 0));
            return;
        }
        var login = logins.BeginFor(callback);
        StartRoutine(Answered(
            () => RequestRecoveryOfficialSdkTicketCoroutine(RecoveryServerListAdapter.AuthLoginUrl, account, password, Complete),
            () => Complete(false, null, 0)));

        // Runs twice in an ordinary login, first with the result and then with the failure from
        // Answered; the caller is told only when End returns true.
        void Complete(bool isOk, string? ticket, long code) { if (login.End()) Calls.Answer(() => callback.Tell(isOk, ticket, code)); }
    }

    // However it ends, the caller hears of it.
    static IEnumerator Answered(Func<IEnumerator> begin, Action otherwise) {
        // Still null in the finally when begin or WrapLogin throws; the failure is reported all
        // the same.
        IEnumerator? steps = null;
        try {
            steps = RegionalBootstrap.WrapLogin(begin());
            while (steps.MoveNext()) yield return steps.Current;
        } finally {
            (steps as IDisposable)?.Dispose();
            otherwise();
        }
    }

    static IEnumerator RequestRecoveryOfficialSdkTicketCoroutine(string url, string account, string password, Action<bool, string?, long> callback) {
        string form = $"identity={Uri.EscapeDataString(account)}&credential={Uri.EscapeDataString(password)}&channel_id={RecoveryAccountChannelId}";
        using var request = new WebRequest(url, "POST") { Body = Encoding.UTF8.GetBytes(form), TimeoutSeconds = LoginTimeout };
        request.SetHeader("Content-Type", "application/x-www-form-urlencoded");
        RegionalBootstrap.ConfigureLoginRequest(request);
        request.Send();
        yield return request;
        if (!request.Succeeded) {
            // Here the HTTP status takes the place of the server's own code.
            callback(false, null, request.Status);
            yield break;
        }
        var (code, token) = ReadTicket(request.Text);
        // A 401 inside the JSON refuses even with a token; with other codes the token decides.
        // {"code":0,"data":{"token":"abc"}} gives true, "abc" and 0; with 401 in it, false, null
        // and 401.
        bool isOk = code != 401 && !string.IsNullOrWhiteSpace(token);
        callback(isOk, isOk ? token : null, code);
    }

    static (long Code, string? Token) ReadTicket(string? text) {
        try {
            using var answer = JsonDocument.Parse(text ?? "");
            // Asking an array or a number for a property throws InvalidOperationException, which
            // the catch below doesn't take.
            if (answer.RootElement.ValueKind != JsonValueKind.Object) return default;
            // A missing code counts as 0. One like 1.5 makes GetInt64 throw FormatException, and
            // then the token is lost too.
            long code = answer.RootElement.TryGetProperty("code", out var number) && number.ValueKind == JsonValueKind.Number ? number.GetInt64() : 0;
            // Without "data" the element has the kind Undefined, so hasToken becomes false.
            answer.RootElement.TryGetProperty("data", out var data);
            bool hasToken = data.ValueKind == JsonValueKind.Object && data.TryGetProperty("token", out var token) && token.ValueKind == JsonValueKind.String;
            return (code, hasToken ? data.GetProperty("token").GetString() : null);
        } catch (Exception e) when (e is JsonException or FormatException) {
            Log.Warning("The answer to a login is no JSON");
            return default;
        }
    }
}
