/*
 * Checks where `deliverWebhook` takes a record: to a real receiver on this machine, into the
 * outbox, or nowhere. `deliver` makes one delivery with an outbox that merely collects messages,
 * then reports what was returned, kept and received. Each test gets a receiver of its own, so a
 * request from one can't count in another.
 */
import { afterEach, beforeEach, expect, it } from 'vitest'
import type { Message } from '../../ground/outbox'
import type { Platform } from '../../platform'
import { deliverWebhook } from './deliverWebhook'
import { listenForWebhooks } from './listenForWebhooks'

let receiver: Awaited<ReturnType<typeof listenForWebhooks>>
beforeEach(async () => void (receiver = await listenForWebhooks()))
afterEach(() => receiver.close())

/** Where a webhook to an address ends up. */
async function deliver(address: string, { isAllowed = true, origin = 'http://127.0.0.1:3000' } = {}) {
  const kept: Message[] = []
  // Only `send` is ever called here, so the rest of the outbox can be absent.
  const outbox = { send: (message: Message) => kept.push(message) } as unknown as Platform['outbox']
  const isTaken = await deliverWebhook({ origin, outbox, hasLocalWebhooks: isAllowed }, address, { id: 1 })
  return { isTaken, isKept: kept.length > 0, isReceived: receiver.received.length > 0 }
}

/**
 * Storing in the outbox counts as taken, so such a webhook gives its caller no reason to try
 * again.
 */
const KEPT = { isTaken: true, isKept: true, isReceived: false }

it('calls a port of this machine only if a setting allows it', async () => {
  expect(await deliver(receiver.url, { isAllowed: false })).toEqual(KEPT)
  expect(await deliver(receiver.url)).toEqual({ isTaken: true, isKept: false, isReceived: true })
})

it.each([
  'http://192.168.0.1/admin',
  'http://10.0.0.8:6379/',
  'http://169.254.169.254/latest/meta-data',
  'http://[::ffff:127.0.0.1]:PORT/hook',
  'http://0.0.0.0:PORT/hook',
  'https://hooks.example.com/h',
])('keeps what is meant for %s in the outbox, whatever the setting', async (address) => {
  // PORT becomes the receiver's real port, so a call that did reach this machine would show up as
  // received.
  expect(await deliver(address.replace('PORT', new URL(receiver.url).port))).toEqual(KEPT)
})

it('calls neither the platform itself nor the target of a redirect', async () => {
  // With the receiver's origin as the platform's own, the ports match and the delivery ends before
  // any request.
  const own = await deliver(receiver.url, { origin: new URL(receiver.url).origin })
  expect(own).toEqual({ isTaken: false, isKept: false, isReceived: false })
  const inner = await listenForWebhooks()
  // A 307 would repeat the POST with its body at the new address. Here `fetch` fails on the
  // redirect instead, so the first receiver has the request but the delivery counts as not
  // accepted.
  Object.assign(receiver, { status: 307, location: inner.url })
  expect(await deliver(receiver.url)).toMatchObject({ isTaken: false, isReceived: true })
  expect(inner.received).toEqual([])
  inner.close()
})
