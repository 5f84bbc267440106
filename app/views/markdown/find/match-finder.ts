import {errorMessage} from "../../../../packages/core"
import {findMatches, type Match, type MatchQuery} from "./matches"

export interface MatchTask extends MatchQuery {
  text: string
}

/** Pairs of offsets, or what is wrong with the query. */
export type MatchReply = {offsets: Uint32Array} | {error: string}

export function answerMatchTask({text, ...query}: MatchTask): MatchReply {
  try {
    return {offsets: Uint32Array.from(findMatches(text, query).flatMap(({from, to}) => [from, to]))}
  } catch (error) {
    return {error: errorMessage(error)}
  }
}

/** Milliseconds that a regular expression may take: some never end. */
const LIMIT = 1000

const spawn = () =>
  new Worker(new URL("../../../../workers/text-matches.worker.ts", import.meta.url), {type: "module"})

/** Finds matches. Regular expressions are tried beside the page, and given up when they take too long. */
export function createMatchFinder(tooSlow: () => string) {
  let worker: Worker | undefined
  let giveUp: (() => void) | undefined

  function stop() {
    worker?.terminate()
    worker = undefined
  }

  function findExpression(task: MatchTask): Promise<Match[] | undefined> {
    giveUp?.()
    worker ??= spawn()
    const own = worker
    return new Promise((resolve, reject) => {
      const end = () => {
        clearTimeout(timer)
        giveUp = undefined
      }
      const timer = setTimeout(() => {
        end()
        stop()
        reject(new Error(tooSlow()))
      }, LIMIT)
      giveUp = () => {
        end()
        stop()
        resolve(undefined)
      }
      own.onmessage = ({data}: MessageEvent<MatchReply>) => {
        end()
        if ("error" in data) return reject(new Error(data.error))
        const {offsets} = data
        resolve(
          Array.from({length: offsets.length / 2}, (_, at) => ({
            from: offsets[2 * at]!,
            to: offsets[2 * at + 1]!,
          })),
        )
      }
      own.postMessage(task)
    })
  }

  return {
    /** Answers nothing when another search has begun since; fails when the expression can't be used. */
    find: async (text: string, query: MatchQuery): Promise<Match[] | undefined> =>
      query.isExpression && query.query ? findExpression({text, ...query}) : findMatches(text, query),
    stop() {
      giveUp?.()
      stop()
    },
  }
}
