/*
 * Collects settings and hands them to a new GameClient in Build, which neither starts nor connects
 * it. The setters return the builder for chaining and check nothing. Gate lists and servers fall
 * back to local defaults separately, so setting one leaves the default of the other in force.
 */
namespace Kestrix.Client;

public sealed partial class GameClient {
    /// <summary>Sets a client up. What is not set points to gates on this machine.</summary>
    public sealed class Builder {
        static readonly string[] _defaultMicroGateList = ["127.0.0.1:33100"];
        static readonly (int, string, string[])[] _defaultServerInfos = [(1, "cluster01", ["127.0.0.1:20000"])];

        readonly List<(int ClusterId, string ClusterName, string[] Addrs)> _serverInfos = [];
        string[] _microGateList = [];
        uint[] _backoffSeconds = [0, 1, 1, 2, 3, 5, 8, 13];
        bool _useMsDirServcie;
        bool _ignorePropertyNotFound;

        /// <summary>
        /// Replaces the list set before, whereas AddStaticServerInfo adds to its own. Null counts
        /// as empty, which brings back the default gate in Build.
        /// </summary>
        public Builder SetMicroGateList(string[]? microGateList) {
            _microGateList = microGateList ?? [];
            return this;
        }

        public Builder AddStaticServerInfo(int clusterId, string clusterName, string[] addrs) {
            _serverInfos.Add((clusterId, clusterName, addrs));
            return this;
        }

        /// <summary>Waits between the attempts to reconnect the micro-service gate; at least three.</summary>
        public Builder SetBackoffReconnectTimes(uint[] backoffSeconds) {
            _backoffSeconds = backoffSeconds;
            return this;
        }

        public Builder UseMsDirService(bool flag) {
            _useMsDirServcie = flag;
            return this;
        }

        public Builder SetIgnorePropertyNotFoundError(bool flag) {
            _ignorePropertyNotFound = flag;
            return this;
        }

        public GameClient Build() {
            // Each Build makes a new client, but the arrays given to the setters are passed on by
            // reference, so later changes to their contents can reach clients already built.
            var client = new GameClient();
            client.SetGateList(_microGateList.Length > 0 ? _microGateList : _defaultMicroGateList);
            (int, string, string[])[] servers = _serverInfos.Count > 0 ? [.. _serverInfos] : [.. _defaultServerInfos];
            // The default is not mixed with given servers: a single AddStaticServerInfo, even for
            // cluster 7, leaves cluster01 out.
            foreach ((int clusterId, string clusterName, string[] addrs) in servers) client.AddStaticServerInfo(clusterId, clusterName, addrs);
            client.SetBackoffReconnectTimes(_backoffSeconds);
            client.UseMsDirService(_useMsDirServcie);
            client.IgnorePropertyNotFound = _ignorePropertyNotFound;
            return client;
        }
    }
}
