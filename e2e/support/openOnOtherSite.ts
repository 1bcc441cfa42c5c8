import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { FrameLocator } from '@playwright/test'
import type { Visitor } from './people/Visitor'

/** Opens a page of ours as a host embeds it in their own site. */
export async function openOnOtherSite({ page }: Visitor, address: string): Promise<FrameLocator> {
  const snippet = `<iframe src="${address}" width="1000" height="700" allow="fullscreen"></iframe>`
  const site = createServer((_, answer) => answer.setHeader('Content-Type', 'text/html').end(snippet))
  await new Promise<void>((listening) => void site.listen(0, '127.0.0.1', listening))
  // The platform is 127.0.0.1 in tests: for browsers, this is another site.
  await page.goto(`http://localhost:${(site.address() as AddressInfo).port}`)
  site.close()
  return page.frameLocator('iframe')
}
