/**
 * Messages between the host and its windows. Each service lists its messages once, as typed constants that
 * both sides import, so that the compiler checks host and window together.
 */

/** A message that a window sends and the host answers once: a value or an error. */
export interface RequestChannel<Args extends unknown[], Result> {
  readonly name: string
  readonly kind: "request"
  readonly types?: {args: Args; result: Result}
}

/** A one-way message from a window to the host. */
export interface NoticeChannel<Args extends unknown[]> {
  readonly name: string
  readonly kind: "notice"
  readonly types?: {args: Args}
}

/** A one-way message from the host to its windows. */
export interface EventChannel<Args extends unknown[]> {
  readonly name: string
  readonly kind: "event"
  readonly types?: {args: Args}
}

type AnyChannel = {readonly types?: {args: unknown[]; result?: unknown}}
export type ArgumentsOf<Channel extends AnyChannel> = NonNullable<Channel["types"]>["args"]
export type ResultOf<Channel extends RequestChannel<unknown[], unknown>> = NonNullable<
  Channel["types"]
>["result"]

export const request = <Args extends unknown[], Result>(name: string): RequestChannel<Args, Result> => ({
  name,
  kind: "request",
})

export const notice = <Args extends unknown[]>(name: string): NoticeChannel<Args> => ({name, kind: "notice"})

export const event = <Args extends unknown[]>(name: string): EventChannel<Args> => ({name, kind: "event"})
