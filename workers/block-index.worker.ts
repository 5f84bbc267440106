import {createIndexer, type IndexRequest, type TextPart} from "../editor/markdown/block-index/messages"

const answer = createIndexer()

addEventListener("message", ({data}: MessageEvent<IndexRequest | TextPart>) => {
  const reply = answer(data)
  if (reply) postMessage(reply, {transfer: reply.result ? [reply.result.numbers.buffer] : []})
})
