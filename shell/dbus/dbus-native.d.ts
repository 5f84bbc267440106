/** The part of the package that the shell uses. */
declare module "@homebridge/dbus-native" {
  // The error comes first and is null or undefined on success; the results follow as separate
  // values.
  type Answer = (error: {name: string; message: string} | null | undefined, ...values: unknown[]) => void

  export interface Message {
    destination?: string
    path: string
    interface: string
    member: string
    signature?: string
    body?: unknown[]
  }

  /** For each member the signatures of its arguments and of its result. */
  export interface InterfaceDescription {
    /**
     * An exported object has to offer its members under the names listed here.
     */
    name: string
    /**
     * Arguments come first, then the result: ["susssasa{sv}i", "u"] takes eight arguments and
     * answers one unsigned number.
     */
    methods: Record<string, [string, string, ...string[]]>
    signals: Record<string, [string, ...string[]]>
    properties: Record<string, string>
  }

  export interface MessageBus {
    name?: string
    connection: import("node:events").EventEmitter & {end(): void}
    signals: import("node:events").EventEmitter
    invoke(message: Message, answer: Answer): void
    invokeDbus(message: Partial<Message>, answer: Answer): void
    addMatch(rule: string, answer: Answer): void
    /**
     * Builds the event name under which `signals` passes on a signal, so a listener has to give
     * the same path, interface and member as the sender.
     */
    mangle(path: string, interfaceName: string, member: string): string
    exportInterface(implementation: object, path: string, description: InterfaceDescription): void
    sendSignal(
      path: string,
      interfaceName: string,
      name: string,
      signature?: string,
      values?: unknown[],
    ): void
    requestName(name: string, flags: number, answer: Answer): void
  }

  export function createClient(options: {stream: import("node:net").Socket}): MessageBus
}
