/*
 * Lists the questions that come up before a host's weighty actions, as a table handed to
 * walkQuestions. A case says how to bring its question up, the steps that lead there, the labels
 * that decline and agree, and the effects expected. Effects are plain strings: some cases write
 * them through `note` from a callback, the others give a request's method, path and JSON body.
 * Cases on RegistrantsPanel also bring the answers that fill its list.
 */
import { useQueryClient } from '@tanstack/react-query'
import { vi } from 'vitest'
import { asking, walkQuestions } from '@/components/dialogs/testing/walkQuestions'
import { type KitActions, useKitActions } from './brand-kits/library/useKitActions'
import { SendConfirmation } from './events/follow-ups/SendConfirmation'
import { useEventListActions } from './events/list/useEventListActions'
import { RegistrantsPanel } from './registrants/RegistrantsPanel'
import { DeleteRoomDialog } from './rooms/my-rooms/RoomDialogs'
import { usePresetActions } from './rooms/presets/usePresetActions'
import { CancelSessionDialog } from './schedule/actions/CancelSessionDialog'
import { deleteDraft } from './schedule/actions/sessionRequests'

vi.mock('@/lib/session/AuthProvider', () => ({ useAuth: () => ({ user: null }) }))

/**
 * The answer keys and the expected paths are both built from this constant, so a change here keeps
 * them matching.
 */
const ID = 'a'.repeat(24)
/**
 * The cast lets a partial kit pass for the full type; at run time only these two fields exist.
 */
const KIT = { id: 'k1', displayName: 'Sea' } as never
/**
 * Turns a callback's arguments into one line, so onSetGlobalDefault('k1', true) notes "default k1
 * true".
 */
const noting = (note: (line: string) => void) => ({
  onDelete: async (id: string) => note(`delete ${id}`),
  onSetGlobalDefault: async (id: string, isDefault: boolean) => note(`default ${id} ${isDefault}`),
})
/**
 * Takes the action first and `note` later, because the hook needs callbacks that write to the note
 * of the case being run.
 */
const onKit = (act: (actions: KitActions) => unknown) => (note: (line: string) => void) =>
  asking(act, () => useKitActions(noting(note)))
/**
 * One person who already holds a registration, for the cases that cancel or remove it.
 */
const registrants = {
  [`GET /rooms/webinars/${ID}/registrants`]: () => ({
    registrants: [{ email: 'ann@x.org', status: 'registered' }],
  }),
}
/**
 * Manual approval with one pending person, for the cases that deny or approve somebody.
 */
const waiting = {
  [`GET /rooms/webinars/${ID}/registrants`]: () => ({
    registrationApprovalMode: 'manual',
    registrants: [{ email: 'bo@x.org', status: 'pending_approval' }],
  }),
}

walkQuestions({
  'delete a room preset': {
    // The optional call does nothing if the card offers no delete, in which case no question would
    // come up.
    shows: (note) =>
      asking(
        ({ cardActions }) => cardActions.delete?.({ id: 'p1', name: 'Talk' } as never),
        () => usePresetActions([], noting(note)),
      ),
    no: 'Keep preset',
    yes: 'Delete preset',
    sends: ['delete p1'],
  },
  'delete a brand kit': {
    shows: onKit(({ remove }) => remove?.(KIT)),
    no: 'Keep it',
    yes: 'Delete',
    sends: ['delete k1'],
  },
  'make a brand kit the default': {
    shows: onKit(({ setDefault }) => setDefault?.(KIT)),
    no: 'Cancel',
    yes: 'Set as Default',
    sends: ['default k1 true'],
  },
  'take the default from a brand kit': {
    shows: onKit(({ removeDefault }) => removeDefault?.(KIT)),
    no: 'Keep it',
    yes: 'Remove Default',
    sends: ['default k1 false'],
  },
  'delete a room': {
    // The dialog is itself the question, so it is rendered directly and no steps lead to it.
    shows: (note) => (
      <DeleteRoomDialog
        room={{ id: 'r1', name: 'Desk' }}
        operations={{ onDeleteRoom: noting(note).onDelete } as never}
        onClose={() => {}}
      />
    ),
    steps: [],
    no: 'Cancel',
    yes: 'Delete Room',
    sends: ['delete r1'],
  },
  'delete a draft': {
    // deleteDraft needs only the query cache, so useQueryClient itself serves as the hook.
    shows: () => asking((cache) => deleteDraft(cache, { id: ID, title: 'Talk' } as never), useQueryClient),
    no: 'Keep it',
    yes: 'Delete',
    sends: [`DELETE /entities/scheduled-meeting/${ID}`],
  },
  'cancel an event': {
    shows: () => <CancelSessionDialog session={{ id: ID, title: 'Talk' } as never} onClose={() => {}} />,
    steps: [],
    no: 'Keep event',
    yes: 'Cancel event',
    sends: [
      `PUT /entities/scheduled-meeting/${ID} {"status":"cancelled","current_status":"cancelled","currentStatus":"cancelled"}`,
    ],
  },
  'take an event page down': {
    shows: () =>
      asking(
        ({ cancel }) => cancel({ id: ID, title: 'Talk' } as never),
        () => useEventListActions(() => {}),
      ),
    no: 'Keep it',
    yes: 'Make page unavailable',
    sends: [`PUT /entities/event/${ID} {"status":"cancelled"}`],
  },
  'send a campaign': {
    // One registered attendee and the audience 'all' give the count in "Send to 1 recipient".
    shows: (note) => (
      <SendConfirmation
        campaign={{ id: 'c1', target_audience: 'all' } as never}
        attendees={[{ email: 'ann@x.org', status: 'registered', record: {} } as never]}
        onConfirm={() => note('send')}
        onClose={() => {}}
      />
    ),
    steps: [],
    no: 'Cancel',
    yes: 'Send to 1 recipient',
    sends: ['send'],
  },
  'decline somebody who waits for a seat': {
    shows: () => <RegistrantsPanel webinarId={ID} />,
    steps: ['Deny'],
    no: 'Cancel',
    yes: 'Deny',
    sends: [`PATCH /rooms/webinars/${ID}/registrants/bo%40x.org/turn-away {}`],
    api: waiting,
  },
  'give somebody a seat': {
    // There is no declining label here: "Approve" is expected to send the request without any step
    // before it.
    shows: () => <RegistrantsPanel webinarId={ID} />,
    steps: [],
    yes: 'Approve',
    sends: [`PATCH /rooms/webinars/${ID}/registrants/bo%40x.org/approve {}`],
    api: waiting,
  },
  'turn a registrant away': {
    shows: () => <RegistrantsPanel webinarId={ID} />,
    steps: ['Cancel registration'],
    no: 'Keep registration',
    yes: 'Cancel registration',
    sends: [`PATCH /rooms/webinars/${ID}/registrants/ann%40x.org/turn-away {}`],
    api: registrants,
  },
  'turn several registrants away': {
    // The row has to be selected first, since the bulk bar shows only with a selection. The
    // registrant comes without a version, and the request is expected to carry 0 for it, under
    // both spellings.
    shows: () => <RegistrantsPanel webinarId={ID} />,
    steps: ['Select ann@x.org', 'Cancel registrations'],
    no: 'Keep registrations',
    yes: 'Cancel registrations',
    sends: [
      `POST /rooms/webinars/${ID}/registrants/bulk {"action":"turn_away","emails":["ann@x.org"],"seenVersions":[0],"seen_versions":[0]}`,
    ],
    api: registrants,
  },
  'remove a registrant': {
    shows: () => <RegistrantsPanel webinarId={ID} />,
    steps: ['Remove'],
    no: 'Cancel',
    yes: 'Remove',
    sends: [`DELETE /rooms/webinars/${ID}/registrants/ann%40x.org`],
    api: registrants,
  },
})
