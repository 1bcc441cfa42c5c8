import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'

/** A server on this machine that stores what it receives and answers with `status`. */
export async function listenForWebhooks() {
  const receiver = {
    url: '',
    status: 200,
    /** Where a status of 3xx sends the caller. */
    location: '',
    received: [] as { body: string; signature: string }[],
    close: (): void => server.close().closeAllConnections(),
  }
  const server = createServer((request, response) => {
    void text(request).then((body) => {
      receiver.received.push({ body, signature: String(request.headers['x-halvo-signature']) })
      response.writeHead(receiver.status, { location: receiver.location }).end()
    })
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  receiver.url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/hook`
  return receiver
}
