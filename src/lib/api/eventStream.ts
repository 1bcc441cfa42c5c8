const DATA_PREFIX = 'data: '

/** The JSON of an event's data lines; undefined when there is none. */
function parseEvent(event: string): unknown {
  const lines = event.split('\n').filter((line) => line.startsWith(DATA_PREFIX))
  try {
    return JSON.parse(lines.map((line) => line.slice(DATA_PREFIX.length)).join('\n')) as unknown
  } catch {
    return undefined
  }
}

/**
 * Reads server-sent events while they arrive and yields the JSON events of each read. An event that no blank line
 * closes is dropped. The stream is cancelled when the loop over it ends.
 */
export async function* readEventStream(body: ReadableStream<Uint8Array>): AsyncGenerator<unknown[]> {
  const reader = body.getReader()
  const decoder = new TextDecoder()
  let unfinished = ''
  try {
    for (let read = await reader.read(); !read.done; read = await reader.read()) {
      const events = (unfinished + decoder.decode(read.value, { stream: true })).split('\n\n')
      unfinished = events.pop() ?? ''
      yield events.map(parseEvent).filter((event) => event !== undefined)
    }
  } finally {
    reader.cancel().catch(() => {})
  }
}
