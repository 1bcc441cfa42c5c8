/*
 * Checks the questions that the studio asks before steps that are hard to take back. Each entry of
 * the table gives walkQuestions a piece of the page, the presses that lead to the question, the
 * labels for no and yes, and the lines expected to be sent. Pieces of the live page run in a test
 * studio whose room methods only note their calls, so a line such as host "ann" stands for a call
 * and its argument. The POST lines aren't written by those notes.
 */
import type { ReactElement } from 'react'
import { vi } from 'vitest'
import { walkQuestions } from '@/components/dialogs/testing/walkQuestions'
import { EMPTY_SNAPSHOT } from '@/realtime/room/client/state/RoomState'
import { normalizeScene } from '@/stage/rules/scenes/scene'
import EndSessionConfirmDialog from './dialogs/EndSessionConfirmDialog'
import HostTransferDialog from './dialogs/HostTransferDialog'
import StartEarlyDialog from './dialogs/StartEarlyDialog'
import StartWithGuestsDialog from './dialogs/StartWithGuestsDialog'
import WaitingRoomOffDialog from './dialogs/WaitingRoomOffDialog'
import { SceneCanvasEditor } from './production/scenes/canvas/SceneCanvasEditor'
import { SceneCard } from './production/scenes/manager/SceneCard'
import { scenesOf } from './production/scenes/StudioScenes'
import { EndScreen } from './screens/EndScreen'
import { StudioContext } from './state/useStudio'
import { createTestStudio } from './testing/createTestStudio'
import WaysOutMenu from './toolbar/WaysOutMenu'
import { DashboardControl } from './top-bar/controls/DashboardControl'

// Vitest lifts this call above the imports, so the modules under test load the replacement from
// the start. It answers with an empty object and contacts no server.
vi.mock('@/realtime/room/delivery/emitRoomRequest', () => ({ emitRoomRequest: async () => ({}) }))

/**
 * The result may be null by its type; the assertion relies on an id and a name being enough for a
 * scene. The id comes back in the expected line for the deletion.
 */
const SCENE = normalizeScene({ id: 's1', name: 'Intro' })!
/**
 * Props for the dialogs that are controlled from outside. Closing does nothing here, so isOpen
 * stays true whatever is answered.
 */
const dialog = { isOpen: true, onClose: () => {} }
/**
 * The guest is keyed by media uid, but the expected lines for removal and host transfer carry the
 * participantId, "ann".
 */
const participants = { 1000002: { participantId: 'ann', agoraUid: '1000002', name: 'Ann' } }

/** A piece of the live page, as its host sees it with one guest in the room. */
const asHost =
  (piece: ReactElement, room: object = {}) =>
  (note: (line: string) => void) => {
    const noting = (what: string) => async (detail?: unknown) => {
      note([what, JSON.stringify(detail)].join(' '))
      return { ok: true }
    }
    // Each showing builds its own studio. The entry's overrides are spread last and so win over
    // the defaults: the early start empties the room this way, and the visit in trouble adds its
    // disconnect details.
    const { studio } = createTestStudio({
      as: 'host',
      room: {
        snapshot: { ...EMPTY_SNAPSHOT, participants } as never,
        emitKickParticipant: noting('remove') as never,
        emitHostTransfer: noting('host') as never,
        // Answers without a note, so asking for the session state adds no line to those an entry
        // expects.
        requestLiveSessionState: async () => null,
        emitSessionUpdate: noting('session') as never,
        emitHostControlsUpdate: noting('controls') as never,
        leaveMeetingStateSocket: noting('leave') as never,
        ...room,
      },
    })
    // Scenes are deleted through the studio's library and not through a room method, so that
    // method is replaced separately, once the studio exists and before the piece is rendered.
    vi.spyOn(scenesOf(studio).library, 'remove').mockImplementation(noting('delete') as never)
    return <StudioContext value={studio}>{piece}</StudioContext>
  }

// An empty list of steps means that the question is on the screen from the start. The host
// transfer begins with an open dialog too, but a person has to be picked in it first.
walkQuestions({
  'remove everyone else': {
    shows: asHost(<WaysOutMenu trigger={<button>Leave</button>} contentRef={() => {}} />),
    steps: ['Remove Everyone Else'],
    no: 'Cancel',
    yes: 'Remove everyone',
    sends: ['remove "ann"'],
  },
  'start the webinar': {
    shows: asHost(<StartWithGuestsDialog {...dialog} guests={['Ann']} />),
    steps: [],
    no: 'Not yet',
    yes: 'Start webinar',
    sends: [
      'session {"webinarStarted":true}',
      'POST /webinar-broadcast/demo/start {"streamUids":[],"focusStreamUid":null}',
    ],
  },
  'start a webinar long before its time': {
    shows: asHost(<StartEarlyDialog {...dialog} startsAt={0} />, { snapshot: EMPTY_SNAPSHOT }),
    steps: [],
    no: 'Not yet',
    yes: 'Start now',
    sends: [
      'session {"webinarStarted":true}',
      'POST /webinar-broadcast/demo/start {"streamUids":[],"focusStreamUid":null}',
    ],
  },
  'leave for the dashboard on a phone': {
    // The user agent is replaced when the piece is shown and not while the table is built, so
    // entries that were shown earlier don't see a phone. It has to happen before the control
    // renders.
    shows: (note) => {
      vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue('iPhone')
      return asHost(<DashboardControl />)(note)
    },
    steps: ['Dashboard'],
    no: 'Cancel',
    yes: 'Leave',
    sends: ['leave {}'],
  },
  'end the session for all': {
    shows: asHost(
      <EndSessionConfirmDialog {...dialog} kind="all" liveAttendeeCount={1} launchShown={null} />,
    ),
    steps: [],
    no: 'Cancel',
    yes: 'End for all',
    sends: ['leave {}', 'POST /agora/force-end-meeting/demo {"sessionId":"demo-1","launchedAt":null}'],
  },
  'end the webinar': {
    shows: asHost(
      <EndSessionConfirmDialog {...dialog} kind="webinar" liveAttendeeCount={1} launchShown={5} />,
    ),
    steps: [],
    no: 'Cancel',
    yes: 'End webinar',
    sends: ['POST /agora/force-end-meeting/demo {"webinarEnd":true,"launchedAt":5}'],
  },
  'end a visit in trouble': {
    shows: asHost(<EndScreen />, { forceDisconnectDetails: { reason: 'visit_state_recovering' } }),
    steps: ['End visit for everyone'],
    no: 'Cancel',
    yes: 'End visit for everyone',
    sends: ['POST /telehealth/visits/demo/end-recovery'],
  },
  'let all in who wait': {
    shows: asHost(<WaitingRoomOffDialog {...dialog} />),
    steps: [],
    no: 'Keep lobby on',
    yes: 'Turn waiting room off',
    sends: ['controls {"waitingRoomEnabled":false}'],
  },
  'give the meeting to somebody else': {
    shows: asHost(<HostTransferDialog {...dialog} />),
    steps: ['Ann Attendee'],
    no: 'Cancel',
    yes: 'Transfer host & leave',
    sends: ['host "ann"', 'leave {"leftOnPurpose":true}'],
  },
  'delete a scene': {
    shows: asHost(
      <SceneCard scene={SCENE} handle={null} isUnfolded={false} onUnfold={() => {}} onOpen={() => {}} />,
    ),
    steps: ['Delete scene'],
    no: 'Keep it',
    yes: 'Delete',
    sends: ['delete "s1"'],
  },
  'give up changes to a scene': {
    // The editor reports through its callbacks, so it is rendered without asHost and its studio.
    // Pressing Camera makes the change that Cancel then asks about. Only "close" is expected,
    // which means that discarding must not save.
    shows: (note) => (
      <SceneCanvasEditor scene={SCENE} onSave={async () => note('save')} onClose={() => note('close')} />
    ),
    steps: ['Camera', 'Cancel'],
    no: 'Keep editing',
    yes: 'Discard',
    sends: ['close'],
  },
})
