/*
 * Posts a file with a tag as a multipart form and reports the outcome as a flag and a Chinese
 * message. UploadFile builds the form and catches what fails before sending, such as a file that
 * can't be opened. Send posts it and turns the reply or the failure into text.
 */
using System.Net;
using System.Net.Http.Headers;
using System.Net.Sockets;

namespace Client.Tools;

/// <summary>Sends the file of a test to whoever collects them.</summary>
public static class FileNetOperateManager {
    /// <summary>
    /// Made on first use and then shared, so uploads can reuse open connections.
    /// </summary>
    static readonly Lazy<HttpClient> client = new(static () => new() { DefaultRequestHeaders = { Accept = { new("application/json") } } });

    /// <summary>Whether it arrived, and what there is to say about it. It never throws.</summary>
    public static async Task<(bool, string)> UploadFile(string url, string filePath, string content = "") {
        if (!File.Exists(filePath)) return (false, "错误: 找不到性能数据文件");
        try {
            // Disposing the form also disposes its parts and so closes the file. The await in the
            // return below keeps the form alive until sending has ended.
            using var form = new MultipartFormDataContent();
            var file = new StreamContent(File.OpenRead(filePath));
            file.Headers.ContentType = new MediaTypeHeaderValue("text/plain");
            form.Add(file, "file", Path.GetFileName(filePath));
            form.Add(new StringContent(content), "tag");
            return await Send(url, form);
        } catch (Exception e) { return (false, "上传发生异常: " + e.Message); }
    }

    static async Task<(bool, string)> Send(string url, HttpContent form) {
        // The catches go from special to general. HttpClient reports a timeout as a cancelled
        // task, which is why cancellation gives the timeout message.
        try {
            using var response = await client.Value.PostAsync(url, form);
            string body = await response.Content.ReadAsStringAsync();
            return response.IsSuccessStatusCode ? (true, "上传成功！响应内容: " + body)
                : (false, $"上传失败！状态码: {(int)response.StatusCode} {response.StatusCode}\n错误详情: {body}");
        } catch (HttpRequestException e) { return (false, $"HTTP请求异常: {e.Message}{Reason(e.InnerException as SocketException)}"); }
        catch (OperationCanceledException) { return (false, "上传请求超时，请检查网络连接并重试"); }
        catch (Exception e) { return (false, "上传请求失败: " + e.Message); }
    }

    /// <summary>
    /// Without a socket error inside the exception the value is null and nothing is added.
    /// </summary>
    static string Reason(SocketException? error) => error?.SocketErrorCode switch {
        SocketError.ConnectionRefused => "\n可能原因: 服务器未运行或端口被阻止",
        SocketError.TimedOut => "\n可能原因: 服务器响应超时，请检查网络连接",
        SocketError.HostNotFound => "\n可能原因: 无法解析服务器地址，请检查URL是否正确",
        _ => ""
    };
}
