import { parseJson } from '@protocol/fields'
const DATA_PREFIX = 'data: '

/** The JSON of an event's data lines; undefined when there is none. */
function parseEvent(event: string): unknown {
  const lines = event.split('\n').filter((line) => line.startsWith(DATA_PREFIX))
  return parseJson(lines.map((line) => line.slice(DATA_PREFIX.length)).join('\n'))
}

/** Yields the pieces that each read completes; one that no separator closes is dropped. Cancels the stream at its end. */
async function* readPieces(body: ReadableStream<Uint8Array>, separator: string): AsyncGenerator<string[]> {
  const reader = body.getReader()
  const decoder = new TextDecoder()
  let unfinished = ''
  try {
    for (let read = await reader.read(); !read.done; read = await reader.read()) {
      const pieces = (unfinished + decoder.decode(read.value, { stream: true })).split(separator)
      unfinished = pieces.pop() ?? ''
      yield pieces
    }
  } finally {
    reader.cancel().catch(() => {})
  }
}

/**
 * Reads server-sent events while they arrive and yields the JSON events of each read. An event that no blank line
 * closes is dropped. The stream is cancelled when the loop over it ends.
 */
export async function* readEventStream(body: ReadableStream<Uint8Array>): AsyncGenerator<unknown[]> {
  for await (const events of readPieces(body, '\n\n'))
    yield events.map(parseEvent).filter((event) => event !== undefined)
}

/** For streams in which each data line is an event by itself: yields what stands in those lines, unparsed. */
export async function* readDataLines(body: ReadableStream<Uint8Array>): AsyncGenerator<string> {
  for await (const lines of readPieces(body, '\n'))
    yield* lines.filter((line) => line.startsWith(DATA_PREFIX)).map((line) => line.slice(DATA_PREFIX.length))
}
