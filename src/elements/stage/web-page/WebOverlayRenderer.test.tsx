/*
 * Mounts the real renderer over a fake API and judges it by the requests that are sent and by the
 * iframe that appears. The tests pass only the data they are about, and the rest of the config
 * comes from normalizing it. The iframe appears asynchronously, so it is awaited by its fallback
 * title.
 */
import { cleanup, render, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import type { ElementRendererProps } from '@/elements/layer/ElementStage'
import { wait } from '@/lib/async/wait'
import { fakeApi } from '@/lib/testing/fakeApi'
import WebOverlayRenderer from './WebOverlayRenderer'

afterEach(cleanup)

const overlay = (data: object) => {
  const element = { id: 'w', type: 'web_overlay', data: { url: 'https://shop.example.com/', ...data } }
  const stage = { view: 'host', actions: { renewWebOverlayToken: () => Promise.resolve('fresh') } }
  // The cast hides how little is given: a renderer that reads more of the stage needs it added
  // here.
  return <WebOverlayRenderer {...({ element, stage } as unknown as ElementRendererProps)} />
}

it('checks the page of a host without an account as soon as the room has given its token', async () => {
  const sent = fakeApi({ 'GET /proxy/check-embed': () => ({ status: 200 }) })
  const { rerender } = render(overlay({}))
  expect(sent).toHaveLength(0)
  // The token turns the end of PageFrame's key from false to true, which mounts a new frame that
  // may ask the server.
  rerender(overlay({ _webProxyToken: 'shared' }))
  await waitFor(() => expect(sent).toHaveLength(1))
})

it('no page on stage can replace what somebody has copied', async () => {
  fakeApi({ 'GET /proxy/check-embed': () => ({ status: 200, finalUrl: 'https://shop.example.com/' }) })
  render(overlay({ _webProxyToken: 'shared' }))
  expect((await screen.findByTitle('Web overlay')).getAttribute('allow')).not.toContain('clipboard')
})

it('a page that is to reload after a part of a second does not reload all the time', async () => {
  fakeApi({ 'GET /proxy/check-embed': () => ({ status: 200, finalUrl: 'https://shop.example.com/' }) })
  render(overlay({ _webProxyToken: 'shared', behavior: { refresh_seconds: 0.001 } }))
  const frame = await screen.findByTitle('Web overlay')
  await wait(100)
  // 0.001 seconds are rounded up to 1000 ms, so no reload is due within 100 ms. Comparing the node
  // itself would also catch an iframe replaced by an equal one.
  expect(screen.getByTitle('Web overlay')).toBe(frame)
})
