import type {PetPose} from "../../packages/core/channels/pet"

interface Situation {
  /** A pose that an event has asked for, until its time is over. */
  passing?: PetPose
  isThinking: boolean
  /** The user works in one of the windows. */
  isFocused: boolean
  hour: number
}

/** What the pet does: whatever just happened first, then work, then sleep. */
export function choosePose({passing, isThinking, isFocused, hour}: Situation): PetPose {
  if (passing) return passing
  if (isThinking) return "thinking"
  if (hour >= 23 || hour < 5) return "sleepy"
  return isFocused ? "focused" : "idle"
}
