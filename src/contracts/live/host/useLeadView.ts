/*
 * Gives the host's viewer its position and, while they lead, sends that position to the share.
 * Scrolling updates only the own view, which goes out through a throttled timer. A jump to a page
 * or zoom also moves the anchor, the one place the viewer is told to go. Both are dropped when the
 * lead ends, so the next turn starts from the followed view.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import type { ContractSharePosition, LiveContractShare } from '@protocol/contracts/live'
import type { ViewPosition } from '../../core/viewer/viewPosition'
import { emitContractShareView } from '../share/shareRequests'
import { useFollowedView } from '../share/useFollowedView'

const LEAST_GAP_MS = 80

/** Sends the leader's latest view, a dozen times a second at most. */
function useSentView(groupId: string, view: ContractSharePosition | null) {
  const sentAt = useRef(0)
  const send = useEffectEvent((position: ContractSharePosition) => {
    sentAt.current = performance.now()
    emitContractShareView({ groupId, ...position })
  })
  useEffect(() => {
    if (!view) return undefined
    // The wait counts from the last send, not from the last change, so steady scrolling cannot
    // postpone it for ever. After a send at 1000 ms, a view at 1030 waits 50 ms; one at 1050
    // replaces it and waits 30, leaving at 1080.
    const timer = setTimeout(() => send(view), sentAt.current + LEAST_GAP_MS - performance.now())
    return () => clearTimeout(timer)
  }, [view])
}

/**
 * The position of the host's viewer: the share's while they follow, their own while they lead. Each new `document`
 * opens where the one before it stood.
 */
export function useLeadView(share: LiveContractShare, isLeading: boolean, document: unknown) {
  const followed = useFollowedView(share)
  const [own, setOwn] = useState<ContractSharePosition | null>(null)
  const [anchor, setAnchor] = useState<{ view: ContractSharePosition; document: unknown } | null>(null)
  useSentView(share.groupId, own)
  const { page, offset, zoom } = own ?? followed
  const view = { page, offset, zoom }
  // Set during render, so React renders again before showing the new document; the anchor then
  // matches and the condition is false.
  if (isLeading && (!anchor || anchor.document !== document)) setAnchor({ view, document })
  if (!isLeading && anchor) {
    setAnchor(null)
    setOwn(null)
  }
  if (!isLeading) return { zoom: followed.zoom, followView: followed }

  const jump = (to: Partial<ContractSharePosition>) => {
    setOwn({ ...view, ...to })
    setAnchor({ view: { ...view, ...to }, document })
  }
  return {
    zoom,
    followView: anchor?.view,
    onViewChange: (position: ViewPosition) => setOwn({ ...position, zoom }),
    onPage: (next: number) => jump({ page: next, offset: 0 }),
    onZoom: (next: number) => jump({ zoom: next }),
  }
}
