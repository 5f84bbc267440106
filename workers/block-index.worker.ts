import {createIndexer, type IndexRequest} from "../editor/markdown/block-index/messages"

const answer = createIndexer()

onmessage = ({data}: MessageEvent<IndexRequest>) => postMessage(answer(data))
