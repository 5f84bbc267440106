/** Who is to have the keyboard, as far as the user hasn't settled it. */
export type State =
  /** It is where the user has put it. */
  | "settled"
  /** What had it is gone, hidden or locked. It goes back as soon as that can have it, or what took its place. */
  | "lost"
  /** The user goes on to a document that doesn't show yet. Only that one gets it. */
  | "awaited"
  /** Something else was shown unasked where the user writes. Only typing leads back there. */
  | "covered"

export type Event =
  /** Something got the keyboard. */
  | "taken"
  /** Nothing has it any more. */
  | "dropped"
  /** Nothing has it any more, because something else was shown unasked. */
  | "covered"
  /** The user asks for a document. */
  | "asked"
  /** What the user asked for won't come. */
  | "refused"
  /** The user turns to what shows, with the mouse or a key that writes nothing. */
  | "looked"

/** What isn't listed changes nothing. */
const transitions: Record<State, Partial<Record<Event, State>>> = {
  settled: {dropped: "lost", covered: "covered", asked: "awaited"},
  lost: {taken: "settled", covered: "covered", asked: "awaited"},
  awaited: {taken: "settled", refused: "lost"},
  covered: {taken: "settled", asked: "awaited", looked: "lost"},
}

export const nextState = (state: State, event: Event): State => transitions[state][event] ?? state
