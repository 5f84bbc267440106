import {type AnalysisRequest, createAnalyser} from "../app/views/analysis/analyser"

const analyse = createAnalyser(result => postMessage(result))

addEventListener("message", ({data}: MessageEvent<AnalysisRequest>) => analyse(data))
