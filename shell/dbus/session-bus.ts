/// <reference path="./dbus-native.d.ts" />
import {connect, type Socket} from "node:net"
import {join} from "node:path"
import type {InterfaceDescription, MessageBus} from "@homebridge/dbus-native"

export interface RemoteObject {
  service: string
  path: string
  interface: string
}

/** Opens the first address that can be opened; an address is "family:key=value,key=value". */
async function openStream(addresses: string): Promise<Socket> {
  // The addresses are tried in their order; one that cannot be opened only leads to the next.
  for (const address of addresses.split(";")) {
    // "unix:path=/run/bus,guid=ab" turns into the query "path=/run/bus&guid=ab", whose parser also
    // decodes the %-escapes of such addresses.
    const values = new URLSearchParams(address.slice(address.indexOf(":") + 1).replaceAll(",", "&"))
    // Linux marks a socket outside the file system by a leading NUL byte.
    const path = values.get("path") ?? (values.has("abstract") ? `\0${values.get("abstract")}` : undefined)
    if (!address.startsWith("unix:") || !path) continue
    const stream = connect(path)
    try {
      await new Promise((resolve, reject) => stream.once("connect", resolve).once("error", reject))
      return stream
    } catch {} // the next address
  }
  throw new Error("The desktop's message bus does not answer")
}

/** The desktop's message bus, on which Linux desktops offer notifications, tray icons and their file manager. */
export class SessionBus {
  /**
   * Set by close(), so that errors of a connection that is going away are not logged.
   */
  #isClosed = false

  private constructor(private readonly bus: MessageBus) {}

  /**
   * Opens a new connection each time, which the caller owns and has to close. Rejects when the
   * environment names no bus or no address answers.
   */
  static async connect(): Promise<SessionBus> {
    const {XDG_RUNTIME_DIR, DBUS_SESSION_BUS_ADDRESS} = process.env
    const address =
      DBUS_SESSION_BUS_ADDRESS || (XDG_RUNTIME_DIR && `unix:path=${join(XDG_RUNTIME_DIR, "bus")}`)
    if (!address) throw new Error("There is no desktop message bus")
    const {default: dbus} = await import("@homebridge/dbus-native")
    const bus = dbus.createClient({stream: await openStream(address)})
    const connection = new SessionBus(bus)
    // Node throws an "error" event that nobody hears, so this listener has to stay even when there
    // is nothing to log.
    bus.connection.on("error", error => !connection.#isClosed && console.error(error))
    return connection
  }

  get name() {
    return this.bus.name ?? ""
  }

  /**
   * Answers the first value of the reply only. `Result` is the caller's claim about it; nothing
   * checks it here.
   */
  call<Result = unknown>(
    target: RemoteObject,
    member: string,
    signature?: string,
    ...body: unknown[]
  ): Promise<Result> {
    const {service: destination, path, interface: interfaceName} = target
    // Without a signature the body is left out as well, since the bus cannot encode values of
    // unknown types.
    const message = {destination, path, interface: interfaceName, member, ...(signature && {signature, body})}
    return new Promise((resolve, reject) =>
      this.bus.invoke(message, (error, value) =>
        error ? reject(new Error(error.message || error.name)) : resolve(value as Result),
      ),
    )
  }

  /** Hears a signal of an object until the returned function is called. */
  async onSignal(
    {path, interface: interfaceName}: RemoteObject,
    member: string,
    listener: (...values: never[]) => void,
  ) {
    // The bus hands a broadcast signal only to connections that asked for it by such a rule, so
    // listening waits until the rule is accepted.
    const rule = `type='signal',path='${path}',interface='${interfaceName}',member='${member}'`
    await new Promise<void>((resolve, reject) =>
      this.bus.addMatch(rule, error => (error ? reject(new Error(error.message)) : resolve())),
    )
    const event = this.bus.mangle(path, interfaceName, member)
    const hear = (values: never[]) => listener(...values)
    this.bus.signals.on(event, hear)
    // Only the listener goes; the rule stays with the bus as long as the connection does.
    return () => void this.bus.signals.off(event, hear)
  }

  publish(path: string, description: InterfaceDescription, implementation: object) {
    this.bus.exportInterface(implementation, path, description)
  }

  emit(path: string, interfaceName: string, name: string, signature?: string, ...values: unknown[]) {
    this.bus.sendSignal(path, interfaceName, name, signature, values)
  }

  close() {
    // Has to come before the end of the connection, whose errors would otherwise be logged.
    this.#isClosed = true
    this.bus.connection.end()
  }
}
