// What the host and its worker that reads links tell each other.
import type {GraphIndex} from "../../packages/core/channels/graph"
import type {
  LinkChange,
  LinkedFiles,
  LinkScope,
  LinkTarget,
  WrittenLink,
} from "../../packages/core/channels/links"

/** Questions by their names, as the worker answers them. Paths are full ones. */
export interface LinkQuestions {
  resolve(scope: LinkScope, link: WrittenLink): Promise<LinkTarget>
  linksOf(scope: LinkScope, path: string): Promise<LinkedFiles>
  graph(scope: LinkScope, countsWikiLinks: boolean): Promise<GraphIndex>
  suggest(scope: LinkScope, source: string, query: string, isWiki: boolean): Promise<string[]>
}

export type MessageToWorker =
  | {
      [Name in keyof LinkQuestions]: {id: number; question: Name; args: Parameters<LinkQuestions[Name]>}
    }[keyof LinkQuestions]
  /** Files and folders that may have changed; without paths, all of a workspace. */
  | {changed: string[]; root?: undefined}
  | {changed: undefined; root: string; isOver?: undefined}
  /** No window shows the workspace any more. */
  | {changed: undefined; root: string; isOver: true}
  /** The unsaved texts of notes that are another one than before; null once the file's own text counts. */
  | {drafts: Record<string, string | null>}

export type MessageFromWorker =
  {id: number; answer: unknown} | {id: number; error: string} | {change: LinkChange}
