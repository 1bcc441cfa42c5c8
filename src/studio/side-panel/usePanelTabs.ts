/*
 * Joins the fixed panel entries with their live state and keeps the tabs that this person may see.
 * The rail, the phone's button and the open panel all work from this one list.
 */
import type { Translate } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { PANELS } from '../places/panels'
import type { PanelEntry, PanelTabState } from '../places/Place'
import { deriveLive } from '../state/deriveLive'
import { studioPart } from '../state/studioPart'
import { useStudio, useStudioRole } from '../state/useStudio'

export type PanelTab = PanelEntry & PanelTabState

const tabStatesOf = studioPart((studio) => {
  const states = PANELS.flatMap(({ id, tabStateOf }) =>
    tabStateOf ? [{ id, live: tabStateOf(studio) }] : [],
  )
  const read = (): Record<string, PanelTabState> =>
    Object.fromEntries(states.map(({ id, live }) => [id, live.get()]))
  return deriveLive(
    states.map(({ live }) => live),
    read,
  )
})

/**
 * The tabs that this person has, and the chosen one. If that tab no longer exists, it is the chat.
 */
export function usePanelTabs(): { tabs: PanelTab[]; chosen: PanelTab | undefined } {
  const studio = useStudio()
  const role = useStudioRole()
  const states = useLive(tabStatesOf(studio))
  const wish = useLive(studio.panels, ({ tab }) => tab)
  // A panel without live state spreads `undefined`, which adds nothing, so it isn't hidden and has
  // no counts.
  const tabs = PANELS.map((panel) => ({ ...panel, ...states[panel.id] })).filter(
    ({ isShown, isHidden }) => !isHidden && (isShown?.(role) ?? true),
  )
  // Without a chat the first tab is taken, and without tabs the result is undefined. The wish
  // itself stays in `panels`, so a tab that comes back is chosen again.
  const chosen = tabs.find(({ id }) => id === wish) ?? tabs.find(({ id }) => id === 'chat') ?? tabs[0]
  return { tabs, chosen }
}

/** A tab's name with what its badges say. */
export function nameOfTab({ id, label, headCount = 0, unread = 0 }: PanelTab, t: Translate): string {
  // For attendees, `unread` counts waiting guests: 5 present and 2 waiting give "Attendees, 5 in
  // the room, 2 waiting".
  const news =
    id === 'participants'
      ? t(', {count} waiting', { count: unread })
      : t(', {count} unread', { count: unread })
  return (
    t(label) +
    (headCount > 0 ? t(', {count} in the room', { count: headCount }) : '') +
    (unread > 0 ? news : '')
  )
}
