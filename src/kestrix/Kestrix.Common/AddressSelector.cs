/*
 * Keeps addresses in the order they were added, duplicates included, and draws one at random, so a
 * repeated address comes up more often.
 */
namespace Kestrix.Common;

/// <summary>Gate addresses, "host:port" each, of which a client picks one.</summary>
public sealed class AddressSelector {
    readonly List<string> _address = [];
    Random? _random;

    public long Count => _address.Count;

    public string this[int position] => _address[position];

    public void Add(string address) => _address.Add(address);

    public void AddRange(IEnumerable<string> addresses) => _address.AddRange(addresses);

    public string GetRandomAddress() {
        _random ??= new Random((int)DateTimeOffset.UtcNow.ToUnixTimeSeconds());
        // Needs at least one address: with none, Next(0) gives 0 and the indexer throws.
        return _address[_random.Next(_address.Count)];
    }
}
