import { createServer } from 'node:http'
import { type AddressInfo, connect } from 'node:net'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { openPublicTunnel, type PublicTunnel } from './publicTunnel'

/** Stands for a site on the open internet, which a test can't reach. */
const SITE = 'site.example'

vi.mock('../../web-pages/publicAddresses', async (original) => {
  const real = await original<typeof import('../../web-pages/publicAddresses')>()
  const lookupPublic: typeof real.lookupPublic = (name, options, done) =>
    name === SITE ? done(null, [{ address: '127.0.0.1', family: 4 }]) : real.lookupPublic(name, options, done)
  return { ...real, lookupPublic }
})

const inner = createServer((_, answer) => answer.end('The console of a database'))
let tunnel: PublicTunnel
beforeAll(async () => {
  await new Promise<void>((resolve) => inner.listen(0, '127.0.0.1', resolve))
  tunnel = await openPublicTunnel()
})
afterAll(() => {
  tunnel.close()
  inner.close()
})

const askThrough = (host: string) =>
  new Promise<string>((resolve) => {
    const target = `${host}:${(inner.address() as AddressInfo).port}`
    const socket = connect(Number(new URL(tunnel.address).port), '127.0.0.1')
    let answer = ''
    socket.on('data', (piece) => {
      if (answer === '') socket.write('GET / HTTP/1.0\r\n\r\n')
      answer += String(piece)
    })
    socket.on('error', () => {})
    socket.on('close', () => resolve(answer))
    socket.write(`CONNECT ${target} HTTP/1.1\r\n\r\n`)
  })

it('leads to sites, but to nothing else on this machine', async () => {
  expect(await askThrough(SITE)).toContain('database')
  for (const host of ['127.0.0.1', 'localhost', '[::ffff:127.0.0.1]', '2130706433'])
    expect(await askThrough(host)).not.toContain('database')
})
