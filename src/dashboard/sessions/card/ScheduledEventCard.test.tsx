/*
 * Renders the card with small session records and checks what its host can read and press: buttons
 * by type, the status badge, the internal name, the inviting host and the plural of guests. Tests
 * may show several cards at once and query them together, so what is left on the screen between
 * calls matters. The plural test also replaces fetch and enters a Spanish locale scope.
 */
import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { enterLocaleScope } from '@/lib/language/activeLocale'
import { loadCatalog } from '@/lib/language/catalogs'
import { WithQueries } from '@/lib/testing/WithQueries'
import { ScheduledEventCard } from './ScheduledEventCard'

afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

/**
 * The given fields are spread last and so override the defaults. No handlers are passed, which is
 * why Start and Manage are absent from the expected buttons.
 */
const show = (fields: object) =>
  render(
    <WithQueries>
      <ScheduledEventCard session={{ id: 's', title: 'Drop', status: 'scheduled', ...fields }} rooms={[]} />
    </WithQueries>,
  )

// A webinar has a link to share by its type alone, while the other types need required
// registration. The comparison is exact, so an extra button or another order fails too.
it.each([
  ['live_stream', true, ['Copy registration link', 'Registrants']],
  ['live_stream', false, []],
  ['meeting', true, ['Copy registration link', 'Registrants']],
  ['meeting', false, []],
  ['webinar', true, ['Copy attendee link', 'Registrants']],
])('a %s with registration %s offers its host %j', (session_type, require_registration, expected) => {
  show({ session_type, require_registration })
  // The copy button shows just an icon, so its label stands in for the missing text.
  const offered = screen.queryAllByRole('button').map((button) => button.textContent || button.ariaLabel)
  expect(offered).toEqual(expected)
})

it('calls a session "Published" only until its time has passed without anybody starting it', () => {
  // The dates lie far to either side of the present, so the test needs no fake clock.
  const [past, ahead] = ['2020-03-02T14:00:00Z', '2090-03-02T14:00:00Z']
  show({ session_type: 'meeting', scheduled_start: past })
  expect(screen.queryByText('Published')).toBeNull()
  expect(screen.queryByText('Date passed')).not.toBeNull()
  // Removes the first card, so that the two badges counted below come from the next two cards
  // alone.
  cleanup()
  show({ session_type: 'meeting', scheduled_start: ahead })
  // A weekly series whose first date has passed still has dates to come, so it must keep its
  // "Published" badge.
  show({ session_type: 'meeting', scheduled_start: past, recurringEvent: true, frequency: 'weekly' })
  expect(screen.getAllByText('Published')).toHaveLength(2)
})

it('tells the team the name that only they see', () => {
  show({ session_type: 'webinar', internal_name: 'Q2 launch, second try' })
  expect(screen.getByTitle('Internal name').textContent).toBe('Q2 launch, second try')
})

it('says whose webinar it is to those whom somebody has invited to it', () => {
  const webinar = { session_type: 'webinar', ownerName: 'Otto Ohm', host_name: 'Your own team' }
  show(webinar)
  expect(screen.queryByText(/Hosted by/)).toBeNull()
  show({ ...webinar, presenterOnly: true })
  expect(screen.getByText('Hosted by Otto Ohm')).toBeTruthy()
})

it('counts a single guest in the singular, which English words alike', async () => {
  // The key ending in {#one} holds the singular. Spanish tells the two forms apart, which shows
  // which key the card asked for.
  const invited = { '{count} invited': '{count} invitados', '{count} invited{#one}': '{count} invitado' }
  vi.stubGlobal('fetch', async () => Response.json(invited))
  // The stub must be in place before the catalog loads, and the catalog before the cards render.
  await loadCatalog('es')
  const leave = enterLocaleScope({ depth: 1, locale: 'es' })
  show({ session_type: 'meeting', invitees: ['ann@example.com'] })
  show({ session_type: 'meeting', invitees: ['ann@example.com', 'ben@example.com'] })
  expect(screen.getAllByText(/invitado/).map(({ textContent }) => textContent)).toEqual([
    '1 invitado',
    '2 invitados',
  ])
  leave()
})
