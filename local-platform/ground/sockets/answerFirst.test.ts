/*
 * Checks that answers overtake waiting news without loss, disorder or broken messages. Two tests
 * use a real server and page, because the order depends on what piles up while the page doesn't
 * read. The last one plays the connection itself, to measure the time for a very long queue.
 */
import { EventEmitter } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo, Socket as Line } from 'node:net'
import { Server, type Socket } from 'socket.io'
import { io } from 'socket.io-client'
import { expect, it, onTestFinished } from 'vitest'
import { answerFirst } from './answerFirst'

async function connect() {
  const server = createServer()
  const sockets = new Server(server)
  // This hands over the connection below the sockets, where messages are already split into
  // packets.
  sockets.engine.on('connection', answerFirst)
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready))
  const { port } = server.address() as AddressInfo
  // The first test reaches into the WebSocket to pause it, so polling is ruled out. Without
  // reconnection, a broken connection stays visible as a disconnect.
  const page = io(`http://127.0.0.1:${port}`, { transports: ['websocket'], reconnection: false })
  onTestFinished(async () => {
    page.disconnect()
    await sockets.close()
  })
  return { sockets, page }
}

it('answers a page before the news that has piled up for it, and loses none', async () => {
  const { sockets, page } = await connect()
  const news = 400
  const asked = new Promise<void>((done) => {
    sockets.on('connection', (socket) => {
      socket.on('lock', (answer: () => void) => {
        answer()
        done()
      })
    })
  })
  sockets.on('connection', (socket) => {
    // About 20 MB in all, far more than goes out while the page doesn't read. The binary part
    // makes each message two packets that have to stay together.
    for (let n = 0; n < news; n += 1) socket.emit('news', n, new ArrayBuffer(1), 'x'.repeat(50_000))
  })
  const heard: unknown[] = []
  const all = new Promise<void>((done) => {
    page.on('news', (n: number) => {
      heard.push(n)
      if (n === news - 1) done()
    })
  })
  await new Promise<void>((done) => page.once('connect', done))
  // Nothing is read for a while, as over a poor connection.
  const { ws } = page.io.engine.transport as unknown as { ws: { _socket: Line } }
  ws._socket.pause()
  const answered = page.emitWithAck('lock').then(() => heard.push('answer'))
  // Reading resumes after the server has answered, so the answer has to join the queue while news
  // is still waiting.
  await asked
  ws._socket.resume()
  await Promise.all([answered, all])
  // An answer that waited for all the news would be at index 400.
  expect(heard.indexOf('answer')).toBeLessThan(news)
  expect(heard.filter((one) => one !== 'answer')).toEqual(Array.from({ length: news }, (_, n) => n))
})

it('lets no answer come between the parts of a message', async () => {
  const { sockets, page } = await connect()
  sockets.on('connection', (socket) => {
    socket.on('lock', (answer: () => void) => {
      // Its first part goes out at once, because nothing else is on its way.
      socket.emit('caption', new ArrayBuffer(1))
      // Keeps the line busy, so that the answer finds a queue that may begin with the second part
      // of the caption.
      socket.emit('news', 'x'.repeat(300_000))
      answer()
    })
  })
  const closed = new Promise((done) => page.once('disconnect', done))
  // A text packet in place of the expected binary part is a parse error that ends the connection.
  // The race then yields the reason for the disconnect instead of waiting for an answer that can't
  // come.
  expect(await Promise.race([closed, page.emitWithAck('lock').then(() => 'answered')])).toBe('answered')
})

it('takes little time for a page that has left two hundred thousand small notices unread', () => {
  const connection = Object.assign(new EventEmitter(), {
    transport: { name: 'websocket' },
    readyState: 'open',
    writeBuffer: Array.from({ length: 200_000 }, () => ({ type: 'message', data: 'x'.repeat(150) })),
  })
  answerFirst(connection as unknown as Socket['conn'])
  const startedAt = performance.now()
  // Plays the rounds of a real connection: flush, empty the buffer, drain. Whatever a listener
  // puts back into the buffer goes out in the next round, so the loop ends when nothing is held
  // back.
  while (connection.writeBuffer.length > 0) {
    connection.emit('flush', connection.writeBuffer)
    connection.writeBuffer = []
    connection.emit('drain')
  }
  expect(performance.now() - startedAt).toBeLessThan(2_000)
})
