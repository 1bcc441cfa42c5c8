import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { setTimeout } from 'node:timers/promises'

/** A server on this machine that stores what it receives and answers with `status`. */
export async function listenForWebhooks() {
  const receiver = {
    url: '',
    status: 200,
    /** Where a status of 3xx sends the caller. */
    location: '',
    /** How long it takes for each answer. */
    waitMs: 0,
    /** The most requests that it has had to answer at the same time. */
    mostAtOnce: 0,
    received: [] as { body: string; signature: string }[],
    close: (): void => server.close().closeAllConnections(),
  }
  let unanswered = 0
  const server = createServer((request, response) => {
    unanswered += 1
    receiver.mostAtOnce = Math.max(receiver.mostAtOnce, unanswered)
    response.on('close', () => (unanswered -= 1))
    void text(request).then(async (body) => {
      receiver.received.push({ body, signature: String(request.headers['x-halvo-signature']) })
      if (receiver.waitMs > 0) await setTimeout(receiver.waitMs)
      response.writeHead(receiver.status, { location: receiver.location }).end()
    })
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  receiver.url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/hook`
  return receiver
}
