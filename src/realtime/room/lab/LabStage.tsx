/*
 * Draws the stage: a pad for the laser pointer, the viewer's own hand and reactions, and the
 * elements placed for everybody. The parts read from the meeting state and send through its emit
 * functions, so what is shown comes back from that state and is not kept here. Hand and element
 * presses go to `showPress` with their promises; pointer moves and reactions are sent without
 * being logged.
 */
import { Hand, Plus, Sparkles, X } from 'lucide-react'
import type { PointerEvent } from 'react'
import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { useMeetingState } from '../useMeetingState'
import { LabPanel } from './LabPanel'
import { useIsManager } from './useIsManager'
import type { ShowPress } from './usePressLog'

/**
 * `as const` keeps the types as literals. Each also forms the id of the element that is added,
 * such as `lab-poll`.
 */
const ELEMENTS = [
  { type: 'poll', name: 'Poll' },
  { type: 'timer', name: 'Timer' },
  { type: 'call_to_action', name: 'Call to action' },
] as const

/**
 * Everybody sees the list, but only a manager gets the buttons to add and remove. The id depends
 * on the type alone, so pressing "Poll" twice sends `lab-poll` both times. The answer to a removal
 * is reduced to `ok`, the shape that `showPress` reads.
 */
function Elements({ showPress }: { showPress: ShowPress }) {
  const { elements, add, remove } = useMeetingState((room) => ({
    elements: room.activeElements,
    add: room.emitElementAdd,
    remove: room.emitElementRemove,
  }))
  const isManager = useIsManager()
  return (
    <div className="flex flex-col gap-3">
      {elements.length === 0 && (
        <EmptyState
          title="The stage is empty"
          message="The host puts elements here for everybody."
          className="py-4"
        />
      )}
      {elements.length > 0 && (
        <ul aria-label="On stage" className="grid gap-2 sm:grid-cols-2">
          {elements.map(({ id, type, name }) => (
            <li
              key={id}
              className="flex items-center justify-between gap-2 rounded-lg border bg-muted/50 py-2 pr-2 pl-4"
            >
              <span className="truncate text-sm font-medium">{name ?? type}</span>
              {isManager && (
                <Button
                  variant="ghost"
                  size="icon"
                  aria-label={`Take ${name ?? type} off the stage`}
                  onClick={() =>
                    showPress(
                      `Remove ${name ?? type}`,
                      remove(id, type).then((answer) => ({ ok: !!answer })),
                    )
                  }
                >
                  <X aria-hidden />
                </Button>
              )}
            </li>
          ))}
        </ul>
      )}
      {isManager && (
        <div className="flex flex-wrap gap-2">
          {ELEMENTS.map(({ type, name }) => (
            <Button
              key={type}
              variant="outline"
              size="sm"
              onClick={() => showPress(`Add ${name}`, add({ id: `lab-${type}`, type, name, data: {} }))}
            >
              <Plus aria-hidden />
              {name}
            </Button>
          ))}
        </div>
      )}
    </div>
  )
}

/** Only the dot follows the pointer: nothing else on the page is drawn again. */
function LaserDot() {
  const { isActive, visible, x, y, ownerName } = useMeetingState(({ laserPointerState }) => laserPointerState)
  // The coordinates are compared with null, not tested for truth, because 0 is a valid place: the
  // left or top edge.
  if (!isActive || !visible || x === null || y === null) return null
  return (
    <span
      className="pointer-events-none absolute flex -translate-1/2 items-center"
      style={{ left: `${x * 100}%`, top: `${y * 100}%` }}
    >
      <span className="size-3 rounded-full bg-[#f44336] shadow-[0_0_12px_4px_#f4433699]" />
      <span className="absolute left-5 text-xs whitespace-nowrap text-slate-300">{ownerName}</span>
    </span>
  )
}

/**
 * A press claims the pointer, moves send positions while a button is held, and letting go releases
 * it. `touch-none` keeps the browser from taking a finger's movement for scrolling, which would
 * end the stream of moves.
 */
function LaserPad() {
  const { claim, move, release } = useMeetingState((room) => ({
    claim: room.emitLaserPointerClaim,
    move: room.emitLaserPointerMove,
    release: room.emitLaserPointerRelease,
  }))
  // Positions are sent as fractions of the pad, so they fit a pad of any size. With the pad's left
  // edge at 100 and a width of 400, a pointer at 300 gives x = 0.5, which `LaserDot` draws at 50%.
  const point = ({ currentTarget, clientX, clientY, buttons }: PointerEvent<HTMLDivElement>) => {
    // A mouse also reports moves while it merely hovers; without a pressed button nothing is sent.
    if (buttons === 0) return
    const { left, top, width, height } = currentTarget.getBoundingClientRect()
    move({ x: (clientX - left) / width, y: (clientY - top) / height })
  }
  return (
    <div
      className="relative grid h-40 touch-none place-items-center overflow-hidden rounded-lg bg-[#0a1628] text-sm text-slate-400 select-none"
      onPointerDown={(event) => {
        // Capture keeps the move and up events coming here when the pointer leaves the pad, so the
        // release is still seen outside it. Fractions can then fall below 0 or above 1, and the
        // pad's `overflow-hidden` cuts such a dot off.
        event.currentTarget.setPointerCapture(event.pointerId)
        void claim({ target: 'screen' })
      }}
      onPointerMove={point}
      onPointerUp={() => void release()}
    >
      Press and move to point at something
      <LaserDot />
    </div>
  )
}

/**
 * The hand button is for guests only. It stays usable while the hand is up even if raising has
 * been forbidden meanwhile, so a hand can still be taken down. A manager may react even when
 * guests may not.
 */
function OwnHand({ showPress }: { showPress: ShowPress }) {
  // `isRaised` is read from the room's list, so the button changes with that list and not with the
  // press itself.
  const { isRaised, raise, lower, ownId, count, react, mayReact, mayRaise } = useMeetingState((room) => ({
    isRaised: room.raisedHands.some(({ participantId }) => participantId === room.participantId),
    raise: room.emitHandRaise,
    lower: room.emitHandLower,
    ownId: room.participantId ?? '',
    count: room.serverReactionCount,
    react: room.emitReaction,
    mayReact: room.hostControls.allowGuestReactions,
    mayRaise: room.hostControls.allowGuestRaiseHand,
  }))
  const isManager = useIsManager()
  return (
    <div className="flex flex-wrap items-center gap-2">
      {!isManager && (
        <Button
          variant={isRaised ? 'default' : 'outline'}
          aria-pressed={isRaised}
          disabled={!mayRaise && !isRaised}
          onClick={() => showPress(isRaised ? 'Lower hand' : 'Raise hand', isRaised ? lower(ownId) : raise())}
        >
          <Hand aria-hidden />
          {isRaised ? 'Lower hand' : 'Raise hand'}
        </Button>
      )}
      <Button variant="outline" disabled={!mayReact && !isManager} onClick={() => react({ emoji: '🎉' })}>
        <Sparkles aria-hidden />
        Celebrate
      </Button>
      <span className="text-sm text-muted-foreground tabular-nums">{count ?? 0} reactions from others</span>
    </div>
  )
}

export function LabStage({ showPress }: { showPress: ShowPress }) {
  return (
    <LabPanel title="Stage" className="shrink-0">
      <div className="flex flex-col gap-4 p-4">
        <LaserPad />
        <OwnHand showPress={showPress} />
        <Elements showPress={showPress} />
      </div>
    </LabPanel>
  )
}
