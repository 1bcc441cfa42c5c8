/*
 * Gathers the live session's facts and actions into the one object that the assistant's screens
 * use. The person's own pending edits are laid over the server's workspace, so a change shows
 * before the server has it. An audience viewer has no `self`, and therefore gets no workspace, ask
 * or note, but still gets what is presented.
 */
import { use, useMemo } from 'react'
import { completeOxaWorkspace, oxaPresentedPayload, type OxaWorkspace } from '@protocol/oxa/workspace'
import { applyWorkspaceEdit, type OxaEdit } from '@protocol/oxa/workspaceEdits'
import { useLive } from '@/lib/live/useLive'
import type { OxaPendingEdit } from './session/oxaLiveReducer'
import { OxaLiveProvider } from './session/oxaPresence'

/** The server's workspace with this person's edits that it does not hold yet. */
export function withPendingEdits(
  stored: OxaWorkspace | null,
  pending: readonly OxaPendingEdit[],
  self: { id: string; name: string },
): OxaWorkspace {
  const base = completeOxaWorkspace(stored)
  // An edit is dropped once the stored workspace has reached its version, or it would be applied
  // twice. With the stored workspace at version 7, an edit of version 7 goes, while one of version
  // 8 stays. An edit without a version counts as Infinity and stays too.
  return pending
    .filter(({ version = Infinity }) => version > base.version)
    .reduce((workspace, edit) => {
      // The ids must come out the same on each replay, or new items would change identity whenever
      // the workspace is rebuilt. An edit with key "k" gives "k-1", "k-2" and so on, counted
      // afresh for each edit.
      let count = 0
      const newId = () => `${edit.key}-${(count += 1)}`
      const result = applyWorkspaceEdit(workspace, edit, { ...self, now: 0, newId })
      // An edit that can't be applied is passed over, and the later ones build on the workspace as
      // it was.
      return result.ok ? result.workspace : workspace
    }, base)
}

/** Everything that the assistant's screens in a room show and do. */
export function useOxaLive() {
  const session = use(OxaLiveProvider)
  const { room, audience = false } = session.sources
  const { pending, workspace: stored, ...facts } = useLive(session.store)
  const isManager = useLive(session.role, ({ canManage }) => canManage)
  // Null for the audience and as long as there is no participant id. This null is what leaves
  // `workspace` null below.
  const self = useLive(room, ({ participantId, participantName }) =>
    participantId && !audience ? { id: participantId, name: participantName ?? '' } : null,
  )
  const workspace = useMemo(() => self && withPendingEdits(stored, pending, self), [stored, pending, self])
  return {
    ...facts,
    invite: session.invite,
    dismiss: session.dismiss,
    pause: session.pause,
    resume: session.resume,
    command: session.command,
    edit: ((op, args) =>
      session.edit(op, args, { oxaSessionId: facts.state?.oxaSessionId })) satisfies OxaEdit,
    confirm: session.confirm,
    hearing: session.hearing,
    audience,
    isManager,
    selfId: self?.id ?? null,
    active: facts.state !== null,
    workspace,
    // A host sees their own change of what is shown at once.
    presented: workspace ? oxaPresentedPayload(workspace) : facts.presented,
    ask: audience ? null : facts.ask,
    note: audience ? null : facts.note,
  }
}

export type OxaLive = ReturnType<typeof useOxaLive>
