/*
 * Draws the floating pill that shows the assistant's state, and what hangs below it. OxaIsland
 * reduces the live state to one IslandView (busy first, then speech to her, then rest), which
 * PillWords puts into words. Below the pill the go-ahead card has priority: while it is passed
 * down, neither the private note nor the workspace preview is drawn.
 */
import { Lock } from 'lucide-react'
import { type ReactNode, useEffect } from 'react'
import type { OxaAssistantState } from '@protocol/oxa/live'
import type { ChatRecord } from '@protocol/room/records'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { useLingering } from '@/lib/motion/useLingering'
import { oxaChatMessageText, translateOxaCaption } from '../../face/oxaLines'
import { OXA_BUSY_MOODS, oxaMood, oxaStatusWord } from '../../face/oxaMoods'
import { OxaOrb } from '../../face/OxaOrb'
import { useOxaWorkspacePulse } from '../../workspace/workspacePulse'
import { useOxaHeardSpeech } from '../heard/useOxaHeardSpeech'
import { useOxaLive } from '../useOxaLive'
import { LEAVE_MS, OxaGoAheadAnnouncer, OxaGoAheadCard, useWaitingCard } from './goAhead'
import { OxaPulsePreview } from './OxaPulsePreview'

/**
 * The mode also becomes the data-oxa-island attribute, and anything but rest enlarges the orb.
 */
type IslandView =
  | { mode: 'rest' }
  | { mode: 'heard'; speaker: string; words: string }
  | { mode: 'live'; caption: string }

/**
 * Without children the second line is left out altogether, so a heading can stand alone.
 */
const TwoLines = ({
  heading,
  isError,
  children,
}: {
  heading: string
  isError?: boolean
  children: ReactNode
}) => (
  <span className="oxa-pop block min-w-0">
    <span
      className={cn(
        'block truncate text-[0.6875rem] font-semibold tracking-wider uppercase',
        isError ? 'text-red-300' : 'text-violet-300',
      )}
    >
      {heading}
    </span>
    {children && <span className="line-clamp-2 text-sm leading-snug wrap-anywhere">{children}</span>}
  </span>
)

/**
 * The caller keys this by mood or mode, so a change of either mounts it anew. New words within the
 * same mode just update the text.
 */
function PillWords({
  view,
  state,
  compact,
}: {
  view: IslandView
  state: OxaAssistantState
  compact: boolean
}) {
  const t = useTranslation()
  const status = t(oxaStatusWord(state))
  // A caption equal to the status word is dropped, or the pill would say the same thing twice.
  if (view.mode === 'live')
    return (
      <TwoLines heading={status} isError={oxaMood(state) === 'error'}>
        {view.caption !== status && view.caption}
      </TwoLines>
    )
  // An unknown speaker arrives as an empty string, and the heading then falls back to the plain
  // listening word.
  if (view.mode === 'heard')
    return (
      <TwoLines heading={view.speaker ? t('{name} to Oxa', { name: view.speaker }) : t('Listening')}>
        “{view.words}
        <span className="oxa-caret ml-0.5 inline-block h-3.5 w-0.5 translate-y-0.5 bg-cyan-300" />
      </TwoLines>
    )
  return (
    <span className="oxa-rest oxa-pop flex gap-1.5 text-xs whitespace-nowrap">
      <span translate="no" className="font-semibold">
        Oxa
      </span>
      {!compact && (
        <span className="text-muted-foreground [@media(max-height:479px)]:[[data-shows-content]~*_&]:sr-only">
          {status}
        </span>
      )}
    </span>
  )
}

/**
 * The caller passes a note just while the assistant is paused and no card is shown. When the note
 * becomes null, the last one lingers for LEAVE_MS and is inert meanwhile.
 */
function PrivateNote({ note }: { note: ChatRecord | null }) {
  const t = useTranslation()
  const { shown, isLeaving } = useLingering(note, LEAVE_MS)
  if (!shown) return null
  return (
    <div
      key={shown.id}
      role="status"
      data-oxa-note
      inert={isLeaving}
      className="oxa-float oxa-drop w-80 max-w-full rounded-xl px-3.5 py-2.5 text-sm"
    >
      <p className="mb-0.5 flex items-center gap-1 text-xs text-muted-foreground">
        <Lock aria-hidden className="size-3" />
        {t('Only you can see this')}
      </p>
      {oxaChatMessageText(shown, t)}
    </div>
  )
}

export interface OxaIslandProps {
  /** Shows no status word while nothing happens. */
  compact?: boolean
  /** Makes the pill a button. */
  onOpen?: () => void
  /**
   * The assistant's tab shows cards with decisions, so the island only announces them to screen
   * readers.
   */
  askInPanel?: boolean
}

/** The assistant as everybody in the room sees her: a pill, and below it what she asks or has made. */
export default function OxaIsland({ compact = false, onOpen, askInPanel = false }: OxaIslandProps) {
  const t = useTranslation()
  const { state, audience, canCommand, workspace, presented, ask, note, confirm, hearing } = useOxaLive()
  const mood = oxaMood(state)
  const isBusy = OXA_BUSY_MOODS.includes(mood)
  // Speech is followed just while she could take it: present, commanded by this person, not busy,
  // not paused and not deaf. Once one of these fails, the hook returns null and the pill leaves
  // the heard view.
  const heard = useOxaHeardSpeech(!!state && canCommand && !isBusy && !state.paused && !state.deaf)
  const pulse = useOxaWorkspacePulse(workspace, isBusy)
  // Computed even with askInPanel, because the announcer needs the card that the island itself
  // then doesn't show.
  const waiting = useWaitingCard(ask)
  // A boolean, because heard is a new object at each render. With the object as a dependency, the
  // effect would call hearing again and again during one sentence.
  const isSpokenTo = heard !== null
  useEffect(() => {
    if (isSpokenTo) hearing()
  }, [isSpokenTo, hearing])
  // This return must stay below the hooks, since React needs the same hooks in the same order at
  // every render.
  if (!state) return null

  // An audience member gets no caption, so a busy pill shows them the status word alone.
  const caption = audience ? '' : translateOxaCaption(state, t)
  const quietView: IslandView = heard ? { mode: 'heard', ...heard } : { mode: 'rest' }
  // Listening counts as live only with something to say: mood listening and an empty caption falls
  // through to the quiet view, where heard words can appear.
  const isLive = isBusy || (mood === 'listening' && caption !== '')
  const view: IslandView = isLive ? { mode: 'live', caption } : quietView
  const isExpanded = view.mode !== 'rest'
  const card = askInPanel ? null : waiting
  // Without onOpen the pill is a plain div, so it takes no keyboard focus and isn't announced as a
  // button.
  const Pill = onOpen ? 'button' : 'div'
  return (
    <div
      data-oxa-island={view.mode}
      className="dark pointer-events-none flex max-w-full flex-col items-center gap-2 text-foreground"
    >
      <Pill
        {...(onOpen && { type: 'button', 'aria-label': t('Open Oxa'), onClick: onOpen })}
        data-expanded={isExpanded || undefined}
        className="oxa-float oxa-pill focus-ring"
      >
        <OxaOrb
          size={isExpanded ? 34 : 22}
          mood={view.mode === 'heard' ? 'listening' : mood}
          deaf={state.deaf}
        />
        <PillWords
          key={view.mode === 'live' ? mood : view.mode}
          view={view}
          state={state}
          compact={compact}
        />
      </Pill>
      <OxaGoAheadAnnouncer card={waiting} />
      <OxaGoAheadCard card={card} onDecide={confirm} className="oxa-float w-88 max-w-full rounded-xl" />
      <PrivateNote note={state.paused && !card ? note : null} />
      {/* No preview of the view that everybody sees already: it would cover that view. */}
      {pulse && isExpanded && !card && pulse.view !== presented?.view && (
        <div key={pulse.key} aria-hidden className="max-w-full">
          <OxaPulsePreview pulse={pulse} />
        </div>
      )}
    </div>
  )
}
