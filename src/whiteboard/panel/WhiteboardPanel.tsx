/*
 * Puts the shared board on the stage and decides what surrounds it. `useBoard` supplies the
 * session and its state: a cover stands in until the board is open, the toolbar shows while it is
 * writable, and a notice appears while the link is broken. The tool choice lives here, comes up
 * from the toolbar and goes on to the session in an effect. The session gets its place in the page
 * through `session.containerRef`. `useFullScreenBoard` settles whether the panel is drawn in its
 * box or over the window.
 */
import { type CSSProperties, useEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { SHEET } from '@protocol/whiteboard'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { NoticePanel } from '@/components/ui/NoticePanel'
import { Spinner } from '@/components/ui/Spinner'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { useMediaQuery } from '@/lib/look/mediaQueries'
import { useMeetingState } from '@/realtime/room/useMeetingState'
import { describeSavedWork } from '../service/describeSavedWork'
import type { BoardState } from '../WhiteboardSession'
import { BoardHeader } from './BoardHeader'
import { FIRST_CHOICE, whiteboardToolSettings } from './drawingTools'
import { useBoard } from './useBoard'
import { useHostActions } from './useHostActions'
import { useTimerRowClearance } from './useTimerRowClearance'
import { WhiteboardToolbar } from './WhiteboardToolbar'
import './whiteboard.css'

/**
 * Either limit is enough: a phone of 844 by 390 pixels is compact because of its height, though it
 * is wider than 639.
 */
const COMPACT_QUERY = '(max-width: 639px), (max-height: 520px)'
/**
 * All four conditions must hold, so a low desktop window with a mouse does not match. The height
 * limit is the one from `COMPACT_QUERY`, so whatever matches here is compact as well.
 */
const LANDSCAPE_PHONE_QUERY =
  '(max-height: 520px) and (min-width: 480px) and (orientation: landscape) and (pointer: coarse)'
/**
 * The cast is needed because `CSSProperties` does not know custom properties. React adds no unit
 * to them, so the style sheet receives the plain ratio of width to height.
 */
const SHEET_SHAPE = { '--sheet-shape': SHEET.width / SHEET.height } as CSSProperties

export interface WhiteboardPanelProps {
  /** Host or co-host: starts, clears, exports and ends the board. */
  isHost?: boolean
  /**
   * The right that is asked for. The toolbar waits for the board itself to be writable, and a
   * change of this value makes `useBoard` leave the board and join again.
   */
  canDraw?: boolean
  /** Absent where the board cannot be left, as for attendees and in a recording: it then has no header. */
  onClose?: () => void
  /** How many cards, such as polls, lie over the stage. */
  cardCount?: number
}

interface CoverProps {
  state: BoardState
  onReconnect: () => void
  onClose?: () => void
}

/** What stands in place of a board that is not open. */
function Cover({ state, onReconnect, onClose }: CoverProps) {
  const t = useTranslation()
  if (state.at === 'open') return null
  // Whatever is neither open nor failed counts as still on its way.
  if (state.at !== 'failed')
    return (
      <p
        role="status"
        className="absolute inset-0 flex items-center justify-center gap-3 text-sm text-slate-600"
      >
        <Spinner />
        {t('Opening shared whiteboard…')}
      </p>
    )
  // Also shown to a guest whose room has no board yet, since `useBoard` reports that as a failure
  // with its own message. A failure without a message gets the general sentence.
  return (
    <div className="absolute inset-0 grid place-items-center overflow-y-auto bg-card">
      <NoticePanel
        headingTag="h3"
        title={t('Whiteboard couldn’t open')}
        message={
          <>
            <p>
              {state.message ? t(state.message) : t('Something went wrong while joining the shared board.')}
            </p>
            <p className="mt-1">{t(describeSavedWork())}</p>
          </>
        }
      >
        <Button onClick={onReconnect}>{t('Reconnect')}</Button>
        {onClose && (
          <Button variant="outline" onClick={onClose}>
            {t('Close whiteboard')}
          </Button>
        )}
      </NoticePanel>
    </div>
  )
}

/** While the connection is broken: what becomes of the drawing. */
function LinkNotice({ compact, canEdit }: { compact: boolean; canEdit: boolean }) {
  const t = useTranslation()
  return (
    <p role="status" data-compact={compact || undefined} className="hv-board-notice">
      {canEdit
        ? t('Connection lost. What you draw is kept on this page, and sent as soon as it is back.')
        : t('Connection lost. New drawings appear as soon as it is back.')}
    </p>
  )
}

function AccessNotice({ onRetry }: { onRetry: () => void }) {
  const t = useTranslation()
  const retry = (
    <Button variant="outline" size="sm" onClick={onRetry}>
      {t('Retry editing access')}
    </Button>
  )
  return (
    <Alert severity="warning" action={retry} className="mx-4 mt-2 w-auto">
      {t('Editing access has not synced.')}
    </Alert>
  )
}

/**
 * On a phone that is held sideways the board fills the window, until the person asks for the meeting's controls, or a card
 * comes on stage that nobody would see behind it.
 */
function useFullScreenBoard(hasWayBack: boolean, cardCount: number) {
  // Without a way to close there is no header, and so no button to bring the controls back; full
  // screen is then not offered.
  const isSideways = useMediaQuery(LANDSCAPE_PHONE_QUERY) && hasWayBack
  const [showsControls, setShowsControls] = useState(false)
  const [seenCards, setSeenCards] = useState(0)
  // State is set while rendering, so React renders again before showing anything, and the
  // comparison ends this after one pass. Going from 0 cards to 1 shows the controls; going back to
  // 0 just lowers the count, so the next card shows them again. Cards are not counted while
  // upright, so one that came then counts as new once the phone is turned.
  if (isSideways && cardCount !== seenCards) {
    setSeenCards(cardCount)
    if (cardCount > seenCards) setShowsControls(true)
  }
  // Forgets the choice when the phone is turned upright, so that the next turn starts in full
  // screen again.
  if (showsControls && !isSideways) setShowsControls(false)
  return isSideways ? { isOn: !showsControls, toggle: () => setShowsControls(!showsControls) } : undefined
}

/** The shared whiteboard of the stage that this page is on. It fills its box. */
export function WhiteboardPanel(props: WhiteboardPanelProps) {
  const { isHost = false, canDraw = false, onClose, cardCount = 0 } = props
  const { session, state, boardId, reconnect } = useBoard({ isHost, canDraw })
  // Called for guests too, because hooks must not depend on a condition. Further down,
  // `askToClear` is passed on for hosts only.
  const { askToClear, clearButtonRef, exportImage, isExporting } = useHostActions(session)
  const [choice, setChoice] = useState(FIRST_CHOICE)
  const [isTrayOpen, setIsTrayOpen] = useState(false)
  const compact = useMediaQuery(COMPACT_QUERY)
  const fullScreen = useFullScreenBoard(onClose !== undefined, cardCount)
  const isRecorded = useMeetingState(({ recording }) => recording.isRecording)
  const panelRef = useRef<HTMLDivElement>(null)
  const clearance = useTimerRowClearance(panelRef)
  const canEdit = state.at === 'open' && state.board.isWritable
  const isUnlinked = state.at === 'open' && !state.isLinked
  const linkedAccess = canEdit ? 'editing' : 'viewing'
  // A broken link outranks the other two in the badge, but leaves `canEdit` as it is: a person who
  // may draw keeps the toolbar meanwhile.
  const access = isUnlinked ? 'unlinked' : linkedAccess
  // Runs on mount as well, so the session learns the first choice without a press.
  useEffect(() => session.setWhiteboardTool(whiteboardToolSettings(choice)), [session, choice])

  function openTray(isOpen: boolean) {
    setIsTrayOpen(isOpen)
    // Opening the tray while the meeting's controls are shown returns to full screen. The
    // comparison with `false` leaves out the case where `fullScreen` is undefined.
    if (isOpen && fullScreen?.isOn === false) fullScreen.toggle()
  }

  // A press beside the buttons closes the tray. Buttons are exempt because of the tray's own
  // toggle: the press would close the tray, and the click that follows would open it again.
  const panel = (
    <div
      ref={panelRef}
      data-whiteboard
      style={fullScreen?.isOn ? undefined : { paddingTop: clearance }}
      className={cn(
        'dark @container inset-0 flex flex-col bg-card text-foreground',
        fullScreen?.isOn ? 'hv-board-window fixed z-45' : 'absolute',
      )}
    >
      {onClose && (
        <BoardHeader
          {...{ compact, isHost, boardId, isExporting, fullScreen, onClose }}
          access={state.at === 'open' ? access : undefined}
          hidesRecording={isRecorded && fullScreen?.isOn === true}
          onExport={state.at === 'open' ? exportImage : undefined}
        />
      )}
      {state.at === 'open' && state.isAccessBehind && <AccessNotice onRetry={reconnect} />}
      <div
        className="relative flex min-h-0 flex-1 flex-col"
        style={SHEET_SHAPE}
        onPointerDown={({ target }) => (target as Element).closest('button') || setIsTrayOpen(false)}
      >
        {isUnlinked && <LinkNotice compact={compact} canEdit={canEdit} />}
        {canEdit && (
          <WhiteboardToolbar
            {...{ compact, choice, clearButtonRef }}
            open={isTrayOpen}
            onOpenChange={openTray}
            onChoose={setChoice}
            onClearRequest={isHost ? askToClear : undefined}
          />
        )}
        <div className="relative min-h-0 flex-1 [container-type:size]">
          <div ref={session.containerRef} data-compact={compact || undefined} className="hv-board-paper" />
        </div>
        <Cover state={state} onReconnect={reconnect} onClose={onClose} />
      </div>
    </div>
  )
  // Moving into or out of the portal builds the panel's elements anew, so `containerRef` receives
  // another element. The tool choice and the open tray survive because their state is held in this
  // component and not inside the panel.
  return fullScreen?.isOn ? createPortal(panel, document.body) : panel
}
