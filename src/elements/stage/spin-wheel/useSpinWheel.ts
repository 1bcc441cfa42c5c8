import { useMemo, useRef, useState } from 'react'
import { textOf } from '@protocol/fields'
import { logger } from '@/lib/logging/logger'
import { getServerNow } from '@/realtime/room/socket/serverClock'
import type { ElementRendererProps } from '../../layer/ElementStage'
import { discRotation } from '../../live/motion/spinWheelDisc'
import { normalizeSpinWheel } from '../../records/wheel/spinWheel'
import { drawEntrants, segmentsOfEntrants } from '../../records/wheel/wheelEntrants'
import { createSpin, type WheelSpinState } from '../../records/wheel/wheelSpin'
import { useShownSpin, useValidSpin } from './useShownSpin'

/** A spin that the room has not sent back after this long may be sent again. */
const RESEND_AFTER_MS = 3000

/** A wheel as this page has it. The room carries the spins of a live wheel; those of a preview stay here. */
export function useSpinWheel({ element, isStaged, stage }: ElementRendererProps) {
  const { spin: send, setRuntime, listAudience } = stage.actions
  const isLocal = isStaged || stage.view === 'preview'
  const operates = stage.view === 'host' || stage.view === 'preview'
  const wheel = useMemo(() => normalizeSpinWheel(element), [element])
  const [local, setLocal] = useState<{ spin?: WheelSpinState; approvedId?: string }>({})
  const spinState = isLocal ? local.spin : wheel.spinState
  const current = useValidSpin(spinState)
  const drawsAudience = wheel.outcomeMode === 'entries' && wheel.eligibility.source === 'all_viewers'
  const segmentsFor = (entrants: unknown) =>
    (drawsAudience && segmentsOfEntrants(entrants, wheel.segments)) || wheel.segments
  const segments = segmentsFor(current?.entrants)
  const shown = useShownSpin(current, segments)
  const pending = useRef<{ spin: WheelSpinState; sentAt: number }>(null)

  function share(spin: WheelSpinState) {
    // Until the room answers, another press sends the same spin: a slow connection gives no second
    // draw.
    const open = pending.current?.spin.baseSpinId === spin.baseSpinId ? pending.current : null
    if (open && performance.now() - open.sentAt < RESEND_AFTER_MS) return
    const isSameList = open?.spin.segmentsSig === spin.segmentsSig
    pending.current = { spin: isSameList ? open.spin : spin, sentAt: performance.now() }
    try {
      send?.(element, { ...pending.current.spin })
    } catch (error) {
      logger.error('[SpinWheel] Failed to broadcast spin state:', error)
    }
  }

  function startSpin() {
    const disc = shown.discRef.current
    if (!disc || shown.isSpinning) return
    const entrants = drawsAudience ? drawEntrants(listAudience?.() ?? []) : undefined
    const drawn = createSpin(
      { ...wheel, segments: segmentsFor(entrants), spinState },
      discRotation(disc),
      getServerNow(),
    )
    if (!drawn) return
    if (isLocal) setLocal({ spin: { ...drawn, entrants } })
    else share({ ...drawn, entrants })
  }

  function approve() {
    if (isLocal) setLocal({ ...local, approvedId: current?.spinId })
    else setRuntime?.(element, { _approvedSpinId: current?.spinId })
  }

  const approvedId = isLocal ? local.approvedId : element.data._approvedSpinId
  const isAnnounced = !!shown.winner && (!wheel.eligibility.requireApproval || approvedId === current?.spinId)
  return {
    ...shown,
    wheel,
    segments,
    isAnnounced,
    /** Guests' pages don't have the codes. The room sends the winner's code in `_wonCode`. */
    code: wheel.display.showWinnerCode ? shown.winner?.code || textOf(element.data._wonCode) : '',
    spin: operates && segments.length >= 2 ? startSpin : undefined,
    approve: operates && shown.winner && !isAnnounced ? approve : undefined,
  }
}
