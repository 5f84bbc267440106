import {createMatchAnswerer, type MatchTask} from "../app/views/markdown/find/match-finder"

const answer = createMatchAnswerer(reply => postMessage(reply))

addEventListener("message", ({data}: MessageEvent<MatchTask>) => answer(data))
