/*
 * Runs followReferral against a fake API and a fake clock, and checks the address it leaves for,
 * the number of clicks sent and the attribution it stores. Storage is emptied before each test
 * because the 15-second window and the attribution both live there and would carry over.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { readReferralAttribution } from '@/lib/referrals/referralAttribution'
import { fakeApi } from '@/lib/testing/fakeApi'
import { followReferral, readReferralSlug } from './followReferral'

beforeEach(() => {
  localStorage.clear()
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

/**
 * Collects the query string of each address handed to `leave`. Even with a wait of 0 the async
 * timer call lets pending promises settle, so an immediate API answer has arrived by the time this
 * returns.
 */
const visit = async (slug: string, waitMs = 0) => {
  const left: string[] = []
  const stop = followReferral(slug, (address) => left.push(new URL(address).search))
  await vi.advanceTimersByTimeAsync(waitMs)
  return { left, stop }
}

it('counts a visitor once in 15 s and remembers who sent them', async () => {
  const sent = fakeApi({ 'GET /affiliate/redirect': () => ({ click_id: 'c7' }) })
  expect((await visit('ada')).left).toEqual(['?ref=ada&rc=c7'])
  expect(readReferralAttribution()).toEqual({ refCode: 'ada', clickId: 'c7' })
  expect((await visit('ada')).left).toEqual(['?ref=ada'])
  expect(sent).toHaveLength(1)
  // The window is open at its end: after exactly 15,000 ms the difference is no longer below the
  // limit, so the next visit counts again.
  vi.advanceTimersByTime(15_000)
  await visit('ada')
  expect(sent).toHaveLength(2)
})

it('credits nobody for a link that a host shows on a stage', async () => {
  const sent = fakeApi({ 'GET /affiliate/redirect': () => ({ click_id: 'c7' }) })
  const frame = vi.spyOn(window, 'parent', 'get').mockReturnValue({} as Window)
  expect((await visit('ada')).left).toEqual(['?ref=ada'])
  frame.mockRestore()
  expect([sent.length, readReferralAttribution()]).toEqual([0, null])
})

it('goes on without the count when that fails or takes too long', async () => {
  fakeApi({})
  expect((await visit('ada')).left).toEqual(['?ref=ada'])
  fakeApi({ 'GET /affiliate/redirect': () => new Promise<never>(() => {}) })
  // 2,400 ms is just short of the 2,500 ms fallback, so nothing has happened yet; the 100 ms that
  // follow reach it.
  const { left } = await visit('bob', 2_400)
  expect(left).toEqual([])
  await vi.advanceTimersByTimeAsync(100)
  expect(left).toEqual(['?ref=bob'])
})

it('stays when the page was left first', async () => {
  fakeApi({ 'GET /affiliate/redirect': () => ({ click_id: 'c7' }) })
  const { left, stop } = await visit('')
  // An empty slug leaves at once, without a query and without a request.
  expect(left).toEqual([''])
  stop()
  const late = followReferral('ada', (address) => left.push(address))
  late()
  await vi.advanceTimersByTimeAsync(3_000)
  // The one entry is from the visit with the empty slug; the cancelled call added none, neither by
  // its answer nor by its fallback.
  expect(left).toHaveLength(1)
})

// The code of 51 characters is one over the limit, and an underscore is outside the permitted set.
it.each([
  [' Ada-7 ', 'ada-7'],
  ['a_b', ''],
  ['a'.repeat(51), ''],
  [undefined, ''],
])('reads the code %s as "%s"', (value, slug) => expect(readReferralSlug(value)).toBe(slug))
