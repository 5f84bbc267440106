import {StateEffect} from "@codemirror/state"

/**
 * Defines an effect that says all by being there. Where a filter adds to a transaction, the framework maps its
 * effects, and drops those that map to undefined: hence null.
 */
export const defineSignal = () => StateEffect.define<void>({map: () => null as unknown as undefined})
