import {answerMatchTask, type MatchTask} from "../app/views/markdown/find/match-finder"

addEventListener("message", ({data}: MessageEvent<MatchTask>) => postMessage(answerMatchTask(data)))
