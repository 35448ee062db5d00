/*
 * Marks server containers as entities or components, without adding members.
 */
using Kestrix.Property.Common;

namespace Kestrix.Property.Server;

public interface IPropertyEntityServer : IPropertyContainerServer;

public interface IPropertyComponentServer : IPropertyContainerServer;
