/*
 * Keeps the panel's open tab, its picked diagram and the tabs with unseen changes. Requests for
 * this meeting switch the tab at once; changes reported by the pulse do so only while nobody is
 * typing in the panel, and otherwise mark the tab as unseen until it is selected.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import {
  OXA_WORKSPACE_VIEWS,
  oxaViewHasContent,
  type OxaWorkspace,
  type OxaWorkspaceView,
} from '@protocol/oxa/workspace'
import { onOxaWorkspaceViewRequest, readOxaWorkspaceView, rememberOxaWorkspaceView } from './viewMemory'
import { useOxaWorkspacePulse } from './workspacePulse'

function isTypingInside(element: HTMLElement | null): boolean {
  const focused = document.activeElement
  if (!(focused instanceof HTMLElement) || !element?.contains(focused)) return false
  return focused.isContentEditable || focused.matches('input, textarea')
}

/** Which tab and diagram the panel shows. It follows the assistant's work, but never away from somebody who types. */
export function useWorkspaceTabs(
  meetingId: string,
  workspace: OxaWorkspace | null | undefined,
  isBusy: boolean,
) {
  const panel = useRef<HTMLDivElement>(null)
  const [view, setView] = useState(
    () =>
      readOxaWorkspaceView(meetingId)?.view ??
      OXA_WORKSPACE_VIEWS.find((one) => oxaViewHasContent(workspace, one)) ??
      'board',
  )
  const [pickedId, pick] = useState(() => readOxaWorkspaceView(meetingId)?.id ?? null)
  const [unseen, setUnseen] = useState<readonly OxaWorkspaceView[]>([])

  function select(next: OxaWorkspaceView) {
    setView(next)
    setUnseen((views) => views.filter((other) => other !== next))
    rememberOxaWorkspaceView(meetingId, next)
  }

  // As an effect event it reads the current `meetingId`, although the effect below subscribes just
  // once.
  const onRequest = useEffectEvent(
    (request: { meetingId: string; view: OxaWorkspaceView; id: string | null }) => {
      if (request.meetingId !== meetingId) return
      select(request.view)
      if (request.view === 'diagram') pick(request.id)
    },
  )
  useEffect(() => onOxaWorkspaceViewRequest((request) => onRequest(request)), [])

  useOxaWorkspacePulse(workspace, isBusy, ({ view: changed }) => {
    // Dropping the pick lets the newest diagram show, through the fallback at the end.
    if (changed === 'diagram') pick(null)
    if (!isTypingInside(panel.current)) select(changed)
    else if (changed !== view) setUnseen((views) => [...views, changed])
  })

  // A picked id that is no longer in the workspace falls back to the last diagram, and without
  // diagrams the result is undefined.
  const diagram = workspace?.diagrams.find(({ id }) => id === pickedId) ?? workspace?.diagrams.at(-1)
  return { panel, view, select, unseen, diagram, pick }
}
