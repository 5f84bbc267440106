import {reactive} from "vue"
import {onReviewChanged, type ReviewProgress} from "../../../packages/plugin-core"

/** What has become of the edits that were proposed since the window was opened, by the ids of their proposals. */
const proposals = reactive(new Map<string, ReviewProgress>())
onReviewChanged(progress => proposals.set(progress.proposalId, progress))

/** How far the user has got with the edits that a call of a tool has proposed, if it has. */
export function proposalOf(result: string): ReviewProgress | undefined {
  const id = /"proposalId":"([^"]+)"/.exec(result)?.[1]
  return id === undefined ? undefined : proposals.get(id)
}
