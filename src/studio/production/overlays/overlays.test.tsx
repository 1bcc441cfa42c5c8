/*
 * Checks how overlays are created and copied, then how a studio's overlay list is sent to the
 * room. The sending tests replace the room's emitElementAdd through patch, and compare two views:
 * overlays.get(), the list on this page, and streamOverlaysIn(activeElements), the list that the
 * room shares. They wait for the shared list or a toast before they compare, as gathered edits and
 * refused sends show their effect later.
 */
import { expect, it, vi } from 'vitest'
import { collectToasts } from '@/lib/testing/collectToasts'
import { buildStreamOverlaysStageElement, streamOverlaysIn } from '@/stage/rules/overlays/stageOverlay'
import { createTestShow } from '../testing/createTestShow'
import { createOverlay } from './overlayKinds'
import { copyOverlayPack, SEASONAL_OVERLAY_PACKS } from './overlayPacks'
import { overlaysOf } from './StudioOverlays'

it('puts what is added in front of what is there', () => {
  // The ticker at 12 is only in the list handed to createOverlay, so the logo lands one above it,
  // at 13.
  const logo = createOverlay('logo', [{ ...createOverlay('ticker', []), zIndex: 12 }])
  const copies = SEASONAL_OVERLAY_PACKS.slice(0, 1).flatMap((pack) => copyOverlayPack(pack, [logo]))
  // The lowest copy, at 18, is still above the logo's 13. Among themselves the copies fall from 28
  // to 18, so the first one listed lies in front.
  expect([logo, ...copies].map(({ zIndex }) => zIndex)).toEqual([13, 28, 25, 21, 18])
})

it('gives a new ticker the look of the brand kit, once that has one switched on', () => {
  const look = { background_color: '#0f766e', text_color: '#f0fdfa', scroll_speed: 'fast' }
  const settingsIn = (enabled: boolean) =>
    createOverlay('ticker', [], { ticker: { ...look, enabled } }).settings
  // The kit's words are translated on the way: scroll_speed 'fast' arrives as the number 30.
  expect(settingsIn(true)).toMatchObject({ bgColor: '#0f766e', textColor: '#f0fdfa', speed: 30 })
  expect(settingsIn(false)).toEqual(createOverlay('ticker', []).settings)
})

it('gathers quick edits into few sends, and keeps those that the room refused', async () => {
  const toasts = collectToasts()
  const { studio, room } = await createTestShow({})
  // The mock still calls the real emitElementAdd, so the room's elements change while the calls
  // are counted.
  const send = vi.fn(room.get().emitElementAdd)
  room.patch({ emitElementAdd: send })
  const overlays = overlaysOf(studio)
  const sharedName = () => streamOverlaysIn(room.get().activeElements)[0]?.name
  const logo = createOverlay('logo', [])

  overlays.change(() => [logo])
  for (const name of ['L', 'Lo', 'Logo']) overlays.edit(logo.id, () => ({ name }))
  await vi.waitFor(() => expect(sharedName()).toBe('Logo'))
  // One change and three renames make four steps but two sends, and the last of them carries the
  // final name.
  expect(send).toHaveBeenCalledTimes(2)

  // Only the next call is answered with a refusal. It never reaches the real function, so the room
  // stays at 'Logo' while this page shows 'Mark'.
  send.mockResolvedValueOnce({ ok: false })
  overlays.edit(logo.id, () => ({ name: 'Mark' }))
  await vi.waitFor(() => expect(toasts.shown).toHaveLength(1))
  expect([overlays.get()[0]?.name, sharedName()]).toEqual(['Mark', 'Logo'])
  // This edit touches only the visibility. That the room then has 'Mark' shows that the refused
  // name went along with it.
  overlays.edit(logo.id, () => ({ isVisible: true }))
  expect(sharedName()).toBe('Mark')
})

it('keeps what a colleague has put on while this page could not reach the room', async () => {
  const toasts = collectToasts()
  const { studio, room } = await createTestShow({})
  const overlays = overlaysOf(studio)
  const names = () => streamOverlaysIn(room.get().activeElements).map(({ name }) => name)
  // The id is set after the spread, so each overlay has a known, distinct id in place of the one
  // it was created with.
  const [logo, ticker, banner] = ['logo', 'ticker', 'alert'].map((id) => ({ ...createOverlay(id, []), id }))
  const { emitElementAdd } = room.get()
  await emitElementAdd(buildStreamOverlaysStageElement([logo!]))
  room.patch({ emitElementAdd: async () => ({ ok: false }) })
  overlays.change((all) => [...all, ticker!])
  await vi.waitFor(() => expect(toasts.shown).toHaveLength(1))
  // The captured original still works while the page's own sends are refused. It stands for a
  // colleague whose list has the banner and no logo.
  await emitElementAdd(buildStreamOverlaysStageElement([banner!]))
  room.patch({ emitElementAdd })
  overlays.edit(ticker!.id, () => ({ name: 'News' }))
  // The ticker that was never accepted survives beside the colleague's banner. The logo is gone,
  // because the colleague's list no longer had it.
  await vi.waitFor(() => expect(names()).toEqual(['News', banner!.name]))
  expect(overlays.get().map(({ name }) => name)).toEqual(names())
})
