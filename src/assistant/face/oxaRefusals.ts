import { textOf } from '@protocol/fields'
import { text } from '@/lib/language/text'

const UNREACHED = text("We couldn't reach the room. Try again.")

const JOIN_ERRORS = new Map<unknown, string>([
  ['not_live', text('Oxa can join once the meeting is live.')],
  ['telehealth', text("Oxa isn't available in telehealth visits.")],
  ['disabled', text('Oxa is switched off right now.')],
  ['no_owner', text("Oxa can't join this room.")],
  ['not_allowed', text('Only hosts and co-hosts can invite Oxa.')],
  ['timeout', UNREACHED],
  ['offline', UNREACHED],
])

/** Why the assistant could not join, still to be translated. */
export const oxaJoinErrorText = (reason: unknown): string =>
  JOIN_ERRORS.get(reason) ?? text("Oxa couldn't join. Try again.")

/**
 * No message is shown for these: the edit changed nothing or its target is gone, and the workspace
 * shows that.
 */
const QUIET_REASONS = [
  'nothing_changed',
  'nothing_to_add',
  'title_required',
  'note_not_found',
  'diagram_not_found',
]

const EDIT_ERRORS = new Map<unknown, string>([
  [
    'hosts_only',
    text(
      'Only the host or a co-host can put something on everyone’s screen. You can ask the host to show it.',
    ),
  ],
  ['oxa_left', text('Oxa has left the room.')],
  ['workspace_full', text('The workspace is full. Remove something first.')],
  [
    'not_allowed',
    text('Only people on stage can change Oxa’s workspace. You can ask the host to bring you up.'),
  ],
  ['timeout', UNREACHED],
  ['offline', UNREACHED],
])

/** Why a workspace edit was not saved, still to be translated; null when there is nothing to say. */
export function workspaceEditErrorText(result: {
  ok?: unknown
  error?: unknown
  code?: unknown
}): string | null {
  const reason = textOf(result.error) || textOf(result.code)
  if (result.ok || QUIET_REASONS.includes(reason)) return null
  return EDIT_ERRORS.get(reason) ?? text("That change didn't save. Try again.")
}
