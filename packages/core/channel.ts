/**
 * Messages between the host and its windows. Each service family lists its messages once, as typed
 * constants that both sides import, so that the compiler checks host and window together.
 */

/** A message that a window sends and the host answers once: a value or an error. */
export interface RequestChannel<Args extends unknown[], Result> {
  readonly name: string
  readonly types?: {args: Args; result: Result}
}

/** A one-way message, from a window to the host or from the host to a window. */
export interface NoticeChannel<Args extends unknown[]> {
  readonly name: string
  readonly types?: {args: Args}
}

type AnyChannel = {readonly types?: {args: unknown[]; result?: unknown}}
export type ArgumentsOf<Channel extends AnyChannel> = NonNullable<Channel["types"]>["args"]
export type ResultOf<Channel extends RequestChannel<unknown[], unknown>> = NonNullable<
  Channel["types"]
>["result"]

export const request = <Args extends unknown[], Result>(name: string): RequestChannel<Args, Result> => ({
  name,
})

export const notice = <Args extends unknown[]>(name: string): NoticeChannel<Args> => ({name})
