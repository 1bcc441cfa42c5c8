import { createServer } from 'node:http'
import { type AddressInfo, connect, isIP } from 'node:net'
import type { Duplex } from 'node:stream'
import { parseUrl } from '@/lib/links/parseUrl'
import { isPublicAddress, lookupPublic } from '../../web-pages/publicAddresses'

/** A proxy that reaches the internet, but nothing on this machine or in its network. */
export interface PublicTunnel {
  address: string
  close: () => void
}

function openWay(target: string, client: Duplex, head: Buffer) {
  client.on('error', () => client.destroy())
  const url = parseUrl(`https://${target}`)
  const host = url?.hostname.replace(/^\[(.*)\]$/, '$1') ?? ''
  // An IP address isn't looked up, so it is checked here.
  if (!url || (isIP(host) !== 0 && !isPublicAddress(host))) {
    client.end('HTTP/1.1 403 Forbidden\r\n\r\n')
    return
  }
  const site = connect({ host, port: Number(url.port) || 443, lookup: lookupPublic })
  site.once('connect', () => {
    client.write('HTTP/1.1 200 Connection Established\r\n\r\n')
    site.write(head)
    site.pipe(client).pipe(site)
  })
  site.on('error', () => client.destroy())
  site.on('close', () => client.destroy())
  client.on('close', () => site.destroy())
}

/**
 * Opens the proxy for one browser. Hosts choose the web pages that it shows, and could otherwise
 * look into this network.
 */
export async function openPublicTunnel(): Promise<PublicTunnel> {
  const server = createServer((_, answer) => answer.writeHead(403).end())
  server.on('connect', ({ url = '' }, client: Duplex, head: Buffer) => openWay(url, client, head))
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(0, '127.0.0.1', resolve)
  })
  const { port } = server.address() as AddressInfo
  return { address: `http://127.0.0.1:${port}`, close: () => void server.close() }
}
