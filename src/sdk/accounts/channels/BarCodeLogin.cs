/*
 * Runs from DoAuth through the scanner to OnBarCodeResult, which takes a token from the scanned
 * address and gives it to ShowAuth; the page then answers to OnBarLoginJsCallBack. Both handlers
 * sit on static events and take themselves off once their answer has come. Outcomes go through
 * Report to BarCodeLoginResultEvent. No flow is begun in ZkSDKLogin, so the player here stays
 * signed in.
 */
using System.Text.Json;
using Engine;

namespace Zk;

/// <summary>Lets another device sign in with the account of this one: reads its QR code and asks the player on a page.</summary>
public static class BarCodeLogin {
    const string TAG = "BarCodeLogin";

    /// <summary>Once for each attempt.</summary>
    public static event OnZkSDKRetEventHandler<ZkSDKBaseRet>? BarCodeLoginResultEvent;

    public static void DoAuth() {
        // Removing first keeps a single subscription however often this is called; two would
        // report one scan twice.
        BarCode.BarCodeResultEvent -= OnBarCodeResult;
        BarCode.BarCodeResultEvent += OnBarCodeResult;
        // Counted before the call, so that the count is right even if the scanner answers at once.
        ZkSDKLogin.Expect(BarCode.SDKID);
        BarCode.ShowBarCode();
    }

    /// <summary>Opens the page for the token that the other device shows.</summary>
    public static void ShowAuth(string qrCode) {
        if (!FennixLogin.HasClient(TAG)) {
            Report(ResultCode.ERROR, LanguageManager.Instance.LoginFailed());
            return;
        }
        Log.I("open auth url : " + Router.BarCodeAuthUrl);
        ZkSDKWebHandle.OnMessageRetEvent -= OnBarLoginJsCallBack;
        ZkSDKWebHandle.OnMessageRetEvent += OnBarLoginJsCallBack;
        string page = PublisherPage.Address(Router.BarCodeAuthUrl, "android", ZkSDKLogin.Token);
        // TokenIn has decoded the token, so it is escaped again: "a&b" goes out as "a%26b" and
        // can't add a parameter of its own.
        ZkSDKImpl.OpenWebview($"{page}&qrcodeToken={Uri.EscapeDataString(qrCode)}", "", new() { ["type"] = "barcode" }, false);
    }

    static void OnBarCodeResult(ZkSDKBaseRet result) {
        // After two calls of DoAuth the count is 2, so a failure is taken for the replaced scan
        // and the handler stays on for the second. The check also clears the count, so the next
        // failure is reported.
        if (ZkSDKLogin.IsEarlierFailure(BarCode.SDKID, result)) return;
        BarCode.BarCodeResultEvent -= OnBarCodeResult;
        if (result.code == ResultCode.CANCER) Report(ResultCode.CANCER);
        else if (result.code == ResultCode.ERROR) Report(ResultCode.ERROR, LanguageManager.Instance.GetCameraPermissionFailed());
        else if (result.code == ResultCode.SUCCESS) {
            if (!TryRead(result.data, out var code)) Report(ResultCode.ERROR);
            else if (TokenIn(code!) is { } token) ShowAuth(token);
            else Report(ResultCode.ERROR, LanguageManager.Instance.LoginFailed());
        }
    }

    static bool TryRead(string? data, out Uri? code) {
        code = null;
        // A missing "result" or text that is no absolute address, such as "hello", gives false; an
        // address of another kind passes here and is turned down by TokenIn.
        try { return Uri.TryCreate(SdkJson.ReadTexts(data ?? "").GetValueOrDefault("result"), UriKind.Absolute, out code); } catch (JsonException e) {
            Log.E(TAG, "The scanner's answer can't be read: " + e.Message);
            return false;
        }
    }

    // Of "fennix://login?auth=TOKEN"; none for any other code.
    static string? TokenIn(Uri code) {
        if (!code.Scheme.Equals("fennix", StringComparison.OrdinalIgnoreCase) || !code.Host.Equals("login", StringComparison.OrdinalIgnoreCase)) return null;
        return code.Query.TrimStart('?').Split('&').Select(static piece => piece.Split('='))
            .Where(static pair => pair.Length == 2 && Uri.UnescapeDataString(pair[0]).Equals("auth", StringComparison.OrdinalIgnoreCase))
            .Select(static pair => Uri.UnescapeDataString(pair[1])).FirstOrDefault();
    }

    static void OnBarLoginJsCallBack(ZkSDKJSCallbackRet message) {
        if (message.funcName is not ("barCodeAuthResult" or ZkSDKWebHandle.Closed or ZkSDKWebHandle.Unopened) || !message.IsOf(Router.BarCodeAuthUrl)) return;
        // Taken off at the first answer, so the closing of the page after "confirm" isn't reported
        // as a cancel.
        ZkSDKWebHandle.OnMessageRetEvent -= OnBarLoginJsCallBack;
        if (message.data == "confirm") Report(ResultCode.SUCCESS);
        else if (message.data == "cancel" || message.funcName == ZkSDKWebHandle.Closed) Report(ResultCode.CANCER);
        else Report(ResultCode.ERROR, LanguageManager.Instance.LoginFailed());
    }

    static void Report(long code, string message = "") {
        Log.I($"barcode result : {code}");
        BarCodeLoginResultEvent.Tell(new(code, message, ""));
    }
}
