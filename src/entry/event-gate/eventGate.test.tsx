/*
 * Runs the event gate and the viewer status hook against a fake API and a fake clock. The gate is
 * rendered in a memory router, beside a component that prints the current address, so a test can
 * see redirects and navigate by itself. Counting the requests that were sent proves when polling
 * goes on and when it stops.
 */
import { act, cleanup, render, renderHook, screen } from '@testing-library/react'
import { MemoryRouter, useLocation, useNavigate, type NavigateFunction } from 'react-router'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import { useEndedWebinarId } from './endedWebinar'
import './EventCheck'
import { EventJoinLifecycleGate } from './EventJoinLifecycleGate'
import { useWebinarViewerStatus } from './useWebinarViewerStatus'

beforeEach(() => vi.useFakeTimers())
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

/**
 * Advancing inside act lets answers arrive and React render them before the next expectation. The
 * default of 10 ms is for answers, not for polls.
 */
const wait = (ms = 10) => act(() => vi.advanceTimersByTimeAsync(ms))

describe('the gate of a live page', () => {
  const PATH = 'GET /auth/webinar/w1/public'
  const LIVE_PAGE = 'You are in the room'
  // Set whenever Address renders, so that a test can change the address without a new mount, which
  // would lose the gate's state.
  let go: NavigateFunction

  // Prints the id from the context too, so a test can tell an ended webinar that was reopened from
  // an ordinary opening.
  function LivePage() {
    return <p>{`${LIVE_PAGE} ${useEndedWebinarId()}`.trim()}</p>
  }
  function Address() {
    const { pathname, search } = useLocation()
    go = useNavigate()
    return <address>{pathname + search}</address>
  }
  async function open(address: string, managersMayReopen = false) {
    render(
      <MemoryRouter initialEntries={[address]}>
        <Address />
        <EventJoinLifecycleGate managersMayReopen={managersMayReopen}>
          <LivePage />
        </EventJoinLifecycleGate>
      </MemoryRouter>,
      { wrapper: WithQueries },
    )
    // The gate loads its check lazily. Only after that import has settled can the request be sent
    // and answered.
    await act(() => vi.dynamicImportSettled())
    await wait()
  }
  // The match is partial because an id may follow the text.
  const isOpen = () => screen.queryByText(LIVE_PAGE, { exact: false }) !== null

  it('opens as soon as the event can be joined, and never shuts again', async () => {
    let status = 'draft'
    const sent = fakeApi({ [PATH]: () => ({ title: 'Tour', status }) })
    await open('/Viewer?webinarId=w1')
    expect(screen.getByRole('status').textContent).toBe('TourDraftThis event has not been published yet.')
    expect(document.title).toBe('Tour')
    status = 'scheduled'
    await wait(15_000)
    expect(isOpen()).toBe(true)
    status = 'cancelled'
    await wait(60_000)
    // One request found the draft and one, 15 seconds later, the scheduled event. The open gate no
    // longer renders the check, so a minute more adds none and the cancellation goes unnoticed.
    expect([isOpen(), sent.length]).toEqual([true, 2])
    // An open gate shuts when the address names another event.
    fakeApi({ 'GET /auth/webinar/w2/public': () => ({ status }) })
    await act(() => go('/Viewer?webinar_id=w2'))
    await wait()
    expect(isOpen()).toBe(false)
  })

  it.each([
    [404, 1],
    [500, 2],
  ])('opens when the check fails with %i, after %i tries', async (status, tries) => {
    const sent = fakeApi({ [PATH]: () => refusal(status) })
    await open('/Viewer?webinar_id=w1')
    // Leaves time for the second try after a 500. A 404 is final at once.
    await wait(5_000)
    expect([isOpen(), sent.length]).toEqual([true, tries])
  })

  it.each(['/Viewer?room=r1', '/Viewer?webinarId=w1&recorder=true'])(
    'checks nothing at %s',
    async (address) => {
      const sent = fakeApi({})
      await open(address)
      expect([isOpen(), sent.length]).toEqual([true, 0])
    },
  )

  const ended = { status: 'ended', registration_target_id: 'w1', replay_status: 'ready' }

  it('sends visitors of an ended webinar to its replay, and lets its hosts in again', async () => {
    fakeApi({ [PATH]: () => ({ ...ended, replay_access: 'registration' }) })
    await open('/Studio?webinarId=w1', true)
    expect(screen.getByText(`${LIVE_PAGE} w1`)).toBeTruthy()
    // The first page stays mounted, but only the second, without the right to reopen, is
    // redirected. Its printed address proves that.
    await open('/Viewer?webinarId=w1')
    expect(screen.getByText('/PostEventReplay?webinar_id=w1')).toBeTruthy()
  })

  it('offers a replay that is open to everybody at once', async () => {
    // The spaces around the token must be trimmed and its slash encoded, or the link would name
    // another path.
    fakeApi({ [PATH]: () => ({ ...ended, replay_share_token: ' a/b ' }) })
    await open('/Viewer?webinarId=w1')
    expect(screen.getByText('This event has ended.')).toBeTruthy()
    expect(screen.getByRole('link', { name: 'Watch Replay' }).getAttribute('href')).toBe('/recording/a%2Fb')
  })
})

describe('the status of a webinar for those outside', () => {
  const PATH = 'GET /webinar-viewer/r1/status'
  const show = (more: object = {}) =>
    renderHook(() => useWebinarViewerStatus({ apiBase: '/api', roomId: 'r1', ...more }), {
      wrapper: WithQueries,
    }).result

  it('is asked for again only while the webinar is live', async () => {
    // One answer for each poll: at the start, after 30 seconds and after 60. The last one ends the
    // polling, so two more minutes bring no fourth request.
    const answers = ['live', 'live', 'ended']
    const sent = fakeApi({ [PATH]: () => ({ status: answers.shift(), webinarId: 7 }) })
    const result = show({ webinarId: 'w 1' })
    expect(result.current.status).toBeNull()
    await wait()
    expect(result.current).toEqual({ status: 'live', webinarId: '7' })
    expect(sent[0]?.path).toContain('?webinarId=w%201')
    await wait(60_010)
    expect(result.current.status).toBe('ended')
    await wait(120_000)
    expect(sent).toHaveLength(3)
  })

  it.each([
    ['a status that does not exist', { status: 'paused' }],
    ['a refusal', refusal(500)],
  ])('is unknown after %s', async (_, answer) => {
    // Both cases must end as data and not as an error, so callers need no error branch.
    fakeApi({ [PATH]: () => answer })
    const result = show()
    await wait()
    expect(result.current).toEqual({ status: 'unknown', webinarId: '' })
  })

  it('is unknown, unasked, while nobody wants to know', () => {
    const sent = fakeApi({})
    // Null would mean that an answer is on its way, but here none was asked for.
    expect(show({ enabled: false }).current.status).toBe('unknown')
    expect(sent).toHaveLength(0)
  })
})
