/*
 * Shows the waiting guests as a collapsible section with a row for each, and buttons that decide
 * for many at once. The guests come from the waiting room's store, the running bulk decision from
 * `guests.state`, and the search term and list length from the panel's `view`. Guests are searched
 * first and cut to the short length second. Whether the bulk buttons appear depends on the pending
 * guests among all who wait, whatever the search shows.
 */
import { useDeferredValue, useState } from 'react'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { isWaitingGuestPending } from '@/entry/waiting-room/host/waitingList'
import { confirmDialog, type ConfirmDialogConfig } from '@/lib/dialogs/confirmDialog'
import { text, useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { matchesSearch } from '@/lib/matchesSearch'
import { SectionHeader } from '../panel/SectionHeader'
import { SHORT_LIST_ROWS, ShowAllButton } from '../panel/ShowAllButton'
import type { People } from '../People'
import { WaitingGuestRow } from './WaitingGuestRow'
import type { WaitingGuests } from './WaitingGuests'

const DENY_ALL: ConfirmDialogConfig = {
  title: text('Turn away everyone who is waiting?'),
  confirmLabel: text('Deny all'),
  cancelLabel: text('Cancel'),
  tone: 'danger',
  icon: 'warning',
}

/**
 * The waiting room in the people panel; nothing while it is empty. Anybody can send any number of people there: the panel stays
 * quick, and its search finds whoever is expected.
 */
export function WaitingGuestList({
  guests,
  view,
  autoAdmitRegistered,
}: Pick<People, 'view'> & {
  guests: WaitingGuests
  autoAdmitRegistered: boolean
}) {
  const t = useTranslation()
  // Returning null for an empty room does not unmount this component, so a collapsed section is
  // still collapsed when the next guest arrives.
  const [isOpen, setIsOpen] = useState(true)
  const waiting = useLive(guests.waitingRoom.store, (state) => state.waitingParticipants)
  // Null while no bulk decision runs; otherwise it locks all the bulk buttons, and its value picks
  // the one that spins.
  const bulk = useLive(guests.state, (state) => state.bulk)
  // The deferred copy lets typing in the search render first and a long list catch up afterwards.
  const { searchTerm, listExpanded } = useDeferredValue(useLive(view))
  // This return has to stay below the hooks, which React needs in the same order on every render.
  if (waiting.length === 0) return null
  const pending = waiting.filter(isWaitingGuestPending)
  // A registered guest who needs the host's own decision does not bring up the button for
  // registered guests.
  const hasRegistered = pending.some((guest) => guest.isRegistered && !guest.requiresHostDecision)
  // A word that was left in the search hides nobody who knocks.
  const found =
    waiting.length > SHORT_LIST_ROWS
      ? waiting.filter(({ odName }) => matchesSearch(searchTerm, odName))
      : waiting
  // The cut comes after the search, so the button below counts the matches, while the section
  // title counts everybody who waits.
  const shown = listExpanded ? found : found.slice(0, SHORT_LIST_ROWS)
  // Only denying asks first; admitting all starts at once.
  const denyAll = async () => {
    if (await confirmDialog(DENY_ALL)) await guests.decideAll('deny')
  }
  // Collapsing hides the list instead of removing it, so the rows stay mounted and keep their
  // state.
  return (
    <section
      aria-label={t('Waiting room')}
      className="mb-2 rounded-xl border border-primary/40 bg-primary/8 p-1"
    >
      <SectionHeader
        title={t('Waiting ({count})', { count: waiting.length })}
        isOpen={isOpen}
        onToggle={() => setIsOpen(!isOpen)}
      >
        {pending.length > 1 && (
          <>
            <Button variant="ghost" size="sm" disabled={bulk !== null} onClick={() => void denyAll()}>
              {bulk === 'deny' && <Spinner />}
              {t('Deny all')}
            </Button>
            <Button
              variant="outline"
              size="sm"
              className="mr-1"
              disabled={bulk !== null}
              onClick={() => void guests.decideAll('admit')}
            >
              {bulk === 'admit' && <Spinner />}
              {t('Admit all')}
            </Button>
          </>
        )}
      </SectionHeader>
      <ul hidden={!isOpen}>
        {shown.map((guest, index) => (
          <WaitingGuestRow key={guest.odId} guest={guest} guests={guests} index={index} />
        ))}
      </ul>
      {isOpen && shown.length < found.length && <ShowAllButton view={view} count={found.length} />}
      {isOpen && autoAdmitRegistered && hasRegistered && (
        <Button
          variant="ghost"
          size="sm"
          className="w-full"
          disabled={bulk !== null}
          onClick={guests.waitingRoom.triggerAutoAdmitRegistered}
        >
          {t('Admit registered guests')}
        </Button>
      )}
    </section>
  )
}
