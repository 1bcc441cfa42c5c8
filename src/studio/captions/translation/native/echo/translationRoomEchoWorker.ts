/*
 * Answers each request with its comparison, under the same id.
 */
import { analyzeEcho, type EchoRequest } from './echoAnalysis'

self.addEventListener('message', ({ data: { id, played, heard } }: MessageEvent<EchoRequest>) => {
  self.postMessage({ id, ...analyzeEcho(played, heard) }, {})
})
