import {createIndexer, type IndexRequest} from "../editor/markdown/block-index/messages"

const answer = createIndexer()

addEventListener("message", ({data}: MessageEvent<IndexRequest>) => postMessage(answer(data)))
