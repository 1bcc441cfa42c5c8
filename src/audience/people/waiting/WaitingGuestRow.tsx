/*
 * Renders one waiting guest with the time they have waited, the buttons to message, deny or admit
 * them, and an optional message thread. The row keeps hardly anything itself: decision, draft,
 * read count and error come from `guests.state`, the messages from the waiting room's store.
 * Clicks and typing go back through `guests`, and the changed state then renders the row anew.
 * While the thread is open, an effect marks the guest's messages as read.
 */
import { Check, Clock, MessageSquare, SendHorizontal, X } from 'lucide-react'
import { useEffect, useRef, type FormEvent } from 'react'
import type { WaitingGuest, WaitingRoomMessage } from '@protocol/room/waitingRoom'
import { Button } from '@/components/ui/Button'
import { Input } from '@/components/ui/Input'
import { ProfilePhoto } from '@/components/ui/ProfilePhoto'
import { Spinner } from '@/components/ui/Spinner'
import { initialsOf } from '@/lib/initials'
import { useTranslation, type Translate } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { useHasJustMoved } from '@/lib/time/useHasJustMoved'
import { useMinuteBoundaryClock } from '@/lib/time/useMinuteBoundaryClock'
import { focusOnMount } from '../panel/focusOnMount'
import { IconActionButton } from '../quick-actions/IconActionButton'
import { AppointmentTime } from './AppointmentTime'
import { NO_DEALINGS, type WaitingGuests } from './WaitingGuests'

/**
 * One shared array, so a guest without messages gets the same reference on every render.
 */
const NO_MESSAGES: readonly WaitingRoomMessage[] = []

/**
 * A claimant called "Ada" becomes "Ada (Specialist)"; any other guest keeps the plain name, or
 * "Guest" if it is missing or empty.
 */
const nameOf = ({ odName, isHandoffClaimant }: WaitingGuest, t: Translate) =>
  isHandoffClaimant ? `${odName || t('Specialist')} (${t('Specialist')})` : odName || t('Guest')

/**
 * A component of its own, so that a tick of the clock renders this text again and not the whole
 * row.
 */
function WaitingTime({ since }: { since: number }) {
  const t = useTranslation()
  // `since` is in milliseconds: 150,000 ms of waiting gives 2 minutes. A clock that is slightly
  // behind `since` gives -1, which the check for less than 1 also shows as "<1 min".
  const minutes = Math.floor((useMinuteBoundaryClock().getTime() - since) / 60_000)
  return t('{time} waiting', { time: minutes < 1 ? '<1 min' : `${minutes} min` })
}

/**
 * The draft belongs to the parent, because the thread is unmounted when it closes and would lose
 * the text.
 */
interface ThreadProps {
  name: string
  messages: readonly WaitingRoomMessage[]
  draft: string
  onType: (draft: string) => void
  onSend: () => void
}

function Thread({ name, messages, draft, onType, onSend }: ThreadProps) {
  const t = useTranslation()
  const log = useRef<HTMLDivElement>(null)
  // Scrolls to the newest message when the thread opens and whenever the number of messages
  // changes. Typing also renders the thread, but leaves the count alone and so does not disturb
  // somebody who has scrolled up.
  useEffect(() => {
    log.current?.scrollTo({ top: log.current.scrollHeight })
  }, [messages.length])
  const send = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault()
    onSend()
  }
  // A draft of nothing but spaces disables the send button, and with it sending by the Enter key.
  return (
    <div className="mt-2 grid grid-cols-1 gap-2">
      <div ref={log} role="log" className="flex max-h-40 flex-col gap-1 overflow-y-auto empty:hidden">
        {messages.map(({ id, message, fromHost }) => (
          <p
            key={id}
            className={cn(
              'max-w-5/6 rounded-xl px-3 py-1.5 text-sm wrap-anywhere',
              fromHost ? 'self-end bg-primary text-primary-foreground' : 'self-start bg-accent',
            )}
          >
            {message}
          </p>
        ))}
      </div>
      <form className="flex gap-1.5" onSubmit={send}>
        <Input
          ref={focusOnMount}
          maxLength={500}
          aria-label={t('Message to {name}', { name })}
          placeholder={t('Message to {name}', { name })}
          value={draft}
          onChange={({ target }) => onType(target.value)}
        />
        <Button type="submit" size="icon" aria-label={t('Send')} disabled={!draft.trim()}>
          <SendHorizontal aria-hidden />
        </Button>
      </form>
    </div>
  )
}

/** One waiting guest: write to them, let them in, or turn them away. */
export function WaitingGuestRow({
  guest,
  guests,
  index,
}: {
  guest: WaitingGuest
  guests: WaitingGuests
  index: number
}) {
  const t = useTranslation()
  // Deny and Admit are off just after the row has changed its place, so that a click does not hit
  // the wrong guest.
  const hasJustMoved = useHasJustMoved(index)
  const id = guest.odId
  // A guest nobody has dealt with yet has no entry in the state and gets the shared default.
  const { decision, draft, readCount, error } = useLive(
    guests.state,
    (state) => state.guests[id] ?? NO_DEALINGS,
  )
  // The state holds a single open thread id, so opening one guest's thread closes that of another.
  const { isBulk, isOpen } = useLive(guests.state, (state) => ({
    isBulk: state.bulk !== null,
    isOpen: state.openThreadId === id,
  }))
  const messages = useLive(
    guests.waitingRoom.store,
    ({ chatsByParticipant }) => chatsByParticipant[id] ?? NO_MESSAGES,
  )
  // Only what the guest wrote counts as unread; the host's own replies do not.
  const writtenCount = messages.filter(({ fromHost }) => !fromHost).length
  // With 3 messages written and 1 read, the badge shows 2. Opening the thread sets the read count
  // to 3 and the badge goes away. A message that arrives while the thread is open is marked at
  // once; after closing, the count stays put and new messages add up again.
  useEffect(() => {
    if (isOpen) guests.change(id, { readCount: writtenCount })
  }, [guests, id, isOpen, writtenCount])

  const name = nameOf(guest, t)
  // A guest who was admitted but has not joined cannot be admitted again. The deny button stays
  // usable with other words, though it makes the same `decide` call.
  const isJoining = guest.admissionStatus === 'joining'
  // Covers a decision on this guest alone, while `isBulk` covers one for many. Both lock Deny and
  // Admit, but only this one locks the message button.
  const isBusy = decision !== null
  const denyWords = isJoining ? t('Dismiss joining reminder') : t('Deny')
  // The status and the error never show together: an error left from an earlier attempt stays
  // hidden while a decision runs.
  return (
    <li aria-label={name} className="py-1.5 pr-1 pl-2">
      <div className="flex items-center gap-1">
        <ProfilePhoto
          src={guest.odAvatar}
          fallback={initialsOf(name)}
          fallbackClassName="bg-none bg-accent text-foreground"
        />
        <div className="ml-2 min-w-0 grow">
          <p className="truncate text-sm font-medium" title={name}>
            {name}
          </p>
          <p className="flex items-center gap-1 text-xs text-muted-foreground">
            <Clock aria-hidden className="size-3 shrink-0" />
            {isJoining ? t('Admitted · waiting for them to join') : <WaitingTime since={guest.joinedAt} />}
          </p>
          <AppointmentTime {...guest} />
        </div>
        <IconActionButton
          variant="ghost"
          label={t('Send message')}
          aria-expanded={isOpen}
          disabled={isBusy}
          onClick={() => guests.state.patch({ openThreadId: isOpen ? null : id })}
        >
          <MessageSquare aria-hidden />
          {writtenCount > readCount && (
            <span className="absolute top-0 right-0 grid h-4 min-w-4 place-items-center rounded-full bg-destructive px-1 text-[10px] text-destructive-foreground">
              {writtenCount - readCount}
            </span>
          )}
        </IconActionButton>
        <IconActionButton
          label={decision === 'deny' ? t('Working…') : denyWords}
          disabled={isBusy || isBulk || hasJustMoved}
          onClick={() => void guests.decide(id, 'deny')}
        >
          {decision === 'deny' ? <Spinner /> : <X aria-hidden />}
        </IconActionButton>
        <IconActionButton
          variant="default"
          label={decision === 'admit' ? t('Admitting...') : t('Admit')}
          disabled={isBusy || isBulk || isJoining || hasJustMoved}
          onClick={() => void guests.decide(id, 'admit')}
        >
          {decision === 'admit' ? <Spinner /> : <Check aria-hidden />}
        </IconActionButton>
      </div>
      {isOpen && (
        <Thread
          name={name}
          messages={messages}
          draft={draft}
          onType={(typed) => guests.change(id, { draft: typed })}
          onSend={() => void guests.send(id)}
        />
      )}
      {isBusy && (
        <p role="status" className="mt-1.5 text-xs text-muted-foreground">
          {decision === 'admit' ? t('Admitting guest...') : t('Denying guest...')}
        </p>
      )}
      {!isBusy && error && (
        <p role="alert" className="mt-1.5 text-xs text-destructive">
          {error}
        </p>
      )}
    </li>
  )
}
